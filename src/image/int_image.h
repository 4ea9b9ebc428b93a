// Images of 32-bit integers that wrap: integral images, packed bits and other maps of numbers.
#pragma once

#include "image/typed_image.h"

class kim_IntImage : public kim_TypedImage<kim_IntImage, int32_t> {
 public:
  kim_IntImage() = default;
  kim_IntImage(int32_t width, int32_t height, bool exactSize = false)
      : kim_TypedImage(width, height, exactSize) {}
  explicit kim_IntImage(const kim_Image& image) { assign(image); }
  kim_IntImage(const kim_IntImage&) = default;
  kim_IntImage& operator=(const kim_IntImage&) = default;
};

extern template class kim_TypedImage<kim_IntImage, int32_t>;
