// Small pictures for the tests of the images.
#pragma once

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "image/byte_image.h"
#include "image/float_image.h"
#include "image/uv_byte_image.h"
#include "support/pictures.h"
#include "tensor/rect.h"

// Deduces the pixel type from what data() points to, without reference or const.
template <class Image>
using PixelOf = std::decay_t<decltype(*std::declval<Image>().data())>;

template <class Image>
Image imageOf(int32_t width, int32_t height, const std::vector<PixelOf<Image>>& pixels) {
  Image image(width, height);
  // The list runs row by row and must hold width * height pixels, since the copy below writes as
  // many as it contains.
  EXPECT_EQ(image.size(), int32_t(pixels.size()));
  std::copy(pixels.begin(), pixels.end(), image.data());
  return image;
}

template <class Image>
std::vector<PixelOf<Image>> pixelsOf(const Image& image) {
  return {image.data(), image.data() + image.size()};
}

inline kim_FloatImage randomFloats(int32_t width, int32_t height, uint32_t seed = 1) {
  std::mt19937 random(seed);
  kim_FloatImage image(width, height);
  // mt19937 gives the same sequence for a seed on every platform. The values spread over about
  // -32768 to 32768.
  for (int32_t i = 0; i < image.size(); ++i) image.data()[i] = float(int32_t(random())) / 65536.0f;
  return image;
}
