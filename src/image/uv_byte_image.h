// The colour of a picture beside its grey image: a pair (u, v) of bytes a pixel, (128, 128) is
// grey.
#pragma once

#include "image/typed_image.h"

class kim_UVByteImage : public kim_TypedImage<kim_UVByteImage, kbs_UV> {
 public:
  using kim_TypedImage::kim_TypedImage;  // (width, height, exactSize)

  // An image cannot be its own source here.
  using kim_TypedImage::copy;
  void assignSection(const kim_Image& image, const kts_IntRect& section) override;
  void copy(int32_t x, int32_t y, const kim_Image& image, const kts_IntRect& section) override;
};

extern template class kim_TypedImage<kim_UVByteImage, kbs_UV>;
