/*
 * Weighs expert maps by how their prototypes relate to the input, then blends or joins the
 * weighted results. Weights are computed first, and their inverse sum scales the contributions
 * that follow. Intermediate vectors live in one shared scratch object, so the order of the steps
 * matters.
 */
#include "featurevector/maps/kernel_map.h"

#include <algorithm>

#include "featurevector/maps/optional_map.h"
#include "kernel/runtime/object_class.h"
#include "tensor/scalar_map.h"

KBS_CLASS(qfs_KernelMap, kts_VectorMap);

float qfs_KernelMap::weighExperts(const kts_FloatVec& in) const {
  const int32_t experts = mapArr.size();
  krt_require(vecArr.size() >= experts && (experts == 0 || kernelArr.size() > 0));
  const kts_FloatVec& x = qfs_mapIfAny(weightPreMap, in, work_->preMapped);
  kbs_FloatArr& weights = work_->weights;
  weights.setSize(experts);
  const int32_t kernels = std::min(kernelArr.size(), experts);
  for (int32_t i = 0; i < kernels; ++i) {
    // The last kernel takes over the remaining experts. With 2 kernels and 5 experts, kernel 0
    // fills weight 0 and kernel 1 fills weights 1 to 4.
    const int32_t served = i < kernels - 1 ? 1 : experts - i;
    kernelArr[i].as<kts_ScalarRelation>().relations(x, &vecArr[i], served, &weights[i]);
  }
  float total = weights.sum();
  if (fixedMap) total += fixedWeight;
  total += bypassWeight;
  // A sum of zero or less gives the factor 0, which avoids a division by zero and cancels the
  // contributions.
  return total > 0 ? float(1.0 / total) : 0;
}

void qfs_KernelMap::addMapped(const kbs_ObjectRef& map, const kts_FloatVec& in,
                              float weight) const {
  map.as<kts_VectorMap>().map(in, work_->block);
  if (spheric) work_->block.normalize();
  addBlock(weight);
}

void qfs_KernelMap::addBlock(float weight) const {
  work_->block *= weight;
  if (additive)
    work_->mixture += work_->block;
  else
    work_->mixture.append(work_->block);
}

void qfs_KernelMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  // This must come before the main pre-map, because both pre-maps write to the same scratch
  // vector.
  const float norm = weighExperts(in);
  const kts_FloatVec& x = qfs_mapIfAny(mainPreMap, in, work_->preMapped);
  work_->mixture.setSize(0);
  for (int32_t i = 0; i < mapArr.size(); ++i) addMapped(mapArr[i], x, norm * work_->weights[i]);
  if (fixedMap) addMapped(fixedMap, x, norm * fixedWeight);
  if (bypassWeight > 0) {
    work_->block = x;
    addBlock(norm * bypassWeight);
  }
  // The output is first written here, after the input has been read for the last time, so both may
  // be the same vector.
  out = work_->mixture;
  if (spheric) out.normalize();
}

void qfs_KernelMap::clear() {
  vecArr.clear();
  kernelArr.clear();
  mapArr.clear();
}

void qfs_KernelMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("vec arr =    ", vecArr);
  io("kernel arr = ", kernelArr);
  io("map arr = ", mapArr);
  io("spheric = ", spheric);
  io("additive = ", additive);
  io("main pre map =   ", mainPreMap);
  io("weight pre map = ", weightPreMap);
  io("fixed map =      ", fixedMap);
  io("fixed weight =   ", fixedWeight);
  io("bypass weight = ", bypassWeight);
}
