// The integral images that rectangle features read: each entry is the sum of the pixels up to and
// including its own column and row, so there is no row or column of zeros. The sums wrap around.
#pragma once

#include "image/byte_image.h"
#include "image/int_image.h"
#include "tensor/float3d_vec.h"

void krf_integralImage(const kim_ByteImage& source, kim_IntImage& integral);

// That of the source with so many copies of its edge pixels on each side. An empty source gives
// zeros. Fatal for a negative border and for a result that is too large.
void krf_integralImageBordered(const kim_ByteImage& source, kim_IntImage& integral, int32_t borderX,
                               int32_t borderY);

struct krf_Border {
  int32_t x = 0;
  int32_t y = 0;

  // Where a window of the bordered image lies in the source.
  kts_Float3DVec inImage(const kts_Float3DVec& window) const {
    return {window.x - float(x), window.y - float(y), window.z};
  }
};

// That fraction of the width and of the height. One that is negative or not finite counts as 0.
krf_Border krf_borderOf(const kim_ByteImage& image, float fraction);
