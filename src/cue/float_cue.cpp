/*
 * Scores two vectors of the same format by their dot product, which then passes through a logistic
 * set by the centres and factors of both cues. The dot product is taken over the common length.
 */
#include "cue/float_cue.h"

#include <cmath>

#include "cue/logistic.h"
#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kvc_FloatCue, kvc_Cue);

static const kvc_FloatCue& comparable(const kvc_FloatCue& cue, const kvc_Cue& other) {
  const auto& floatCue = kbs_as<kvc_FloatCue>(other);
  krt_require(floatCue.format == cue.format);
  return floatCue;
}

float kvc_FloatCue::similarity(const kvc_Cue& otherCue) const {
  const kvc_FloatCue& other = comparable(*this, otherCue);
  const auto score = [&](auto raw) {
    return kvc_fermiScore(raw, fermiCenter, other.fermiCenter, fermiFactor, other.fermiFactor);
  };
  const int32_t common = std::min(vec.size(), other.vec.size());
  if (vec.size() == other.vec.size())
    return score(kbs_dotProductFloat(vec.data(), other.vec.data(), common));

  // The longer vector is truncated, so it has to be normalised again.
  const float* longer = vec.size() > common ? vec.data() : other.vec.data();
  const float squaredNorm = kbs_dotProductFloat(longer, longer, common);
  // Also catches NaN. The result is a plain 0 that skips the logistic.
  if (!(squaredNorm > 0)) return 0;
  const float dot = kbs_dotProductFloat(vec.data(), other.vec.data(), common);
  // For (0.6, 0, 0.8) and (1, 0) the common length is 2, the dot product 0.6 and the squared norm
  // 0.36, so the raw score is 0.6 / 0.6 = 1.
  return score(double(dot) / std::sqrt(double(squaredNorm)));
}

void kvc_FloatCue::similarityVector(const kvc_Cue& otherCue, kbs_FloatArr& out) const {
  const kvc_FloatCue& other = comparable(*this, otherCue);
  const int32_t common = std::min(vec.size(), other.vec.size());
  out.setSize(common);
  // These add up to the raw dot product, without the new normalisation or the logistic.
  for (int32_t i = 0; i < common; ++i) out[i] = vec[i] * other.vec[i];
}

void kvc_FloatCue::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(102);
  io("vec = ", vec);
  // Version 100 holds only the vector and 101 adds the format. Members that a version lacks keep
  // the values they had.
  if (version > 100) io("format id = ", format);
  if (version == 102) {
    io("fermi center = ", fermiCenter);
    io("fermi factor = ", fermiFactor);
  }
}
