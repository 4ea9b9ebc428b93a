#include "image/soft_circle.h"

#include <cmath>
#include <span>

float kim_softCircleWeight(int32_t dx, int32_t dy, int32_t patchSide) {
  const int32_t half = patchSide / 2;
  const float radius = float(half - half / 4);
  const float slope = 8 / float(half);
  const float distance = std::sqrt(float(int64_t(dx) * dx + int64_t(dy) * dy));
  return float(1 / (std::exp(double((distance - radius) * slope)) + 1));
}

void kim_SoftCircle::makeWeights(int32_t side) {
  weights_.setSize(side, side);
  for (int32_t y = 0; y < side; ++y)
    for (int32_t x = 0; x < side; ++x)
      weights_(x, y) = kim_softCircleWeight(x - side / 2, y - side / 2, side);
}

void kim_SoftCircle::fadeIntoMean(kim_FloatImage& patch) {
  if (weights_.width() != patch.width()) makeWeights(patch.width());
  const std::span<float> pixels(patch.data(), size_t(patch.size()));
  float sum = 0;
  for (const float pixel : pixels) sum += pixel;
  const double mean = sum / float(pixels.size());

  const float* weights = weights_.data();
  for (size_t i = 0; i < pixels.size(); ++i)
    pixels[i] = float((1 - double(weights[i])) * mean + double(pixels[i] * weights[i]));
}
