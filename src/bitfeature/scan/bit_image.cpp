// The box sums come from an integral image of which only the rows that the outer box spans are
// kept, in a ring. Its rows are wider than the image by the box, so the edges need no tests.
#include "bitfeature/scan/bit_image.h"

#include <algorithm>

#include "image/integral.h"
#include "kernel/runtime/wide.h"

namespace {

// The squares of one radius around the samples of one row.
struct Boxes {
  const uint32_t* top;
  const uint32_t* bottom;
  int32_t side;

  KRT_INLINE uint32_t sum(int32_t x) const {
    return top[x] - top[x + side] - bottom[x] + bottom[x + side];
  }
};

class IntegralRing {
 public:
  IntegralRing(kim_IntImage& rows, int32_t width, int32_t radius)
      : rows_(rows), width_(width), radius_(radius) {
    rows_.setSize(width + 2 * radius + 1, 2 * radius + 2);
    rows_.fill(0);
  }

  void add(int32_t y, const uint8_t* samples) {
    uint32_t* sums = row(y);
    kim_integralRow(samples, width_, row(y - 1), sums);
    std::fill_n(sums + width_, radius_, sums[width_ - 1]);
  }
  void addZeros(int32_t y) { std::copy_n(row(y - 1), width_ + radius_, row(y)); }

  Boxes boxesAround(int32_t y, int32_t radius) {
    return {row(y - radius - 1) - radius - 1, row(y + radius) - radius - 1, 2 * radius + 1};
  }

 private:
  // Entry x sums up the samples as far as column x and row y. Both may be as low as -radius - 1.
  uint32_t* row(int32_t y) {
    return kim_words(rows_, (y + radius_ + 1) % rows_.height()) + radius_ + 1;
  }

  kim_IntImage& rows_;
  int32_t width_;
  int32_t radius_;
};

// Each sum is multiplied by the other box's area, which compares the means without dividing.
template <class Product>
void setBits(Boxes outer, Boxes inner, int32_t count, uint32_t bit, uint32_t* words) {
  krt_wide<krt_SSE42, krt_AVX2>([=] {
    const Product outerArea = Product(outer.side) * Product(outer.side);
    const Product innerArea = Product(inner.side) * Product(inner.side);
    uint32_t* __restrict to = words;
    for (int32_t x = 0, end = count; x < end; ++x)
      to[x] |= outer.sum(x) * innerArea < inner.sum(x) * outerArea ? bit : 0;
  });
}

void setBits(Boxes outer, Boxes inner, int32_t count, uint32_t bit, uint32_t* words) {
  constexpr int64_t largestFor32Bits = 4104;  // 255 * 4104^2 < 2^32
  if (int64_t(outer.side) * inner.side <= largestFor32Bits)
    setBits<uint32_t>(outer, inner, count, bit, words);
  else
    setBits<uint64_t>(outer, inner, count, bit, words);
}

}  // namespace

void qbf_BitImage::setSize(const kts_Int2DVec& size, const kts_Int2DVec& border) {
  krt_require(border.x >= 0 && border.y >= 0 && border.y <= 31);
  const int64_t width = size.x + int64_t(2) * border.x, height = size.y + int64_t(2) * border.y;
  krt_require(width <= INT32_MAX / height);  // every window needs an index
  words_.setSize(int32_t(width), int32_t((height + 31) / 32));
  words_.fill(0);
  height_ = int32_t(height);
}

void qbf_BitImage::build(const kts_Int2DVec& size, const RowSource& rows, const qbf_BitParam& param,
                         const kts_Int2DVec& border) {
  setSize(size, border);
  const int32_t radius = param.outerRadius;
  IntegralRing ring(ring_, size.x, radius);
  for (int32_t y = -radius; y < size.y; ++y) {
    const int32_t lowest = y + radius;
    if (lowest < size.y)
      ring.add(lowest, rows(lowest));
    else
      ring.addZeros(lowest);
    if (y < 0) continue;
    const int32_t bitRow = y + border.y;
    setBits(ring.boxesAround(y, radius), ring.boxesAround(y, param.innerRadius), size.x,
            1u << (bitRow % 32), kim_words(words_, bitRow / 32) + border.x);
  }
}

void qbf_BitImage::loadColumnWords(int32_t y, int32_t begin, int32_t end, uint32_t* words) const {
  if (y >= height_) {
    std::fill(words + begin, words + end, 0);
    return;
  }
  const int32_t wordRow = y / 32, shift = y % 32;
  const uint32_t* upper = kim_words(words_, wordRow);
  if (shift == 0 || wordRow + 1 == words_.height()) {
    for (int32_t x = begin; x < end; ++x) words[x] = upper[x] >> shift;
    return;
  }
  const uint32_t* lower = kim_words(words_, wordRow + 1);
  for (int32_t x = begin; x < end; ++x) words[x] = upper[x] >> shift | lower[x] << (32 - shift);
}
