#include "image/resample.h"

kts_Int2DVec kim_sectionSize(const kts_IntRect& section) {
  const int64_t width = std::max<int64_t>(int64_t(section.vecMax.x) - section.vecMin.x, 0);
  const int64_t height = std::max<int64_t>(int64_t(section.vecMax.y) - section.vecMin.y, 0);
  krt_require(width <= INT32_MAX && height <= INT32_MAX);
  return {int32_t(width), int32_t(height)};
}

// Shrinking starts on the first column and steps by the ratio of the sizes; enlarging puts the
// first and the last new column on the first and the last old one. The positions are accumulated in
// float, step by step.
kim_AxisTable::kim_AxisTable(int32_t from, int32_t to, int32_t channels)
    : size(channels * to),
      next(from > 1 ? channels : 0),
      first(size),
      weight(size),
      start(int32_t((int64_t(size) + groupSize(channels) - 1) / groupSize(channels))),
      shuffle(size) {
  const float ratio = float(to) / float(from);
  const float step = ratio < 1 ? 1 / ratio : ratio > 1 ? float(from - 1) / float(to - 1) : 1;
  const int32_t group = groupSize(channels);
  const int32_t lastStart = channels * from - 16;
  float position = 0;
  for (int32_t i = 0; i < to; ++i, position += step) {
    int32_t pixel = int32_t(position);
    const float nextPosition = position + 1;
    const int32_t nextPixel = int32_t(nextPosition);
    float nextWeight = nextPixel == pixel ? 0 : nextPosition - float(nextPixel);
    if (pixel >= from - 1) {  // on the last pixel, or past it by accumulated rounding errors
      pixel = std::max(from - 2, 0);
      nextWeight = 1;
    } else if (nextPixel > pixel + 1) {  // position + 1 was rounded up to an integer
      nextWeight = 1;
    }
    for (int32_t k = channels * i; k < channels * (i + 1); ++k) {
      first[k] = channels * pixel + k - channels * i;
      weight[k] = nextWeight;
      int32_t& groupStart = start[k / group];
      if (k % group == 0) groupStart = std::clamp(channels * pixel, 0, std::max(lastStart, 0));
      const uint32_t place = uint32_t(first[k] - groupStart);
      shuffle[k] = 0x80008000 | (place + uint32_t(next)) << 16 | place;  // 0x80 gives a zero
    }
  }
}
