/*
 * Turns a vector of scores into one number through an optional vector map, a polynomial, an
 * offset, an optional exponential and a clamp, in that order.
 */
#include "stagedfeature/attribute/mcl_reg_scl_map.h"

#include <algorithm>
#include <cmath>

#include "kernel/runtime/object_class.h"
#include "tensor/vector_map.h"

KBS_CLASS(qlf_MclRegSclMap, kts_ScalarMap);

float qlf_MclRegSclMap::polynomial(const kts_FloatVec& x) const {
  krt_require(order >= 0 && vec.size() == int64_t(x.size()) * order);
  const float* coefficient = vec.data();
  double sum = 0;
  // `vec` is read component by component: with order 2, x = (2, 3) and vec = (1, 0.5, 2, 0) the
  // sum is 2 + 2 + 6 + 0 = 10.
  for (const float component : x) {
    float power = component;
    for (int32_t k = 0; k < order; ++k, power *= component) sum += *coefficient++ * power;
  }
  return float(sum);
}

float qlf_MclRegSclMap::map(const kts_FloatVec& x) const {
  float y = (preMap ? polynomial(preMap.as<kts_VectorMap>().map(x)) : polynomial(x)) + mapOffs;
  if (useExp) y = float(std::exp(double(y)));
  // A NaN ends up as `minOut` if that is not above `maxOut`, because std::max keeps its first
  // argument when the comparison fails.
  return std::min(maxOut, std::max(minOut, y - fixOffs));
}

void qlf_MclRegSclMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("pre map =  ", preMap);
  io("order =    ", order);
  io("vec =      ", vec);
  io("map offs = ", mapOffs);
  io("use exp =  ", useExp);
  io("fix offs = ", fixOffs);
  io("min out =  ", minOut);
  io("max out =  ", maxOut);
}
