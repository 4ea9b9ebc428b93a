// The small building blocks in trees of vector maps.
#pragma once

#include "tensor/float_vec.h"
#include "tensor/vector_map.h"

class qfs_IdentityMap : public kbs_ObjectImpl<qfs_IdentityMap, kts_VectorMap> {
 public:
  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override { out = in; }
  void fields(kbs_FieldIo& io);
};

// A slice; fatal when it ends beyond the input.
class qfs_SubVecMap : public kbs_ObjectImpl<qfs_SubVecMap, kts_VectorMap> {
 public:
  int32_t offset = 0;
  int32_t size = -1;  // -1: to the end

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);
};

// Adds a vector.
class qfs_TransVecMap : public kbs_ObjectImpl<qfs_TransVecMap, kts_VectorMap> {
 public:
  kts_FloatVec vec;

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);
};

// From n Cartesian coordinates to n - 1 angles in radians and the radius, or back.
class qfs_PolarMap : public kbs_ObjectImpl<qfs_PolarMap, kts_VectorMap> {
 public:
  bool toPolar = true;

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);
};
