// What the three ways of toning down (border, rectangle, polygon) share. Only the sources of
// kim_ToneDownBckSpp include this.
#pragma once

#include <cmath>

#include "image/typed_image.h"

constexpr double kim_LOG_OF_TENTH = -2.3025850929940455;

// The distance in pixels at which a pixel's weight has fallen to a tenth.
inline double kim_fadingDistance(double factor) { return kim_LOG_OF_TENTH / std::log(factor); }
inline bool kim_fades(double factor) { return factor > 0 && factor < 1; }

// A weight may exceed 1 where the regions of two polygon sides meet, so byte pixels are clamped.
inline double kim_blend(double pixel, double weight, double average) {
  return pixel * weight + (1 - weight) * average;
}
inline void kim_blendPixel(uint8_t& pixel, uint8_t source, double weight, double average) {
  const double value = kim_blend(source, weight, average);
  pixel = value > 0 ? uint8_t(std::min(value, 255.0)) : 0;
}
inline void kim_blendPixel(float& pixel, float source, double weight, double average) {
  pixel = float(kim_blend(source, weight, average));
}

// Calls `use` with the typed pixels of a byte or a float image. Any other image is fatal.
template <class Use>
void kim_withTones(kim_Image& image, const Use& use) {
  if (image.type() == kim_BYTE_IMAGE)
    use(kim_pixels<uint8_t>(image));
  else
    use(kim_pixels<float>(image));
}
