// Maps that project a vector onto the span of stored ones and keep its coordinates.
#pragma once

#include "kernel/basic/object_arr.h"
#include "kernel/basic/scratch.h"
#include "tensor/float_mat.h"

class qfs_Projector : public kbs_ObjectImpl<qfs_Projector, kts_VectorMap> {
 public:
  kts_FloatMat alt;  // one basis vector a row

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;

  kbs_Object& copy(const kbs_Object& other) override;  // also from a kts_FloatMat
  void clear() override { alt.clear(); }
  void fields(kbs_FieldIo& io);
};

// A projection with a weight for each basis vector, and an offset.
class qfs_LdpMap : public kbs_ObjectImpl<qfs_LdpMap, kts_VectorMap> {
 public:
  kbs_FloatArr diagArr;        // the weights; may be empty
  bool complementary = false;  // gives the input less its projection
  kts_FloatVec vec;            // the offset; may be empty
  bool bijective = false;      // adds the part of the input that lies outside the span

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;

  void fields(kbs_FieldIo& io);

 private:
  const kts_FloatVecArr& basis() const;
  void readFloatBasis(kbs_FieldIo& io);

  kbs_ObjectArr vecArr_;  // of kts_FloatVec and kts_CompactVec; any other counts as empty
  kbs_Scratch<kts_FloatVecArr> expanded_;
};
