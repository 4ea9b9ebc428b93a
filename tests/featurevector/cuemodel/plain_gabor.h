// The fixed-point Gabor response as a plain loop over the rows of the disc: the reference of the
// tests and the yardstick of the benchmark. It checks nothing; the tables must be filled.
#pragma once

#include <algorithm>
#include <cmath>

#include "featurevector/cuemodel/gabor_response.h"

// The weights go into scratch arrays inside tables, so two calls must not use the same tables at
// once.
inline kbs_Complex plainGaborResponse(qfv_Gabor& tables, const kim_ByteImage& image,
                                      const kts_Float2DVec& p, const kts_Float2DVec& k, float sigma,
                                      float logPrecision) {
  const auto round = [](double value) { return krt_roundToInt32(value); };
  // At the squared distance r2 the exponent a * r2 / 2 equals logPrecision, so the disc ends where
  // a Gaussian has fallen to exp(-logPrecision).
  const float a = (k.x * k.x + k.y * k.y) / (sigma * sigma);
  const float r2 = float(2.0 * logPrecision / a), r = std::sqrt(r2);
  const int32_t x0 = std::max(round(p.x - r), 0), y0 = std::max(round(p.y - r), 0);
  const int32_t w = std::min(round(p.x + r), image.width()) - x0;
  const int32_t h = std::min(round(p.y + r), image.height()) - y0;
  // Pixel centres lie at half coordinates. This is the way from p to the centre of the first
  // pixel.
  const float dx = float(x0) - p.x + 0.5f, dy = float(y0) - p.y + 0.5f;

  // The table has 128 entries per unit of sqrt(a / 2) * distance, and 8 more bits hold the
  // fraction: 128 * 256 = 32768.
  const int32_t step = round(std::sqrt(a / 2.0) * 32768);
  const auto envelope = [&](kbs_ShortArr& weights, int32_t count, float offset) {
    weights.setSize(count);
    for (int32_t i = 0, u = round(offset * float(step)) + 128; i < count; ++i, u += step)
      weights[i] = tables.gaussTable[512 + std::clamp(u >> 8, -512, 511)];
    return weights.data();
  };
  const int16_t* alongX = envelope(tables.rowWeights, w, dx);
  const int16_t* alongY = envelope(tables.columnWeights, h, dy);
  const int16_t* sines = tables.sineTable.data();
  // 10430.378 is 65536 / (2 * pi), so a full turn is 65536 and the shift by 8 leaves an index into
  // 256 sines.
  const int32_t firstPhase = round((dy * k.y + dx * k.x) * 10430.378);
  const int32_t phaseX = round(k.x * 10430.378), phaseY = round(k.y * 10430.378);
  // Distances count in 64ths of a pixel, squared ones therefore in 4096ths.
  const int64_t discX = round(64 * dx), discY = round(64 * dy), disc = std::llrint(4096 * r2);

  int64_t cosines = 0, sinesSum = 0, greyCosines = 0, greySines = 0, greys = 0, count = 0;
  for (int32_t i = 0; i < h; ++i) {
    const int64_t rest = disc - (discY + 64 * i) * (discY + 64 * i);
    const auto inside = [&](int32_t j) { return rest > (discX + 64 * j) * (discX + 64 * j); };
    const uint8_t* row = image.row(y0 + i);
    // A row cuts the disc in one run at most, so the second loop may stop at the first pixel
    // outside.
    int32_t j = 0;
    while (j < w && !inside(j)) ++j;
    for (; j < w && inside(j); ++j) {
      const int32_t weight = alongX[j] * alongY[i], grey = row[x0 + j];
      const int32_t index = (firstPhase + phaseY * i + phaseX * j + 128) >> 8;
      const int32_t cosine = (sines[(index + 64) & 255] * weight + 0x80000) >> 20;
      const int32_t sine = (sines[index & 255] * weight + 0x80000) >> 20;
      cosines += cosine;
      sinesSum += sine;
      greyCosines += cosine * grey;
      greySines += sine * grey;
      greys += grey;
      ++count;
    }
  }
  const float mean = count > 0 ? float(greys) / 1024 / float(count) : 0;
  // Taking off the mean makes an evenly grey disc give zero: both terms are then grey * cosines /
  // 1024.
  return {a * (float(greyCosines) / 1024 - float(cosines) * mean),
          -a * (float(greySines) / 1024 - float(sinesSum) * mean)};
}
