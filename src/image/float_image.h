// Images for results that grey bytes are too coarse for: filter responses, spectra, quality maps.
#pragma once

#include "image/typed_image.h"

class kim_FloatImage : public kim_TypedImage<kim_FloatImage, float> {
 public:
  using kim_TypedImage::kim_TypedImage;  // (width, height, exactSize)
  kim_FloatImage() = default;
  explicit kim_FloatImage(const kim_Image& image) { assign(image); }

  kim_FloatImage operator+(const kim_Image& image) const;
  kim_FloatImage operator-(const kim_Image& image) const;
  kim_FloatImage operator*(const kim_Image& image) const;

  // As a grey image, from black for the smallest value to white for the largest.
  using kim_Image::draw;
  void draw(kgr_Graphics& graphics, int32_t x, int32_t y) const override;
};

extern template class kim_TypedImage<kim_FloatImage, float>;
