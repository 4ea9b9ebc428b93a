// Images of complex numbers: filter kernels, filter responses and spectra.
#pragma once

#include "image/typed_image.h"

class kim_ComplexImage : public kim_TypedImage<kim_ComplexImage, kbs_Complex> {
 public:
  kim_ComplexImage() = default;
  kim_ComplexImage(int32_t width, int32_t height, bool exactSize = false)
      : kim_TypedImage(width, height, exactSize) {}
  explicit kim_ComplexImage(const kim_Image& image) { assign(image); }
  kim_ComplexImage(const kim_ComplexImage&) = default;
  kim_ComplexImage& operator=(const kim_ComplexImage&) = default;

  using kim_TypedImage::add;                 // a float image can be subtracted, but not added
  kim_Image& add(const kbs_Complex& value);  // to every pixel
};

extern template class kim_TypedImage<kim_ComplexImage, kbs_Complex>;
