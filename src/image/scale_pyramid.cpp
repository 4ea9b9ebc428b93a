/*
 * Keeps a grey picture at a power-of-two size near the wanted scale and interpolates the rest row
 * by row. `start` resets the octave and fills buffer 0, `enlargeFor` may then double the picture,
 * and `setScale` halves it as far as needed and prepares the row resampler, which must happen
 * before rows are resampled. `setScale` never goes back to a finer octave, so scales should rise
 * until the next `start`.
 */
#include "image/scale_pyramid.h"

#include <algorithm>
#include <cmath>

#include "image/block_mean.h"
#include "tensor/rect.h"

namespace {

// Keeps the pixels at even positions. Those are the ones doubleImage copied unchanged, so this
// undoes a doubling exactly.
void decimate(const kim_ByteImage& image, kim_ByteImage& half) {
  const int32_t width = image.width() / 2;
  half.setSize(width, image.height() / 2);
  for (int32_t y = 0; y < half.height(); ++y) {
    const uint8_t* from = image.row(2 * y);
    uint8_t* to = half.row(y);
    for (int32_t x = 0; x < width; ++x) to[x] = from[2 * x];
  }
}

uint8_t mean(uint8_t a, uint8_t b) { return uint8_t((a + b + 1) >> 1); }

// The last pixel has no right neighbour and is repeated: 10, 20 becomes 10, 15, 20, 20. The width
// must be at least 1.
void doubleRow(const uint8_t* from, int32_t width, uint8_t* to) {
  for (int32_t x = 0; x < width - 1; ++x) {
    to[2 * x] = from[x];
    to[2 * x + 1] = mean(from[x], from[x + 1]);
  }
  to[2 * width - 2] = to[2 * width - 1] = from[width - 1];
}

void doubleImage(const kim_ByteImage& image, kim_ByteImage& twice) {
  const int32_t width = 2 * image.width(), height = 2 * image.height();
  twice.setSize(width, height);
  // The even rows come first, because the odd ones are averaged from them.
  for (int32_t y = 0; y < height; y += 2) doubleRow(image.row(y / 2), width / 2, twice.row(y));
  for (int32_t y = 1; y < height; y += 2) {
    const uint8_t* above = twice.row(y - 1);
    const uint8_t* below = y + 1 < height ? twice.row(y + 1) : above;
    uint8_t* to = twice.row(y);
    for (int32_t x = 0; x < width; ++x) to[x] = mean(above[x], below[x]);
  }
}

int32_t checkedSize(int64_t size) {
  krt_require(size <= INT32_MAX);
  return int32_t(size);
}

int32_t sampleCount(int32_t pixels, uint32_t step) {
  // Subtracting 1 keeps the bound strict: 10 pixels give 9 samples at a step of 65536 and 6 at
  // 98304. A small step can push the count beyond an int32_t, which checkedSize refuses.
  return checkedSize((int64_t(pixels) * 65536 - 1) / step);
}

}  // namespace

void kim_halve(const kim_ByteImage& image, kim_ByteImage& half, int32_t x, int32_t y) {
  // A corner beyond the picture would make a side negative; with the limit the result is simply
  // empty.
  half.setSize(std::max(image.width() - x, 0) / 2, std::max(image.height() - y, 0) / 2);
  if (half.size() == 0) return;
  for (int32_t row = 0; row < half.height(); ++row, y += 2)
    kim_meanOfBlocks(image.row(y) + x, image.row(y + 1) + x, half.row(row), half.width(), 2);
}

kim_ByteImage& kim_ScalePyramid::start() {
  current_ = octave_ = width_ = height_ = 0;
  return images_[0];
}

void kim_ScalePyramid::start(const kim_Image& picture) { start().assign(picture); }

void kim_ScalePyramid::start(const kim_Image& picture, const kts_IntRect& region) {
  if (region.vecMin.x == region.vecMax.x || region.vecMin.y == region.vecMax.y)
    start(picture);
  else
    start().assignSection(picture, region);
}

void kim_ScalePyramid::enlargeFor(float scale) {
  krt_require(scale > 0);
  // Spares a doubling for a scale just under a power of two: 0.4999 stops at octave -1, since
  // 0.49965 does not exceed it.
  constexpr double tolerance = 0.9993070929904525;  // 2^-0.001
  int32_t octave = octave_;
  while (std::ldexp(tolerance, octave) > scale) --octave;
  const double pixels = octaveImage().size();
  // Each doubling makes four times the pixels. The final size is tested before the first one, so
  // the picture is enlarged either fully or not at all.
  if (std::ldexp(pixels, 2 * (octave_ - octave)) > INT32_MAX) return;
  for (; octave_ > octave; --octave_) {
    // An empty picture has nothing to double, but the octave still counts down.
    if (pixels == 0) continue;
    doubleImage(octaveImage(), images_[spare()]);
    // spare() depends on current_, so this must follow the write. The buffers alternate as 1, 2,
    // 1, and buffer 0 is not overwritten.
    current_ = spare();
  }
}

void kim_ScalePyramid::halve() {
  if (octave_ < 0)
    decimate(octaveImage(), images_[spare()]);
  else
    kim_halve(octaveImage(), images_[spare()]);
  current_ = spare();
  ++octave_;
}

void kim_ScalePyramid::setScale(float scale) {
  krt_require(std::isfinite(scale) && scale > 0);
  while (octaveImage().size() > 0 && scale > std::ldexp(2.0, octave_)) halve();
  const kim_ByteImage& image = octaveImage();
  width_ = height_ = 0;
  // A scale of 3 in octave 1 gives 1.5 pixels, or 98304. The limit of 2 matters when halving
  // stopped at an empty picture, where a huge scale would not fit the integer.
  step_ = uint32_t(std::min(std::ldexp(double(scale), -octave_), 2.0) * 65536);
  krt_require(step_ > 0);
  if (image.size() == 0) return;

  const int32_t width = sampleCount(image.width(), step_);
  const int32_t height = sampleCount(image.height(), step_);
  resampler_.prepare(image.width(), step_, width);
  width_ = width;
  height_ = height;
}

void kim_ScalePyramid::resampleRow(int32_t y, uint8_t* out) const {
  const kim_ByteImage& image = octaveImage();
  const int64_t position = int64_t(y) * step_;
  // For y below height() the position lies inside the octave image, so only the lower row needs a
  // limit.
  const int32_t upper = int32_t(position >> 16);
  const int32_t lower = std::min(upper + 1, image.height() - 1);
  resampler_.resample(image.row(upper), image.row(lower), uint16_t(position), out);
}

void kim_ScalePyramid::resample(kim_ByteImage& out, int32_t borderWidth, int32_t borderHeight,
                                uint8_t borderLevel) const {
  krt_require(borderWidth >= 0 && borderHeight >= 0);
  const int32_t width = checkedSize(width_ + int64_t(2) * borderWidth);
  const int32_t height = checkedSize(height_ + int64_t(2) * borderHeight);
  if (int64_t(width) * height > INT32_MAX) return out.setSize(0, 0);
  out.setSize(width, height);
  // One fill covers all rows of the border, which counts on the rows lying back to back.
  std::fill(out.row(0), out.row(borderHeight), borderLevel);
  for (int32_t y = 0; y < height_; ++y) {
    // fill_n returns the end of the left border, which is where the samples start.
    uint8_t* inside = std::fill_n(out.row(borderHeight + y), borderWidth, borderLevel);
    resampleRow(y, inside);
    std::fill_n(inside + width_, borderWidth, borderLevel);
  }
  std::fill(out.row(borderHeight + height_), out.row(out.height()), borderLevel);
}
