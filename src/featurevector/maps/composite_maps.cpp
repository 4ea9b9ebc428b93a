/*
 * Builds vector maps out of other vector maps, by blending two results or by mapping slices and
 * joining what comes out. The slicing maps share qfs_JoinedSlices, which must be started before
 * the first slice is added, or old results stay in front. Intermediate vectors live in scratch
 * members, and the output is assigned last, after the input has been read.
 */
#include "featurevector/maps/composite_maps.h"

#include "featurevector/maps/optional_map.h"
#include "kernel/runtime/object_class.h"
#include "tensor/scalar_map.h"

KBS_CLASS(qfs_BiMap, kts_VectorMap);
KBS_CLASS(qfs_SplitMap, kts_VectorMap);
KBS_CLASS(qfs_LocalMapArr, kts_VectorMap);

void qfs_BiMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  auto& [preMapped, q, r] = *work_;
  // The weight has to be final here, because the main pre map reuses the same buffer.
  const float weight = scalarMap.as<kts_ScalarMap>().map(qfs_mapIfAny(weightPreMap, in, preMapped));
  const kts_FloatVec& x = qfs_mapIfAny(mainPreMap, in, preMapped);
  mapQ.as<kts_VectorMap>().map(x, q);
  mapR.as<kts_VectorMap>().map(x, r);
  q *= weight;
  // A weight of 0.25 takes a quarter of Q and three quarters of R; 1.5 extrapolates to 1.5 Q - 0.5
  // R.
  r *= 1 - weight;
  out = q += r;
}

void qfs_BiMap::clear() {
  scalarMap.clear();
  mapQ.clear();
  mapR.clear();
}

void qfs_BiMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("scalar map = ", scalarMap);
  io("map Q =      ", mapQ);
  io("map R =      ", mapR);
  io("weight pre map = ", weightPreMap);
  io("main pre map =   ", mainPreMap);
}

void qfs_JoinedSlices::add(const kbs_ObjectRef& map, const kts_FloatVec& in, int32_t offset,
                           int32_t size) {
  // Subtracting the offset avoids the overflow that offset + size could have. The check precedes
  // the test for a map, so even a dropped slice must fit.
  krt_require(offset >= 0 && size >= 0 && size <= in.size() - offset);
  if (!map) return;
  kts_FloatVec slice;
  slice.lend(const_cast<float*>(in.data()) + offset, size);  // the map only reads it
  map.as<kts_VectorMap>().map(slice, mapped_);
  joined_.append(mapped_);
}

void qfs_SplitMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  slices_->start();
  slices_->add(map1, in, offs1, size1);
  slices_->add(map2, in, offs2, size2);
  out = slices_->result();
}

void qfs_SplitMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("offs 1 = ", offs1);
  io("size 1 = ", size1);
  io("offs 2 = ", offs2);
  io("size 2 = ", size2);
  io("map 1 = ", map1);
  io("map 2 = ", map2);
}

void qfs_LocalMapArr::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  // Surplus maps are ignored, but a size without an element in the map array is fatal.
  krt_require(mapArr.size() >= sizeArr.size());
  slices_->start();
  int32_t offset = 0;
  for (int32_t i = 0; i < sizeArr.size(); ++i) {
    slices_->add(mapArr[i], in, offset, sizeArr[i]);
    // The offset also moves past a dropped block, so later blocks keep their place.
    offset += sizeArr[i];
  }
  // The sizes must use up the input exactly: 3 and 5 need 8 values.
  krt_require(offset == in.size());
  out = slices_->result();
}

void qfs_LocalMapArr::clear() {
  sizeArr.clear();
  mapArr.clear();
}

void qfs_LocalMapArr::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("size arr = ", sizeArr);
  io("map arr =  ", mapArr);
}
