/*
 * Checks kim_fillSoftBorder, which fills the frame around a picture in place by smoothing the
 * nearest inner pixels and fading them towards grey. Expected values are worked out by hand for
 * one and three channels, and for opposite sides.
 */
#include "image/soft_border.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;
// In 16.16 fixed point this halves a value and adds 64, so 200 becomes 164 while 128 stays 128.
constexpr kim_BorderFading halfway = {32768, 64 << 16};

TEST(SoftBorder, BlursAndFadesEachChannelOutward) {
  // clang-format off
  const Bytes before = {0,   0,   0,   0,
                        0,   0,  40, 200,
                        0, 100, 100, 100};
  // Above 40 stands the mean of its neighbours 0 and 200, faded: 100 / 2 + 64 = 114. End pixels
  // have one neighbour and copy the pixel beside them. The left column follows from the finished
  // top row: (64 + 100) / 2 = 82 gives 105, and the corner turns 64 into 96.
  const Bytes after = { 96,  64, 114, 164,
                       105,   0,  40, 200,
                       114, 100, 100, 100};
  // clang-format on
  for (const int32_t channels : {1, 3}) {
    // The other channels hold 128, which fading leaves alone, so any mixing between channels would
    // show.
    const auto inLastChannel = [=](const Bytes& values) {
      Bytes pixels(values.size() * size_t(channels), 128);
      for (size_t i = 0; i < values.size(); ++i) pixels[(i + 1) * size_t(channels) - 1] = values[i];
      return pixels;
    };
    Bytes pixels = inLastChannel(before);
    kim_fillSoftBorder({pixels.data(), 4, 3, channels, 1, 0, 1, 0}, halfway);
    EXPECT_EQ(pixels, inLastChannel(after));

    // Reversing the values turns the picture by half, which moves the border to the right and
    // bottom.
    pixels = inLastChannel({before.rbegin(), before.rend()});
    kim_fillSoftBorder({pixels.data(), 4, 3, channels, 0, 1, 0, 1}, halfway);
    EXPECT_EQ(pixels, inLastChannel({after.rbegin(), after.rend()}));
  }
}

TEST(SoftBorder, IsGreyAroundASingleRow) {
  Bytes pixels(9, 7);
  // With one inner row the border becomes plain 128 instead of a faded 7.
  kim_fillSoftBorder({pixels.data(), 3, 3, 1, 0, 1, 1, 1}, halfway);
  EXPECT_EQ(pixels, (Bytes{128, 128, 128, 7, 7, 128, 128, 128, 128}));
}

}  // namespace
