// The six kinds of pixels that a bitmap can hold, and their colours. The numbers stand in files.
#pragma once

#include <cstdint>

#include "kernel/basic/colour.h"

enum kgr_PixelType : int32_t {
  kgr_BIT_MASK = 0,       // one bit, the leftmost pixel in the highest bit of a byte
  kgr_BYTE_GRAY = 1,
  kgr_SHORT_555_RGB = 2,  // red in the high bits, as in all colour types
  kgr_SHORT_565_RGB = 3,
  kgr_LONG_RGB = 4,       // 0x00RRGGBB
  kgr_LONG_ARGB = 5,      // 0xAARRGGBB
};

int32_t kgr_bitsPerPixel(int32_t pixelType);  // fatal for an unknown type

// Channels of fewer than 8 bits fill the top of the byte. Types without alpha give 255.
void kgr_pixelToRGBA(int32_t pixelType, uint32_t pixel, uint8_t& r, uint8_t& g, uint8_t& b,
                     uint8_t& a);
kbs_RGB kgr_pixelToRGB(int32_t pixelType, uint32_t pixel);
// Grey is the plain mean of the channels, not the weighted one of the images.
uint32_t kgr_rgbaToPixel(int32_t pixelType, uint8_t r, uint8_t g, uint8_t b, uint8_t a);
