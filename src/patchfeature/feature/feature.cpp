/*
 * Holds the behaviour that patch features share unless they override it. Grey pixels reach the
 * virtual activity together with a mean and an inverse deviation, which patchActivity computes and
 * sampleActivity takes from the sample. Windows of an integral image go one by one to
 * integralActivity. Both of these, like the turns and mirrors, are fatal until a derived class
 * supplies them.
 */
#include "patchfeature/feature/feature.h"

#include <algorithm>
#include <cmath>

#include "kernel/runtime/object_class.h"
#include "patchfeature/feature/sample.h"

KBS_ABSTRACT_CLASS(qpf_Feature, kbs_Object);

// The variance is the mean square less the squared mean. Two pixels of 10 and 20 give 250 - 15 *
// 15 = 25, so the deviation is 5 and invDev is 0.2.
qpf_Normalisation qpf_normalisation(uint32_t sum, uint32_t sumOfSquares, const qpf_Size& patch) {
  const float invArea = float(1.0 / (double(patch.width) * patch.height));
  const float mean = float(sum) * invArea;
  // Rounding can leave a negative variance on a flat patch. Its root is NaN and fails the test too.
  const float deviation = std::sqrt(float(sumOfSquares) * invArea - mean * mean);
  return {mean, deviation > 0 ? float(1.0 / double(deviation)) : 0.0f};
}

bool qpf_Feature::operator==(const kbs_Object& other) const {
  return other.isKindOf(qpf_Feature::descriptor());
}

qpf_Feature& qpf_Feature::assign(const qpf_Feature& other) {
  copy(other);
  return *this;
}

const kgp_SpatialGraph& qpf_Feature::refGraph() const { krt_fatal(); }

float qpf_Feature::integralActivity(const uint32_t*, int32_t, float) const { krt_fatal(); }

void qpf_Feature::integralActivities(const qpf_WindowRow& row, float* activities) const {
  for (int32_t i = 0; i < row.count; ++i)
    if (row.invDevs[i] != 0)
      activities[i] = integralActivity(row.first + i, row.stride, row.invDevs[i]);
}

float qpf_Feature::activity(const uint8_t*, int32_t, float, float) const { krt_fatal(); }

float qpf_Feature::patchActivity(const uint8_t* patch, int32_t stride) const {
  const qpf_Size size{patchWidth(), patchHeight()};
  uint32_t sum = 0;
  uint32_t sumOfSquares = 0;
  for (int32_t y = 0; y < size.height; ++y) {
    const uint8_t* row = patch + ptrdiff_t(y) * stride;
    for (int32_t x = 0; x < size.width; ++x) {
      sum += row[x];
      sumOfSquares += uint32_t(row[x] * row[x]);
    }
  }
  const auto [mean, invDev] = qpf_normalisation(sum, sumOfSquares, size);
  return activity(patch, stride, mean, invDev);
}

float qpf_Feature::sampleActivity(const qpf_Sample& sample) const {
  krt_require(sample.data.size() >= extent().area());
  // The rows of a sample follow each other without gaps, so the patch width is the stride.
  return activity(sample.data.data(), std::max(patchWidth(), 0), sample.avg, sample.invDev);
}

void qpf_Feature::rotateClockwise() { krt_fatal(); }
void qpf_Feature::rotateCounterClockwise() { krt_fatal(); }
void qpf_Feature::mirrorLeftRight() { krt_fatal(); }
void qpf_Feature::mirrorTopBottom() { krt_fatal(); }

void qpf_Feature::turn(int32_t quarterTurns) {
  // The remainder keeps its sign: 5 becomes one clockwise turn and -5 one counterclockwise. A
  // multiple of 4 calls neither rotation, so it is not fatal even for a feature that has none.
  const int32_t turns = quarterTurns % 4;
  for (int32_t i = 0; i < turns; ++i) rotateClockwise();
  for (int32_t i = 0; i > turns; --i) rotateCounterClockwise();
}
