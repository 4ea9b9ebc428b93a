/*
 * Judges a patch by adding the activities of the member features in order and stopping once the
 * running sum crosses a threshold of that step.
 */
#include "patchfeature/feature/sequence.h"

#include <algorithm>
#include <cmath>

#include "kernel/basic/squash.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qpf_Sequence, qpf_SizedFeature);

// Grows from 0 towards 1 with the distance from a threshold.
static float certainty(float margin) { return float(1.0 - std::exp(-double(margin))); }

// Width and height grow apart from each other: members of 20x10 and 10x20 need 20x20.
qpf_Size qpf_Sequence::extent() const {
  qpf_Size largest = patchSize;
  for (const kbs_ObjectRef& member : featureArr) {
    const qpf_Size size = member.as<qpf_Feature>().extent();
    largest = {std::max(largest.width, size.width), std::max(largest.height, size.height)};
  }
  return largest;
}

float qpf_Sequence::activity(const uint8_t* patch, int32_t stride, float mean, float invDev) const {
  float sum = 0;
  for (int32_t k = 0; k < featureArr.size(); ++k) {
    sum += featureArr[k].as<qpf_Feature>().activity(patch, stride, mean, invDev);
    // Rejection is strict and tested first; a sum equal to the acceptance threshold is accepted,
    // with exactly 0.5 when normalized. A sum of 0.5 below a rejection threshold of 1 gives -0.5 -
    // (1 - exp(-0.5)), about -0.89.
    if (k < rejThrArr.size() && rejThrArr[k] > sum)
      return normalizedOutput ? -0.5f - certainty(rejThrArr[k] - sum) : sum;
    if (k < accThrArr.size() && sum >= accThrArr[k])
      return normalizedOutput ? certainty(sum - accThrArr[k]) + 0.5f : sum;
  }
  return normalizedOutput ? float(0.5 * kbs_squash(sum)) : sum;
}

void qpf_Sequence::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("feature arr =       ", featureArr);
  io("acc thr arr =       ", accThrArr);
  io("rej thr arr =       ", rejThrArr);
  io("patch width =       ", patchSize.width);
  io("patch height =      ", patchSize.height);
  io("normalized output = ", normalizedOutput);
}
