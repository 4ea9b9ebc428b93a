/*
 * Builds integral images row by row: each row is the running sum of its pixels added to the
 * finished row above. Eight pixels are handled at a time in vectors, and a scalar loop does the
 * rest. The whole-image functions first size the result with a zero border and spare zeros behind
 * it, then run the row function from top to bottom, once for the sums and once for the squares.
 */
#include "image/integral.h"

#include <algorithm>

#include "kernel/runtime/wide.h"

namespace {

using Bytes = krt_Vector<uint8_t, 16>;
using Shorts = krt_Vector<uint16_t, 8>;
using Sums = krt_Vector<uint32_t, 4>;

KRT_INLINE Shorts loadEightPixels(const uint8_t* pixels) {
  // Reads exactly eight bytes, so the load never passes the end of the pixels that addRow has
  // left.
  const Bytes bytes = Bytes(krt_Vector<uint64_t, 2>{krt_load<uint64_t>(pixels), 0});
  // Indices from 16 pick zeros, so each pixel is followed by a zero byte and becomes a
  // little-endian 16-bit number.
  return Shorts(__builtin_shufflevector(bytes, Bytes{}, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6,
                                        22, 7, 23));
}
KRT_INLINE Sums lowerHalf(Shorts values) {
  return Sums(__builtin_shufflevector(values, Shorts{}, 0, 8, 1, 9, 2, 10, 3, 11));
}
KRT_INLINE Sums upperHalf(Shorts values) {
  return Sums(__builtin_shufflevector(values, Shorts{}, 4, 12, 5, 13, 6, 14, 7, 15));
}
KRT_INLINE Sums lastInAllLanes(Sums sums) {
  return __builtin_shufflevector(sums, sums, 3, 3, 3, 3);
}

// Each lane becomes the sum of itself and the lanes before it.
KRT_INLINE Shorts runningSums(Shorts values) {
  // Shifts by one, two and four lanes, filling with zeros. Eight ones become 1 2 2 2 2 2 2 2, then
  // 1 2 3 4 4 4 4 4, then 1 to 8.
  values += __builtin_shufflevector(Shorts{}, values, 7, 8, 9, 10, 11, 12, 13, 14);
  values += __builtin_shufflevector(Shorts{}, values, 6, 7, 8, 9, 10, 11, 12, 13);
  return values + __builtin_shufflevector(Shorts{}, values, 4, 5, 6, 7, 8, 9, 10, 11);
}
KRT_INLINE Sums runningSums(Sums values) {
  values += __builtin_shufflevector(Sums{}, values, 3, 4, 5, 6);
  return values + __builtin_shufflevector(Sums{}, values, 2, 3, 4, 5);
}

template <bool squared>
KRT_INLINE void addRow(const uint8_t* pixels, int32_t count, const uint32_t* above, uint32_t* out) {
  Sums before = {};
  int32_t x = 0;
  for (; x <= count - 8; x += 8) {
    const Shorts values = loadEightPixels(pixels + x);
    Sums lower, upper;
    // A square is at most 65025 and fits 16 bits, but two of them may not, so squares are widened
    // before they are summed. Eight plain pixels sum to at most 2040 and can be summed first, with
    // half as many vectors.
    if constexpr (squared) {
      lower = runningSums(lowerHalf(values * values));
      upper = runningSums(upperHalf(values * values)) + lastInAllLanes(lower);
    } else {
      lower = lowerHalf(runningSums(values));
      upper = upperHalf(runningSums(values));
    }
    // Each group of four is loaded from above before the same four entries are stored, which is
    // what lets out be above itself.
    krt_store(out + x, krt_load<Sums>(above + x) + before + lower);
    krt_store(out + x + 4, krt_load<Sums>(above + x + 4) + before + upper);
    // The last lane of upper is the sum of all eight pixels; every lane of before then holds the
    // row's sum so far.
    before += lastInAllLanes(upper);
  }
  for (uint32_t sum = before[0]; x < count; ++x) {
    sum += squared ? pixels[x] * pixels[x] : pixels[x];
    out[x] = above[x] + sum;
  }
}

// The image is first made too high and then shrunk. It keeps its memory, so the spare zeros stay
// after its last row.
void setSizeWithSpare(kim_IntImage& image, int32_t width, int32_t height) {
  image.setExactSize(false);
  // Enough whole rows for 16 spare entries, rounded up: a width of 5 adds 4 rows, a width of 641
  // adds 1. The width must not be zero; integrate passes at least 1.
  image.setSize(width, height + (kim_INTEGRAL_SPARE + width - 1) / width);
  // Done while the image still has its extra rows, since row(height) lies outside it afterwards.
  std::fill_n(image.row(height), kim_INTEGRAL_SPARE, 0);
  image.setSize(width, height);
}

template <auto integrateRow>
void integrate(const uint8_t* pixels, int32_t width, int32_t height, int32_t stride,
               kim_IntImage& sums) {
  // The limit leaves room for the added column and row and for the rounding in setSizeWithSpare
  // without overflow.
  krt_require(width >= 0 && height >= 0 && std::max(width, height) < INT32_MAX / 2);
  setSizeWithSpare(sums, width + 1, height + 1);
  std::fill_n(sums.data(), width + 1, 0);
  for (int32_t y = 0; y < height; ++y) {
    uint32_t* row = kim_words(sums, y + 1);
    row[0] = 0;
    // Both pointers skip the zero column. Pixels 1 2 over 3 4 give the rows 0 0 0, 0 1 3 and 0 4
    // 10; the last pixel is again 10 - 3 - 4 + 1 = 4. The offset is computed in 64 bits because y
    // * stride may exceed 32.
    integrateRow(pixels + int64_t(y) * stride, width, kim_words(sums, y) + 1, row + 1);
  }
}

}  // namespace

void kim_integralRow(const uint8_t* pixels, int32_t count, const uint32_t* above, uint32_t* out) {
  krt_wide([=] { addRow<false>(pixels, count, above, out); });
}

void kim_squaredIntegralRow(const uint8_t* pixels, int32_t count, const uint32_t* above,
                            uint32_t* out) {
  krt_wide([=] { addRow<true>(pixels, count, above, out); });
}

void kim_integralImages(const uint8_t* pixels, int32_t width, int32_t height, int32_t stride,
                        kim_IntImage& sums, kim_IntImage& squares) {
  integrate<kim_integralRow>(pixels, width, height, stride, sums);
  // With 65025 for a white pixel, the squares of a white box fit 32 bits up to 66051 pixels, so
  // 257 x 257 still works and 258 x 258 does not.
  integrate<kim_squaredIntegralRow>(pixels, width, height, stride, squares);
}
