// Kernel functions: how alike two vectors are, for machines that know only that about them. They
// read as many elements as the first vector has; a shorter second one is fatal.
#pragma once

#include "tensor/float_vec.h"
#include "tensor/scalar_map.h"

class kst_Kernel : public kts_ScalarRelation {
 public:
  float relation(const kts_FloatVec& x, const kts_FloatVec& y) const final;
  void relations(const kts_FloatVec& x, const kts_FloatVec* ys, int32_t count,
                 float* out) const override = 0;
};

// x . y
class kst_IdentityKernel : public kbs_ObjectImpl<kst_IdentityKernel, kst_Kernel> {
 public:
  void fields(kbs_FieldIo& io);
  bool isLinear() const override { return true; }
  void relations(const kts_FloatVec& x, const kts_FloatVec* ys, int32_t count,
                 float* out) const override;
};

// About exp(-|x - y|^2 / sigma^2); 0 where that is below 5e-5.
class kst_GaussianKernel : public kbs_ObjectImpl<kst_GaussianKernel, kst_Kernel> {
 public:
  void fields(kbs_FieldIo& io);
  float sigma() const { return sigma_; }
  void setSigma(float sigma);  // fatal when 1 / sigma^2 is no finite number
  float selfRelation(const kts_FloatVec&) const override { return 1; }
  void relations(const kts_FloatVec& x, const kts_FloatVec* ys, int32_t count,
                 float* out) const override;

 private:
  float sigma_ = 1;
  float factor_ = 1;  // 1 / sigma^2
};

// 1 / (1 + exp(-(x . y - threshold) * factor))
class kst_FermiKernel : public kbs_ObjectImpl<kst_FermiKernel, kst_Kernel> {
 public:
  void fields(kbs_FieldIo& io);
  void relations(const kts_FloatVec& x, const kts_FloatVec* ys, int32_t count,
                 float* out) const override;

  float threshold = 0;
  float factor = 1;
};
