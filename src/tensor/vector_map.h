// Functions from vectors to vectors: projections, normalisers, warps. Who applies one needs no
// more than these interfaces.
#pragma once

#include "kernel/runtime/object_impl.h"

class kts_Float2DVec;
class kts_Float3DVec;
class kts_FloatVec;

// A concrete map implements the two-argument `map` and says `using kts_VectorMap::map;`.
class kts_VectorMap : public kbs_ObjectImpl<kts_VectorMap, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any vector map

  kts_VectorMap& assign(const kts_VectorMap& other) {  // the copy of the actual class
    copy(other);
    return *this;
  }
  kts_FloatVec map(const kts_FloatVec& in) const;
  virtual void map(const kts_FloatVec& in, kts_FloatVec& out) const = 0;  // `out` may be `in`
};

// Maps of points. `map` with one argument may be a direct formula; `mapVec` always goes through the
// two-argument form.
class kts_VectorMap2D : public kbs_ObjectImpl<kts_VectorMap2D, kbs_Object> {
 public:
  kts_VectorMap2D& assign(const kts_VectorMap2D& other) {
    copy(other);
    return *this;
  }
  virtual kts_Float2DVec map(const kts_Float2DVec& p) const;
  virtual kts_Float2DVec mapVec(const kts_Float2DVec& p) const;
  virtual void map(const kts_Float2DVec& in, kts_Float2DVec& out) const = 0;
  // Maps the points (0, y), (1, y) and so on. A map that is faster on many points overrides this,
  // with the same results.
  virtual void mapRow(int32_t y, int32_t count, kts_Float2DVec* out) const;
};

class kts_VectorMap3D : public kbs_ObjectImpl<kts_VectorMap3D, kbs_Object> {
 public:
  virtual kts_Float3DVec map(const kts_Float3DVec& p) const;
  virtual kts_Float3DVec mapVec(const kts_Float3DVec& p) const;
  virtual void map(const kts_Float3DVec& in, kts_Float3DVec& out) const = 0;
};
