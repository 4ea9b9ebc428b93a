/*
 * Copies a grey image into a bitmap and back. Both directions check the pixel type once and then
 * walk the rows: a grey bitmap is copied a whole row at a time, while the other types pass through
 * toPixel or toGrey pixel by pixel.
 */
#include "graphics/bitmap.h"
#include "image/byte_image.h"
#include "image/yuv.h"

// Conversions between grey levels and a bitmap's pixel types. Unlike the bitmap's own, they use the
// luminance weights of yuv.h, and in a bit mask every level but black sets the bit.
static uint32_t toPixel(int32_t pixelType, uint32_t grey) {
  switch (pixelType) {
    case kgr_BIT_MASK:
      return grey != 0;
    case kgr_SHORT_555_RGB:
      // Each channel keeps the top 5 bits of the grey level, so 255 gives 0x7FFF. In the 565 form
      // below green keeps 6 bits, and 255 gives 0xFFFF.
      return grey >> 3 << 10 | grey >> 3 << 5 | grey >> 3;
    case kgr_SHORT_565_RGB:
      return grey >> 3 << 11 | grey >> 2 << 5 | grey >> 3;
    case kgr_LONG_RGB:
      return grey << 16 | grey << 8 | grey;
    case kgr_LONG_ARGB:
      return 0xFF000000 | grey << 16 | grey << 8 | grey;
  }
  return grey;
}

static uint8_t toGrey(int32_t pixelType, uint32_t pixel) {
  switch (pixelType) {
    case kgr_BIT_MASK:
      return pixel ? 255 : 0;
    case kgr_SHORT_555_RGB:
      // The shifts move each channel to the top of a byte and leave its low bits 0, so 0x7FFF
      // yields 248 for all three.
      return kim_grey((pixel & 0x7C00) >> 7, (pixel & 0x3E0) >> 2, (pixel << 3) & 0xF8);
    case kgr_SHORT_565_RGB:
      return kim_grey((pixel & 0xF800) >> 8, (pixel & 0x7E0) >> 3, (pixel << 3) & 0xF8);
    case kgr_LONG_RGB:
    case kgr_LONG_ARGB:
      return kim_grey(pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF);
  }
  return uint8_t(pixel);
}

void kim_ByteImage::toBitmap(kgr_Bitmap& bitmap) const {
  // A bitmap of the right size is filled as it is; otherwise it is created anew with its own pixel
  // type and alignment, so the caller chooses the type beforehand.
  if (bitmap.width != width() || bitmap.height != height())
    bitmap.create(bitmap.pixelType, width(), height(), bitmap.alignmentExponent);
  const int32_t type = bitmap.pixelType;
  krt_require(type >= kgr_BIT_MASK && type <= kgr_LONG_ARGB);
  for (int32_t y = 0; y < filledRows(); ++y) {
    const uint8_t* in = row(y);
    if (type == kgr_BYTE_GRAY)
      std::copy_n(in, width(), bitmap.row(y));
    else
      for (int32_t x = 0; x < width(); ++x) bitmap.setPixel(x, y, toPixel(type, in[x]));
  }
}

void kim_ByteImage::fromBitmap(const kgr_Bitmap& bitmap) {
  const int32_t type = bitmap.pixelType;
  krt_require(type >= kgr_BIT_MASK && type <= kgr_LONG_ARGB);
  setSize(bitmap.width, bitmap.height);
  for (int32_t y = 0; y < filledRows(); ++y) {
    uint8_t* out = row(y);
    if (type == kgr_BYTE_GRAY)
      std::copy_n(bitmap.row(y), width(), out);
    else
      for (int32_t x = 0; x < width(); ++x) out[x] = toGrey(type, bitmap.pixel(x, y));
  }
}
