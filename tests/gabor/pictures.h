// Pictures to take jets from.
#pragma once

#include <cmath>
#include <numbers>
#include <random>

#include "support/pictures.h"

// A texture of waves that fit the picture, the shorter the weaker, seen from (x0, y0) on.
inline kim_ByteImage texture(int32_t side, double x0 = 0, double y0 = 0) {
  std::mt19937 random(5);
  const double step = 2 * std::numbers::pi / side;
  krt_TmplArr<double> sum(side * side);
  for (int wave = 0; wave < 300; ++wave) {
    const int kx = int(random() % 91) - 45;
    const int ky = int(random() % 91) - 45;
    const double height = 80 / (10 + std::hypot(kx, ky));
    const double phase = double(random() % 1000) * 0.00628;
    for (int32_t i = 0; i < sum.size(); ++i)
      sum[i] += height * std::cos(step * (kx * (i % side + x0) + ky * (i / side + y0)) + phase);
  }
  kim_ByteImage image(side, side);
  for (int32_t i = 0; i < sum.size(); ++i)
    image.data()[i] = uint8_t(std::lround(std::min(std::max(128 + sum[i], 0.0), 255.0)));
  return image;
}
