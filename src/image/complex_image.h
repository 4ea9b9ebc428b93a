// Images of complex numbers: filter kernels, filter responses and spectra.
#pragma once

#include "image/typed_image.h"

class kim_ComplexImage : public kim_TypedImage<kim_ComplexImage, kbs_Complex> {
 public:
  using kim_TypedImage::kim_TypedImage;  // (width, height, exactSize)
  kim_ComplexImage() = default;
  explicit kim_ComplexImage(const kim_Image& image) { assign(image); }

  using kim_TypedImage::add;                 // a float image can be subtracted, but not added
  kim_Image& add(const kbs_Complex& value);  // to every pixel
};

extern template class kim_TypedImage<kim_ComplexImage, kbs_Complex>;
