// Records of a linear discriminant analysis and of an independent component analysis. They only
// pass through: nothing here runs an analysis.
#pragma once

#include "kernel/basic/int_arr.h"
#include "tensor/float_mat.h"

class kst_LDA : public kbs_ObjectImpl<kst_LDA, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);
  void clear() override { *this = kst_LDA(); }

  kbs_IntArr sizeArr;      // samples of each class
  kts_FloatVec avg;        // mean of all samples
  kts_FloatVecArr avgArr;  // mean of each class
  kts_FloatMat sbMat;      // scatter between the classes
  kts_FloatMat swMat;      // scatter within them
  kbs_FloatArr eigenValueArr;
  kts_FloatMat eigenVectorMat;
};

class kst_ICA : public kbs_ObjectImpl<kst_ICA, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);

  int32_t basisRetained = -1;
  int32_t componentCount = -1;
  int32_t method = 1;
  int32_t maxIterations = 500;  // in each try
  int32_t maxTries = 5;
  float epsilon = 0.0001f;
};
