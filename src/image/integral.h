// Integral images: each entry is the sum of the pixels, or of their squares, above it and to its
// left. The sums wrap around; the four corners of a box still give its sum, if that fits 32 bits.
#pragma once

#include "image/byte_image.h"
#include "image/int_image.h"

// One row: out[x] = above[x] + pixels[0] + ... + pixels[x]. `out` may be `above` itself.
void kim_integralRow(const uint8_t* pixels, int32_t count, const uint32_t* above, uint32_t* out);
void kim_squaredIntegralRow(const uint8_t* pixels, int32_t count, const uint32_t* above,
                            uint32_t* out);

// This many zeros follow an integral image, so that a vector load may start at any of its entries.
inline constexpr int32_t kim_INTEGRAL_SPARE = 16;

// Whole images of (width + 1) x (height + 1) entries, with zeros in the top row and the left
// column. The rows of `pixels` lie `stride` bytes apart.
void kim_integralImages(const uint8_t* pixels, int32_t width, int32_t height, int32_t stride,
                        kim_IntImage& sums, kim_IntImage& squares);

inline void kim_integralImages(const kim_ByteImage& image, kim_IntImage& sums,
                               kim_IntImage& squares) {
  kim_integralImages(image.data(), image.width(), image.height(), image.width(), sums, squares);
}

// A row of an integer image viewed as unsigned words, for sums and packed bits.
inline uint32_t* kim_words(kim_IntImage& image, int32_t y = 0) {
  return reinterpret_cast<uint32_t*>(image.row(y));
}
inline const uint32_t* kim_words(const kim_IntImage& image, int32_t y = 0) {
  return reinterpret_cast<const uint32_t*>(image.row(y));
}
