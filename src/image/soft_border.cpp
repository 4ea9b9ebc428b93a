#include "image/soft_border.h"

#include <algorithm>
#include <cstddef>

namespace {

constexpr uint8_t midGrey = 128;

// A row or a column of one channel, of at least two pixels.
struct Line {
  uint8_t* first;
  ptrdiff_t step;
  int32_t length;

  uint8_t& operator[](int32_t i) const { return first[i * step]; }
};

// Fills `count` lines, each `outward` bytes from the one before it, starting beside `edge`.
void fadeOutward(Line edge, ptrdiff_t outward, int32_t count, kim_BorderFading fading) {
  const auto fadedMean = [=](uint32_t a, uint32_t b) {
    return uint8_t(((a + b) * fading.factor + 2 * fading.offset) >> 17);
  };
  const auto faded = [=](uint32_t a) { return uint8_t((a * fading.factor + fading.offset) >> 16); };
  const int32_t last = edge.length - 1;
  for (int32_t ring = 0; ring < count; ++ring) {
    const Line next = {edge.first + outward, edge.step, edge.length};
    next[0] = faded(edge[0]);
    for (int32_t i = 1; i < last; ++i) next[i] = fadedMean(edge[i - 1], edge[i + 1]);
    next[last] = faded(edge[last]);
    edge = next;
  }
}

}  // namespace

void kim_fillGreyBorder(const kim_BorderedPixels& image) {
  const ptrdiff_t rowBytes = ptrdiff_t(image.width) * image.channels;
  const ptrdiff_t leftBytes = ptrdiff_t(image.left) * image.channels;
  const ptrdiff_t rightBytes = ptrdiff_t(image.right) * image.channels;
  for (int32_t y = 0; y < image.height; ++y) {
    uint8_t* row = image.data + y * rowBytes;
    if (y < image.top || y >= image.height - image.bottom) {
      std::fill_n(row, rowBytes, midGrey);
    } else {
      std::fill_n(row, leftBytes, midGrey);
      std::fill_n(row + rowBytes - rightBytes, rightBytes, midGrey);
    }
  }
}

void kim_fillSoftBorder(const kim_BorderedPixels& image, kim_BorderFading fading) {
  const int32_t innerWidth = image.width - image.left - image.right;
  const int32_t innerHeight = image.height - image.top - image.bottom;
  if (innerWidth < 2 || innerHeight < 2) return kim_fillGreyBorder(image);

  const ptrdiff_t pixelBytes = image.channels, rowBytes = image.width * pixelBytes;
  for (int32_t channel = 0; channel < image.channels; ++channel) {
    const auto at = [&](int32_t x, int32_t y) {
      return image.data + y * rowBytes + x * pixelBytes + channel;
    };
    const auto innerRow = [&](int32_t y) {
      return Line{at(image.left, y), pixelBytes, innerWidth};
    };
    const auto column = [&](int32_t x) { return Line{at(x, 0), rowBytes, image.height}; };
    fadeOutward(innerRow(image.top), -rowBytes, image.top, fading);
    fadeOutward(innerRow(image.top + innerHeight - 1), rowBytes, image.bottom, fading);
    // The columns come last and have the full height, so they fill the corners too.
    fadeOutward(column(image.left), -pixelBytes, image.left, fading);
    fadeOutward(column(image.left + innerWidth - 1), pixelBytes, image.right, fading);
  }
}
