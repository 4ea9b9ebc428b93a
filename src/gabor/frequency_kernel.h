// One Gabor kernel as it looks in the spectrum of a picture.
#pragma once

#include "image/float_image.h"
#include "tensor/float2d_vec.h"
#include "tensor/rect.h"

class kgc_FrqKernel : public kbs_ObjectImpl<kgc_FrqKernel, kbs_Object> {
 public:
  kts_Float2DVec k;
  float sigma = 0;
  float precision = 0;
  int32_t imageWidth = 0;

  // The kernel lives on a small square of the spectrum and is zero elsewhere.
  kim_FloatImage kernel;
  kts_Float2DVec kOffset;  // the wave vector in the middle of the square
  int32_t widthExp = 0;    // log2 of the square's side
  kts_IntRect section;     // the square's place in the spectrum

  // For pictures whose side is a power of two.
  void init(const kts_Float2DVec& k, float sigma, float precision, int32_t imageWidth);

  bool operator==(const kbs_Object& other) const override;  // true for any kgc_FrqKernel
  void clear() override;
  void fields(kbs_FieldIo& io);
};
