// A linear estimator and the record of what one found. They only pass through: nothing here makes
// an estimate.
#pragma once

#include "tensor/float_mat.h"

class kst_LinearEstimator : public kbs_ObjectImpl<kst_LinearEstimator, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);
};

class kst_FloatLinEstResult : public kbs_ObjectImpl<kst_FloatLinEstResult, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);
  bool operator==(const kbs_Object& other) const override;  // nearly the same values
  void clear() override { *this = kst_FloatLinEstResult(); }

  kts_FloatVec inOffset;
  kts_FloatVec outOffset;
  kts_FloatMat matrix;
};
