// The grey image that every detector and feature reads: one byte a pixel, 0 black, 255 white.
//
// Other pixel types are converted without clamping: a value is truncated to an integer, and its low
// 8 bits are kept.
#pragma once

#include "image/typed_image.h"

class kts_VectorMap2D;

class kim_ByteImage : public kim_TypedImage<kim_ByteImage, uint8_t> {
 public:
  using kim_TypedImage::kim_TypedImage;  // (width, height, exactSize)
  kim_ByteImage() = default;
  explicit kim_ByteImage(const kim_Image& image) { assign(image); }

  int32_t compressionType = kim_4x4_PATCH;  // of the binary stream form

  // From byte, float, complex (the magnitude), RGB, luminance-chrominance, int and short images.
  kim_Image& assign(const kim_Image& image) override;
  // One part of a complex or absolute-phase image: 1 real, 2 imaginary, 3 magnitude. The range
  // from `low` to `high` becomes 0 to 255.
  void assignComplex(const kim_Image& image, int32_t part, float low, float high);
  void assignRange(const kim_Image& shortImage, float low, float high);

  // As sampleAffine, but the map leads from the new coordinates to those of the image.
  kim_ByteImage& sampleMap(const kim_Image& image, const kts_VectorMap2D& map, int32_t width,
                           int32_t height);

  using kim_Image::draw;
  using kim_Image::drawScaled;
  void draw(kgr_Graphics& graphics, int32_t x, int32_t y) const override;
  void drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                  int32_t height) const override;
  void toBitmap(kgr_Bitmap& bitmap) const override;
  void fromBitmap(const kgr_Bitmap& bitmap);  // of any pixel type

  // In a picture mode, such as TIFF, the stream holds a picture file instead of the object.
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;
};

extern template class kim_TypedImage<kim_ByteImage, uint8_t>;
