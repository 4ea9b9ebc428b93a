// Fills the border around a picture, so that a scan can judge windows that reach over its edge.
#pragma once

#include <cstdint>

// Rows of width * channels bytes without gaps. The size includes the border.
struct kim_BorderedPixels {
  uint8_t* data;
  int32_t width;
  int32_t height;
  int32_t channels;
  int32_t left;  // the widths of the border, none negative
  int32_t right;
  int32_t top;
  int32_t bottom;
};

// A value fades to (value * factor + offset) >> 16 with each step outward.
struct kim_BorderFading {
  uint32_t factor;
  uint32_t offset;
};

// Every byte of the border becomes 128.
void kim_fillGreyBorder(const kim_BorderedPixels& image);

// Continues the picture outward, ring by ring, each a blurred and faded copy of the one inside it.
// A picture less than two pixels wide or high gets the grey border.
void kim_fillSoftBorder(const kim_BorderedPixels& image, kim_BorderFading fading);
