// Plain pictures for tests and benchmarks.
#pragma once

#include <algorithm>
#include <random>

#include "image/byte_image.h"

inline kim_ByteImage flatPicture(int32_t width, int32_t height, uint8_t grey = 128) {
  kim_ByteImage picture(width, height);
  picture.fill(grey);
  return picture;
}

inline kim_ByteImage noisePicture(int32_t width, int32_t height, std::mt19937& random) {
  kim_ByteImage picture(width, height);
  // One draw is used for each byte and its low eight bits are kept, so equal generator states and
  // sizes give equal pictures.
  std::generate_n(picture.data(), picture.size(), [&] { return uint8_t(random()); });
  return picture;
}

// Calls with the same size and seed repeat the same picture.
inline kim_ByteImage noisePicture(int32_t width, int32_t height, uint32_t seed = 1) {
  std::mt19937 random(seed);
  return noisePicture(width, height, random);
}
