// One Gabor kernel as integers, ready to be laid over a level of a pyramid.
#pragma once

#include "image/short_image.h"
#include "kernel/basic/number_arrs.h"
#include "tensor/float2d_vec.h"

class kgc_SpcKernel : public kbs_ObjectImpl<kgc_SpcKernel, kbs_Object> {
 public:
  kts_Float2DVec k;
  float sigma = 0;
  float precision = 0;
  int32_t size = 0;      // width of the full picture
  int32_t level = 0;     // the pyramid level that the kernel is applied to
  int32_t maxLevel = 0;  // the highest one allowed
  float scale = 0;       // from integer responses to true ones

  // Both square, of an odd width.
  kim_ShortImage reKernel;
  kim_ShortImage imKernel;

  // Phase factors that shift the response at a coarse pixel to a full-resolution pixel inside it.
  kbs_ComplexArr xPhaseArr;
  kbs_ComplexArr yPhaseArr;

  // Keeps the kernel when nothing has changed.
  void init(const kts_Float2DVec& k, float sigma, float precision, int32_t size, int32_t maxLevel);

  bool operator==(const kbs_Object& other) const override;  // made from the same numbers
  void clear() override;                                    // k stays

  // There is no stream form: `write` and `read` are fatal after the class header.
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;
};
