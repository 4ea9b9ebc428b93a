// The colour picture that applications hand in and take out: red, green and blue, a byte each.
#pragma once

#include "image/typed_image.h"

class kim_SegmLCByteImage;

class kim_RGBByteImage : public kim_TypedImage<kim_RGBByteImage, kbs_RGB> {
 public:
  using kim_TypedImage::kim_TypedImage;  // (width, height, exactSize)
  kim_RGBByteImage() = default;
  explicit kim_RGBByteImage(const kim_Image& image) { assign(image); }

  // From RGB, luminance-chrominance and grey images. Sections are taken from RGB images only.
  kim_Image& assign(const kim_Image& image) override;
  void fromSegmLC(const kim_SegmLCByteImage& image);

  using kim_TypedImage::scale;
  kts_IntRect scale(const kim_Image& image, const kts_IntRect& section, int32_t width,
                    int32_t height) override;

  using kim_Image::draw;
  using kim_Image::drawScaled;
  void draw(kgr_Graphics& graphics) const { draw(graphics, 0, 0); }
  void draw(kgr_Graphics& graphics, int32_t x, int32_t y) const override;
  void drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                  int32_t height) const override;
  void toBitmap(kgr_Bitmap& bitmap) const override;  // fatal for a bit mask
  void fromBitmap(const kgr_Bitmap& bitmap);         // of any pixel type

  // In a picture mode, such as TIFF, the stream holds a picture file instead of the object.
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;
};

extern template class kim_TypedImage<kim_RGBByteImage, kbs_RGB>;
