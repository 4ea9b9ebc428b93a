// The small maps that model files combine to turn raw features into the vector of a template.
//
// Most of them exist under two names, qop_ and qqc_. Such twins share an unregistered base, but
// neither is a kind of the other.
#pragma once

#include "tensor/float_vec.h"
#include "tensor/vector_map.h"

class qop_IdentityMap : public kts_VectorMap {
 public:
  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
};

class qop_IdentityVecMap : public kbs_ObjectImpl<qop_IdentityVecMap, qop_IdentityMap> {};

class qqc_IdentityVecMap : public kbs_ObjectImpl<qqc_IdentityVecMap, qop_IdentityMap> {};

class qop_ScaleMap : public kts_VectorMap {
 public:
  float factor = 1;

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);
};

class qop_ScaleVecMap : public kbs_ObjectImpl<qop_ScaleVecMap, qop_ScaleMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_ScaleMap::fields(io); }
};

class qqc_ScaleVecMap : public kbs_ObjectImpl<qqc_ScaleVecMap, qop_ScaleMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_ScaleMap::fields(io); }
};

class qop_AddMap : public kts_VectorMap {
 public:
  kts_FloatVec vec;  // an empty vector or input counts as zero; other sizes must agree

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);
};

class qop_AddVecMap : public kbs_ObjectImpl<qop_AddVecMap, qop_AddMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_AddMap::fields(io); }
};

class qqc_AddVecMap : public kbs_ObjectImpl<qqc_AddVecMap, qop_AddMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_AddMap::fields(io); }
};

// Scales to unit length; a vector no longer than 1e-30 stays as it is.
class qop_L2NormMap : public kts_VectorMap {
 public:
  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);
};

class qop_L2NormVecMap : public kbs_ObjectImpl<qop_L2NormVecMap, qop_L2NormMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_L2NormMap::fields(io); }
};

class qqc_L2NormVecMap : public kbs_ObjectImpl<qqc_L2NormVecMap, qop_L2NormMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_L2NormMap::fields(io); }
};

// Averages each block of `offs` elements with the block behind it. A pair that reaches beyond the
// input is fatal.
class qop_PairAvgMap : public kts_VectorMap {
 public:
  int32_t offs = -1;    // -1 for half the input
  bool phsAvg = false;  // the elements are angles, and the mean lies on the shorter arc

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);
};

class qop_PairAvgVecMap : public kbs_ObjectImpl<qop_PairAvgVecMap, qop_PairAvgMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_PairAvgMap::fields(io); }
};

class qqc_PairAvgVecMap : public kbs_ObjectImpl<qqc_PairAvgVecMap, qop_PairAvgMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_PairAvgMap::fields(io); }
};

// A window of the input. These twins differ in what they do when it doesn't fit.
class qop_WindowMap : public kts_VectorMap {
 public:
  int32_t offs = 0;
  int32_t size = -1;  // -1 for all the rest

  void fields(kbs_FieldIo& io);
};

// Fatal when the window leaves the input.
class qop_SubVecMap : public kbs_ObjectImpl<qop_SubVecMap, qop_WindowMap> {
 public:
  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io) { qop_WindowMap::fields(io); }
};

// Clips the window to the input.
class qqc_SubVecMap : public kbs_ObjectImpl<qqc_SubVecMap, qop_WindowMap> {
 public:
  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io) { qop_WindowMap::fields(io); }
};

// All monomials up to degree 2. Of (a, b) they are 1, a, aa, ab, b, bb.
class qop_SquVecMap : public kbs_ObjectImpl<qop_SquVecMap, kts_VectorMap> {
 public:
  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);
};

// All monomials up to degree 3. Of (a, b) they are 1, a, aa, aaa, aab, ab, abb, b, bb, bbb.
class qop_CubVecMap : public kbs_ObjectImpl<qop_CubVecMap, kts_VectorMap> {
 public:
  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);
};
