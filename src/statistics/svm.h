// The support vector machine: a score from the likeness of a vector to the support vectors.
#pragma once

#include "kernel/basic/object_ref.h"
#include "tensor/float_vec_arr.h"
#include "tensor/scalar_map.h"

class kst_SVM : public kbs_ObjectImpl<kst_SVM, kts_ScalarMap> {
 public:
  void fields(kbs_FieldIo& io);
  bool operator==(const kbs_Object& other) const override;  // any support vector machine
  void clear() override;

  // The sum of cffArr[i] * kernel(x, vecArr[i]), less thr. Vectors shorter than x are fatal, so
  // are fewer coefficients than vectors.
  float map(const kts_FloatVec& x) const override;

  kts_FloatVecArr vecArr;
  kbs_FloatArr cffArr;
  float thr = 0;
  kbs_ObjectRef kernelRef;  // a kts_ScalarRelation; the dot product when empty
};
