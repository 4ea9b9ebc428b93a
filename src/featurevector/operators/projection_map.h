// The components of a vector along stored basis vectors, or what is left without them.
#pragma once

#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"
#include "tensor/float_vec_arr.h"

class qop_ProjectionMap : public kts_VectorMap {
 public:
  // A kts_FloatMat or kts_CompactMat. Its rows are the basis, and need not be orthonormal.
  kbs_ObjectRef subSpace;
  // True gives the dot product with each row. False gives the residual, and needs rows that are as
  // long as the input.
  bool intoSubSpace = true;
  kts_FloatVec adjVec;  // added to the result, unless it is empty

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    krt_TmplPtr<kbs_Object> quantised;  // the matrix whose rows have been expanded
    kts_FloatVecArr expanded;
    kts_FloatVec components;
  };

  const kts_FloatVecArr& basis() const;

  kbs_Scratch<Work> work_;
};

class qop_PrjVecMap : public kbs_ObjectImpl<qop_PrjVecMap, qop_ProjectionMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_ProjectionMap::fields(io); }
};

class qqc_PrjVecMap : public kbs_ObjectImpl<qqc_PrjVecMap, qop_ProjectionMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_ProjectionMap::fields(io); }
};
