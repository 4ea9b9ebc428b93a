// What the training of a support vector machine was run with and where it stood: kept for those who
// train, nothing here reads the values.
#pragma once

#include <cfloat>

#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_ref.h"
#include "tensor/float_vec_arr.h"

class kst_SVMTrainParam : public kbs_ObjectImpl<kst_SVMTrainParam, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);

  float smb = FLT_MAX;
  float tol = 0.001f;
  float eps = 1e-6f;
  bool cacheMatrix = false;
  int32_t maxIterations = -1;
};

class kst_SVMTrainData : public kbs_ObjectImpl<kst_SVMTrainData, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);
  void clear() override;  // all but the parameters

  kbs_ObjectRef kernelRef;
  kst_SVMTrainParam trainParam;
  kts_FloatVecArr vecArr;
  kbs_IntArr clsArr;
  kbs_FloatArr alpArr;
  kbs_FloatArr errArr;
  int32_t maxErrInd = 0;
  int32_t minErrInd = 0;
  float rndSeed = 0;
  kts_FloatVecArr kernelMatrix;
  float thr = 0;
};
