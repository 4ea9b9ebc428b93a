#include "image/preprocess/sep_2d_convolution.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kim_Sep2DConvolution, kbs_Object);

bool kim_Sep2DConvolution::operator==(const kbs_Object&) const { krt_fatal(); }

void kim_Sep2DConvolution::clear() {
  xKernel.clear();
  yKernel.clear();
}

void kim_Sep2DConvolution::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("x kernel = ", xKernel);
  io("y kernel = ", yKernel);
}
