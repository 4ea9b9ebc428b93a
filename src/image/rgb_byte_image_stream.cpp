/*
 * Exchanges pixels with bitmaps and, through them, picture files with streams. Writing fills a
 * temporary bitmap, which then writes itself; reading lets a bitmap take in the stream and copies
 * its pixels. Outside the range of picture modes both leave the work to the base class.
 */
#include <cstring>

#include "graphics/bitmap.h"
#include "image/rgb_byte_image.h"
#include "image/yuv.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

// Red goes to bits 16 to 23, green to 8 to 15 and blue to 0 to 7, so (1, 2, 3) gives 0x010203. The
// top byte stays 0, for ARGB as well.
static uint32_t longPixel(const kbs_RGB& p) { return uint32_t(p.r << 16 | p.g << 8 | p.b); }

void kim_RGBByteImage::toBitmap(kgr_Bitmap& bitmap) const {
  const int32_t type = bitmap.pixelType;
  // The test relies on the order of the pixel type constants. Unlike fromBitmap, it shuts out the
  // bit mask at the lower end.
  krt_require(type > kgr_BIT_MASK && type <= kgr_LONG_ARGB);
  // A bitmap that already has the right size keeps its buffer; otherwise it is created anew with
  // its own type and alignment.
  if (bitmap.width != width() || bitmap.height != height())
    bitmap.create(type, width(), height(), bitmap.alignmentExponent);
  for (int32_t y = 0; y < filledRows(); ++y) {
    const kbs_RGB* in = row(y);
    uint8_t* out = bitmap.row(y);
    if (type == kgr_BYTE_GRAY) {  // with the weights of yuv.h, not the bitmap's own
      for (int32_t x = 0; x < width(); ++x) out[x] = kim_grey(in[x]);
    } else if (type == kgr_LONG_RGB || type == kgr_LONG_ARGB) {
      for (int32_t x = 0; x < width(); ++x) {
        const uint32_t pixel = longPixel(in[x]);
        // The row is a byte pointer, so memcpy avoids any demand on its alignment. The value is
        // stored in the byte order of the machine.
        std::memcpy(out + 4 * int64_t(x), &pixel, sizeof pixel);
      }
    } else {
      for (int32_t x = 0; x < width(); ++x)
        bitmap.setPixel(x, y, kgr_rgbaToPixel(type, in[x].r, in[x].g, in[x].b, 0));
    }
  }
}

void kim_RGBByteImage::fromBitmap(const kgr_Bitmap& bitmap) {
  const int32_t type = bitmap.pixelType;
  krt_require(type >= kgr_BIT_MASK && type <= kgr_LONG_ARGB);
  setSize(bitmap.width, bitmap.height);
  for (int32_t y = 0; y < filledRows(); ++y) {
    const uint8_t* in = bitmap.row(y);
    kbs_RGB* out = row(y);
    if (type == kgr_LONG_RGB || type == kgr_LONG_ARGB) {
      for (int32_t x = 0; x < width(); ++x) {
        uint32_t pixel;
        std::memcpy(&pixel, in + 4 * int64_t(x), sizeof pixel);
        out[x] = {uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel)};
      }
    } else {
      for (int32_t x = 0; x < width(); ++x) out[x] = kgr_pixelToRGB(type, bitmap.pixel(x, y));
    }
  }
}

ksm_OutStream& kim_RGBByteImage::write(ksm_OutStream& out) const {
  if (out.mode < ksm_TIFF || out.mode > ksm_PPM) return kim_TypedImage::write(out);
  kgr_Bitmap bitmap;
  // Creating the bitmap here fixes its pixel type. Its size then matches, so toBitmap fills it
  // without creating it again.
  bitmap.create(kgr_LONG_RGB, width(), height(), bitmap.alignmentExponent);
  toBitmap(bitmap);
  return bitmap.write(out);
}

ksm_InStream& kim_RGBByteImage::read(ksm_InStream& in) {
  if (in.mode < ksm_TIFF || in.mode > ksm_PPM) return kim_TypedImage::read(in);
  kgr_Bitmap bitmap;
  bitmap.read(in);
  fromBitmap(bitmap);
  return in;
}
