// The two kernels of a separable filter, as model files hold them.
#pragma once

#include "tensor/float_vec.h"

class kim_Sep2DConvolution : public kbs_ObjectImpl<kim_Sep2DConvolution, kbs_Object> {
 public:
  kts_FloatVec xKernel;
  kts_FloatVec yKernel;

  bool operator==(const kbs_Object& other) const override;  // fatal
  void clear() override;
  void fields(kbs_FieldIo& io);
};
