// Images of 32-bit integers that wrap: integral images, packed bits and other maps of numbers.
#pragma once

#include "image/typed_image.h"

class kim_IntImage : public kim_TypedImage<kim_IntImage, int32_t> {
 public:
  using kim_TypedImage::kim_TypedImage;  // (width, height, exactSize)
  kim_IntImage() = default;
  explicit kim_IntImage(const kim_Image& image) { assign(image); }
};

extern template class kim_TypedImage<kim_IntImage, int32_t>;
