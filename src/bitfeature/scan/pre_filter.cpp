/*
 * Smooths an 8-bit image in two passes: each row is filtered from the source into the destination,
 * then the columns are filtered within the destination. Both passes share one five-tap kernel,
 * which takes five pointers and so does not care whether the taps lie side by side or below each
 * other.
 */
#include "bitfeature/scan/pre_filter.h"

#include <algorithm>

#include "kernel/runtime/wide.h"

namespace {

constexpr int32_t tapCount = 5;
constexpr int32_t stripWidth = 1024;

struct Taps {
  const uint8_t* at[tapCount];
};

void filter(Taps taps, int32_t count, uint8_t* out) {
  krt_wide([=] {
    uint8_t* __restrict to = out;
    const auto [a, b, c, d, e] = taps.at;
    for (int32_t x = 0, end = count; x < end; ++x) {
      // The sum lies between -510 and 2550, which fits 16 bits. The taps add up to 8, so a flat
      // area of 100 gives 800 >> 3 = 100. Sharp edges can leave the byte range, hence the clamp.
      const int16_t sum = int16_t(2 * (b[x] + d[x] + 3 * c[x]) - (a[x] + e[x]));
      to[x] = uint8_t(std::clamp<int16_t>(int16_t(sum >> 3), 0, 255));
    }
  });
}

void filterRow(const uint8_t* row, int32_t width, uint8_t* out) {
  if (width < tapCount) {
    std::copy_n(row, width, out);
    return;
  }
  // Each result belongs to its middle tap, so the width - 4 results start at out[2].
  filter({row, row + 1, row + 2, row + 3, row + 4}, width - 4, out + 2);
  out[0] = out[1] = out[2];
  out[width - 1] = out[width - 2] = out[width - 3];
}

// Filters down the columns in place, from copies of the five rows under the taps. They fit on the
// stack because a strip is at most stripWidth pixels wide.
void filterStrip(uint8_t* pixels, int32_t width, int32_t height, int32_t stride) {
  uint8_t copies[tapCount][stripWidth];
  const auto copy = [&](int32_t y) { return copies[y % tapCount]; };
  const auto row = [=](int32_t y) { return pixels + int64_t(y) * stride; };
  for (int32_t y = 0; y < height; ++y) {
    std::copy_n(row(y), width, copy(y));
    if (y < tapCount - 1) continue;
    // Row y completes the taps around row y - 2. That row was copied two steps ago, so it can be
    // overwritten.
    filter({copy(y - 4), copy(y - 3), copy(y - 2), copy(y - 1), copy(y)}, width, row(y - 2));
  }
  // Only after the loop do rows 2 and height - 3 hold their final values.
  for (const int32_t y : {0, 1}) {
    std::copy_n(row(2), width, row(y));
    std::copy_n(row(height - 3), width, row(height - 1 - y));
  }
}

}  // namespace

void qbf_preFilter(const uint8_t* source, int32_t width, int32_t height, int32_t stride,
                   uint8_t* destination) {
  for (int64_t y = 0; y < height; ++y)
    filterRow(source + y * stride, width, destination + y * stride);
  // The rows are already filtered and copied; only the column pass is left out.
  if (height < tapCount) return;
  for (int64_t x = 0; x < width; x += stripWidth)
    filterStrip(destination + x, std::min(width - int32_t(x), stripWidth), height, stride);
}
