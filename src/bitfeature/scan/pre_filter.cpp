#include "bitfeature/scan/pre_filter.h"

#include <algorithm>
#include <vector>

#include "kernel/runtime/wide.h"

namespace {

constexpr int32_t tapCount = 5;

struct Taps {
  const uint8_t* at[tapCount];
};

void filter(Taps taps, int32_t count, uint8_t* out) {
  krt_wide([=] {
    uint8_t* __restrict to = out;
    const auto [a, b, c, d, e] = taps.at;
    for (int32_t x = 0, end = count; x < end; ++x) {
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
  filter({row, row + 1, row + 2, row + 3, row + 4}, width - 4, out + 2);
  out[0] = out[1] = out[2];
  out[width - 1] = out[width - 2] = out[width - 3];
}

}  // namespace

void qbf_preFilter(const uint8_t* source, int32_t width, int32_t height, int32_t stride,
                   uint8_t* destination) {
  const auto in = [=](int32_t y) { return source + int64_t(y) * stride; };
  const auto out = [=](int32_t y) { return destination + int64_t(y) * stride; };
  if (height < tapCount) {
    for (int32_t y = 0; y < height; ++y) filterRow(in(y), width, out(y));
    return;
  }

  std::vector<uint8_t> lastRows(size_t(width) * tapCount);
  const auto across = [&](int32_t y) { return lastRows.data() + int64_t(y % tapCount) * width; };
  for (int32_t y = 0; y < height; ++y) {
    filterRow(in(y), width, across(y));
    if (y < tapCount - 1) continue;
    filter({across(y - 4), across(y - 3), across(y - 2), across(y - 1), across(y)}, width,
           out(y - 2));
  }
  for (const int32_t y : {0, 1}) {
    std::copy_n(out(2), width, out(y));
    std::copy_n(out(height - 3), width, out(height - 1 - y));
  }
}
