// Images of 16-bit integers that wrap: fixed-point pictures to work on.
#pragma once

#include "image/typed_image.h"

class kim_ShortImage : public kim_TypedImage<kim_ShortImage, int16_t> {
 public:
  using kim_TypedImage::kim_TypedImage;  // (width, height, exactSize)
  kim_ShortImage() = default;
  explicit kim_ShortImage(const kim_Image& image) { assign(image); }

  // From byte, float, complex (the magnitude), RGB, luminance-chrominance, int and short images.
  kim_Image& assign(const kim_Image& image) override;
  // One part of a complex or absolute-phase image: 1 real, 2 imaginary, 3 magnitude. The range
  // from `low` to `high` becomes -32767 to 32767; what lies outside wraps.
  void assignRange(const kim_Image& image, int32_t part, float low, float high);

  // As a grey image of the low bytes.
  using kim_Image::draw;
  using kim_Image::drawScaled;
  void draw(kgr_Graphics& graphics, int32_t x, int32_t y) const override;
  void drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                  int32_t height) const override;
};

extern template class kim_TypedImage<kim_ShortImage, int16_t>;
