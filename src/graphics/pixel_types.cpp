/*
 * Converts pixel values of the six types to and from 8-bit channels with shifts and masks. The
 * caller passes the type with each value, and nothing is stored between calls. Reading an unknown
 * type is fatal, while packing into one gives 0.
 */
#include "graphics/pixel_types.h"

#include "kernel/runtime/fatal.h"

int32_t kgr_bitsPerPixel(int32_t pixelType) {
  switch (pixelType) {
    case kgr_BIT_MASK:
      return 1;
    case kgr_BYTE_GRAY:
      return 8;
    case kgr_SHORT_555_RGB:
    case kgr_SHORT_565_RGB:
      return 16;
    case kgr_LONG_RGB:
    case kgr_LONG_ARGB:
      return 32;
  }
  krt_fatal();
}

void kgr_pixelToRGBA(int32_t pixelType, uint32_t pixel, uint8_t& r, uint8_t& g, uint8_t& b,
                     uint8_t& a) {
  a = 255;
  switch (pixelType) {
    case kgr_BIT_MASK:
      r = g = b = pixel ? 255 : 0;
      return;
    case kgr_BYTE_GRAY:
      r = g = b = uint8_t(pixel);
      return;
    case kgr_SHORT_555_RGB:
      // Five bits move to the top of the byte and the low three stay 0, so the largest value 31
      // becomes 248, not 255.
      r = uint8_t((pixel & 0x7C00) >> 7);
      g = uint8_t((pixel & 0x3E0) >> 2);
      b = uint8_t(pixel << 3);
      return;
    case kgr_SHORT_565_RGB:
      r = uint8_t(pixel >> 8 & 0xF8);
      g = uint8_t(pixel >> 3 & 0xFC);
      b = uint8_t(pixel << 3);
      return;
    case kgr_LONG_ARGB:
      a = uint8_t(pixel >> 24);
      [[fallthrough]];
    case kgr_LONG_RGB:
      r = uint8_t(pixel >> 16);
      g = uint8_t(pixel >> 8);
      b = uint8_t(pixel);
      return;
  }
  krt_fatal();
}

kbs_RGB kgr_pixelToRGB(int32_t pixelType, uint32_t pixel) {
  kbs_RGB colour;
  uint8_t alpha;
  kgr_pixelToRGBA(pixelType, pixel, colour.r, colour.g, colour.b, alpha);
  return colour;
}

uint32_t kgr_rgbaToPixel(int32_t pixelType, uint8_t r, uint8_t g, uint8_t b, uint8_t a) {
  switch (pixelType) {
    case kgr_BIT_MASK:
      // The product of the channels decides: grey 129 sets the bit and grey 128 doesn't. One
      // channel at 0 is enough to clear it, so pure red gives 0.
      return r * g * b > 128 * 128 * 128;
    case kgr_BYTE_GRAY:
      return uint32_t(r + g + b) / 3;
    case kgr_SHORT_555_RGB:
      return uint32_t(b >> 3 | (g << 2 & 0x3E0) | (r << 7 & 0x7C00));
    case kgr_SHORT_565_RGB:
      return uint32_t(b >> 3 | (g << 3 & 0x7E0) | (r << 8 & 0xF800));
    case kgr_LONG_RGB:
      return uint32_t(r << 16 | g << 8 | b);
    case kgr_LONG_ARGB:
      return uint32_t(a) << 24 | uint32_t(r << 16 | g << 8 | b);
  }
  return 0;
}
