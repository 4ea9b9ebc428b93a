// Points and matrices of space.
#pragma once

#include "tensor/float3d_mat.h"

class kts_Float3DVecArr : public kbs_ValueArr<kts_Float3DVecArr, kts_Float3DVec> {
 public:
  kts_Float3DVecArr() = default;
  explicit kts_Float3DVecArr(int32_t size) : kbs_ValueArr(size) {}

  ksm_OutStream& write(ksm_OutStream& out) const override;
};

class kts_Float3DMatArr : public kbs_ValueArr<kts_Float3DMatArr, kts_Float3DMat> {
 public:
  kts_Float3DMatArr() = default;
  explicit kts_Float3DMatArr(int32_t size) : kbs_ValueArr(size) {}

  ksm_OutStream& write(ksm_OutStream& out) const override;  // text: one matrix a line
  ksm_InStream& read(ksm_InStream& in) override;
};
