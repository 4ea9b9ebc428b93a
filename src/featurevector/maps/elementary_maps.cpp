#include "featurevector/maps/elementary_maps.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfs_IdentityMap, kts_VectorMap);
KBS_CLASS(qfs_SubVecMap, kts_VectorMap);
KBS_CLASS(qfs_TransVecMap, kts_VectorMap);
KBS_CLASS(qfs_PolarMap, kts_VectorMap);

namespace {

// Coordinate i is the radius, times the sine of angle i, times the cosines of all angles before it.
// The last coordinate has no sine.
void toCartesian(kts_FloatVec& x) {
  const int32_t last = x.size() - 1;
  if (last < 0) return;
  const float radius = x[last];
  float cosines = 1;
  for (int32_t i = 0; i < last; ++i) {
    const double angle = x[i];
    x[i] = float(std::sin(angle)) * radius * cosines;
    cosines *= float(std::cos(angle));
  }
  x[last] = cosines * radius;
}

void toAngles(kts_FloatVec& x) {
  constexpr double pi = std::numbers::pi;
  const float squaredRadius = kbs_dotProductFloat(x.data(), x.data(), x.size());
  if (squaredRadius == 0) return;
  const float inverse = 1 / squaredRadius;
  float stretch = 1;  // the inverse of the squared cosines so far
  for (float& value : x) {
    const float share = value * value * inverse;
    const float squaredSine = stretch * share;
    double angle = pi / 2;
    if (squaredSine < 1) {
      angle = std::asin(std::sqrt(double(squaredSine)));
      if (share != 0) stretch = float(squaredSine / (share * (1.0 - squaredSine)));
    } else {
      stretch = 0;
    }
    value = float(value >= 0 ? angle : -angle);
  }
  // The radius takes the last place, so the angle before it has to carry that coordinate's sign.
  const int32_t last = x.size() - 1;
  if (last > 0 && x[last] < 0) x[last - 1] = float((x[last - 1] >= 0 ? pi : -pi) - x[last - 1]);
  x[last] = std::sqrt(squaredRadius);
}

}  // namespace

void qfs_IdentityMap::fields(kbs_FieldIo& io) { io.bareVersion(100); }

void qfs_SubVecMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  const int64_t rest = int64_t(in.size()) - offset;
  const bool toTheEnd = size == -1;
  krt_require(rest >= (toTheEnd ? 0 : size));
  out = in.subVec(toTheEnd ? in.size() : size, offset);
}

void qfs_SubVecMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("offset = ", offset);
  io("size =   ", size);
}

void qfs_TransVecMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  out = in;
  out += vec;
}

void qfs_TransVecMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("vec = ", vec);
}

void qfs_PolarMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  out = in;
  toPolar ? toAngles(out) : toCartesian(out);
}

void qfs_PolarMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("to polar = ", toPolar);
}
