// The bilinear warp pixel by pixel: what the fast one is measured by, in bits and in time.
#pragma once

#include <algorithm>
#include <cstdint>

struct PlainWarp {  // 16.16 fixed point, from the patch to the picture
  int32_t xx, xy, yx, yy, x, y;

  void run(const uint8_t* picture, int32_t pictureWidth, int32_t pictureHeight, uint8_t* patch,
           int32_t width, int32_t height) const {
    // The position is computed from i and j anew for each pixel, so no error adds up along a row.
    for (int32_t j = 0; j < height; ++j)
      for (int32_t i = 0; i < width; ++i)
        patch[j * width + i] =
            sample(picture, pictureWidth, pictureHeight, x + xx * i + xy * j, y + yx * i + yy * j);
  }

  static uint8_t sample(const uint8_t* picture, int32_t width, int32_t height, int32_t px,
                        int32_t py) {
    // The shift rounds down, so a position just left of the picture gives column -1, not 0.
    const int32_t column = px >> 16;
    const int32_t row = py >> 16;
    const int32_t fx = px & 0xFFFF;
    const int32_t fy = py & 0xFFFF;
    // The last column has no right neighbour, so it is treated like a position outside: p[1] would
    // leave the row.
    const bool oneColumn = column < 0 || column >= width - 1;
    const bool oneRow = row < 0 || row >= height - 1;
    const uint8_t* p =
        picture + std::clamp(row, 0, height - 1) * width + std::clamp(column, 0, width - 1);
    if (oneColumn && oneRow) return *p;
    if (oneColumn) return uint8_t((p[0] * (65536 - fy) + p[width] * fy + 32768) >> 16);
    if (oneRow) return uint8_t((p[0] * (65536 - fx) + p[1] * fx + 32768) >> 16);
    // Keeps 4 fraction bits, at most 255 * 16 = 4080. Times 65536 that still fits int32_t, and the
    // final shift by 20 removes 16 + 4 bits, with 524288 as the rounding half.
    const int32_t top = (p[0] * (65536 - fx) + p[1] * fx + 2048) >> 12;
    const int32_t bottom = (p[width] * (65536 - fx) + p[width + 1] * fx + 2048) >> 12;
    return uint8_t((top * (65536 - fy) + bottom * fy + 524288) >> 20);
  }
};
