#include "stagedfeature/colour/channel_resampling.h"

#include <algorithm>
#include <array>

#include "image/segm_lc_byte_image.h"
#include "kernel/basic/int_arr.h"
#include "kernel/runtime/convert.h"
#include "tensor/rect.h"

namespace {

constexpr int32_t channels = 3;
constexpr int64_t onePixel = 1 << 16;

using Pixel = std::array<uint32_t, channels>;

struct SourceRow {
  const uint8_t* luminance;
  const kbs_UV* chrominance;

  Pixel operator[](int64_t x) const { return {luminance[x], chrominance[x].u, chrominance[x].v}; }
};

struct Clip {
  const kim_SegmLCByteImage& image;
  int32_t x, y, width, height;

  SourceRow row(int64_t index) const {
    return {image.y().row(y + int32_t(index)) + x, image.uv().row(y + int32_t(index)) + x};
  }
};

// The sums are unsigned, so they wrap around instead of overflowing when the factor is huge.
uint32_t* zeroedWork(kbs_IntArr& work, int64_t size) {
  krt_require(size <= INT32_MAX);
  work.setSize(int32_t(size));
  work.fill(0);
  return reinterpret_cast<uint32_t*>(work.data());
}

uint32_t fractionWeight(int64_t position) { return uint32_t(((position & 0xffff) + 128) >> 8); }

// Writes the blend of two rows, with its first and its last pixel repeated before and behind it.
void blendRows(const Clip& clip, int64_t position, uint32_t* padded) {
  const int64_t y = std::clamp<int64_t>(position >> 16, 0, clip.height - 1);
  const SourceRow upper = clip.row(y);
  const SourceRow lower = clip.row(std::min<int64_t>(y + 1, clip.height - 1));
  const uint32_t weight = fractionWeight(position);
  uint32_t* out = padded + channels;
  for (int32_t x = 0; x < clip.width; ++x, out += channels)
    for (size_t k = 0; k < channels; ++k)
      out[k] = upper[x][k] * (256 - weight) + lower[x][k] * weight;
  std::copy_n(padded + channels, channels, padded);
  std::copy_n(out - channels, channels, out);
}

void interpolate(const Clip& clip, int64_t step, const qcf_ChannelBlock& target, kbs_IntArr& work) {
  uint32_t* padded = zeroedWork(work, channels * (int64_t(clip.width) + 3));
  const int64_t start = (step - onePixel) >> 1;  // pixel centres fall on each other
  for (int32_t y = 0; y < target.height; ++y) {
    blendRows(clip, start + y * step, padded);
    uint8_t* out = target.pixels + y * target.rowBytes;
    for (int32_t x = 0; x < target.width; ++x, out += channels) {
      const int64_t position = start + onePixel + x * step;
      const uint32_t* left = padded + channels * std::min<int64_t>(position >> 16, clip.width);
      const uint32_t weight = fractionWeight(position);
      for (int32_t k = 0; k < channels; ++k)
        out[k] = uint8_t((left[k + channels] * weight + left[k] * (256 - weight) + 32768) >> 16);
    }
  }
}

// Where a new pixel ends: the index of that source pixel, and minus the part of it that is covered,
// in 256ths.
struct Cut {
  Cut(int64_t position, int32_t size)
      : index(std::min<int64_t>(size - 1, position >> 16)),
        weight((index * onePixel - position + 128) >> 8) {}

  int64_t index;
  int64_t weight;
};

// 256 times the sum of what each new pixel covers of a source row.
void sumRow(const SourceRow row, int32_t rowWidth, int64_t step, int32_t count, uint32_t* sums) {
  Pixel carry = {};
  int64_t x = 0;
  for (int32_t i = 0; i < count; ++i, sums += channels) {
    const Cut end((i + 1) * step, rowWidth);
    Pixel whole = {};
    for (; x < end.index; ++x)
      for (size_t k = 0; k < channels; ++k) whole[k] += row[x][k];
    for (size_t k = 0; k < channels; ++k) {
      const uint32_t part = row[end.index][k] * uint32_t(end.weight);
      sums[k] = 256 * whole[k] + carry[k] - part;
      carry[k] = part;
    }
  }
}

// A source row that two new rows share counts fully for the second one; the carry takes off what
// the first has used.
void average(const Clip& clip, int64_t step, int64_t norm, const qcf_ChannelBlock& target,
             kbs_IntArr& work) {
  const int32_t entries = channels * target.width;
  uint32_t* rowSums = zeroedWork(work, 3 * int64_t(entries));
  uint32_t* total = rowSums + entries;
  uint32_t* carry = total + entries;
  int64_t sourceY = 0;
  sumRow(clip.row(0), clip.width, step, target.width, rowSums);
  for (int32_t y = 0; y < target.height; ++y) {
    const Cut end((y + 1) * step, clip.height);
    std::copy_n(carry, entries, total);
    while (sourceY < end.index) {
      for (int32_t i = 0; i < entries; ++i) total[i] += rowSums[i];
      sumRow(clip.row(++sourceY), clip.width, step, target.width, rowSums);
    }
    uint8_t* out = target.pixels + y * target.rowBytes;
    for (int32_t i = 0; i < entries; ++i) {
      carry[i] = uint32_t((int32_t(rowSums[i]) * end.weight + 128) >> 8);
      const int64_t sum = int32_t(total[i] - carry[i]);
      out[i] = uint8_t(std::min<int64_t>((sum * norm + (1 << 23)) >> 24, 255));
    }
  }
}

}  // namespace

void qcf_resampleChannels(const kim_SegmLCByteImage& source, const kts_IntRect& rect, float factor,
                          const qcf_ChannelBlock& target, kbs_IntArr& work) {
  const Clip clip = {source, rect.vecMin.x, rect.vecMin.y, rect.width(), rect.height()};
  const int64_t step = krt_toInt64(std::nearbyint(factor * 65536));
  if (factor <= 1)
    interpolate(clip, step, target, work);
  else
    average(clip, step, krt_roundToInt32(65536.0 / (factor * factor)), target, work);
}
