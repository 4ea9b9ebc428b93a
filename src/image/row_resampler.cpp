// a + (b - a) * fraction / 65536, rounded down, is exact in 16-bit lanes, since grey levels in
// 64ths need only 14 bits.
#include "image/row_resampler.h"

#include <algorithm>
#include <span>

#include "image/row_resampler_lanes.h"

namespace {

using Block = kim_RowResampler::Block;
constexpr int32_t blockSize = 16;

// A fraction of one half or more is negative as an int16, so the product is off by -difference. The
// last term corrects that.
template <class Shorts>
KRT_INLINE Shorts interpolate(Shorts from, Shorts to, Shorts fraction) {
  const Shorts difference = to - from;
  Shorts product;
  kim_multiplyHigh(difference, fraction, product);
  // With a difference of 64 and a fraction of 32768, which reads as -32768, the product is -32.
  // The shift turns the sign into all ones, so 64 is added back and the result is from + 32.
  return from + product + (difference & (fraction >> 15));
}

template <class Shorts>
KRT_INLINE Shorts leftOf(Shorts pairs) {
  // The low byte of a lane is the left pixel. In 64ths it is at most 255 * 64 = 16320, which
  // leaves the sign bit clear.
  return (pairs & 0xff) << 6;
}
template <class Shorts>
KRT_INLINE Shorts rightOf(Shorts pairs) {
  // The right pixel moves from bits 8 to 15 down to bits 6 to 13. The mask removes what is left of
  // the other pixel and the sign copies that the shift brings in for levels from 128 on.
  return (pairs >> 2) & 0x3fc0;
}

template <class L>
KRT_INLINE void resampleBlocks(std::span<const Block> blocks, const uint8_t* upper,
                               const uint8_t* lower, uint16_t fraction, uint8_t* out) {
  constexpr int32_t lanes = 2 * L::count;
  using Shorts = krt_Vector<int16_t, lanes>;
  const Shorts down = Shorts{} + int16_t(fraction);
  for (const Block& block : blocks) {
    for (int32_t at = 0; at < blockSize; at += lanes) {
      Shorts above, below;
      // With 8 lanes the two passes use sources[0] and then sources[1]; with 16 lanes a single
      // pass uses both.
      kim_pickPairs(L(), upper, block.sources + at / 8, block.pairs + 2 * at, above);
      kim_pickPairs(L(), lower, block.sources + at / 8, block.pairs + 2 * at, below);
      const Shorts left = interpolate(leftOf(above), leftOf(below), down);
      const Shorts right = interpolate(rightOf(above), rightOf(below), down);
      const Shorts samples = interpolate(left, right, krt_load<Shorts>(block.fractions + at)) >> 6;
      krt_store(out + block.firstSample + at,
                __builtin_convertvector(samples, krt_Vector<uint8_t, lanes>));
    }
  }
}

}  // namespace

Block kim_RowResampler::blockAt(int32_t firstSample) const {
  Block block;
  block.firstSample = firstSample;
  for (int32_t i = 0; i < blockSize; ++i) {
    const int64_t position = int64_t(firstSample + i) * step_;
    const int32_t column = int32_t(position >> 16);
    // The limit keeps a load of 16 bytes inside the row. In a row of 100 pixels, column 90 gets
    // source 84 and offset 6.
    if (i % 8 == 0) block.sources[i / 8] = std::min(column, sourceWidth_ - 16);
    // At a step of at most 2 pixels the eighth sample is at most 14 columns further on, so its
    // right neighbour is at worst byte 15, the last one loaded.
    block.pairs[2 * i] = uint8_t(column - block.sources[i / 8]);
    block.pairs[2 * i + 1] = uint8_t(block.pairs[2 * i] + 1);
    block.fractions[i] = uint16_t(position);
  }
  return block;
}

void kim_RowResampler::prepare(int32_t sourceWidth, uint32_t step, int32_t width) {
  sourceWidth_ = sourceWidth;
  step_ = step;
  width_ = width;
  blocks_.clear();
  // The number of samples left of the last column, rounded up; these have a right neighbour of
  // their own. A source width of 17 and a step of 65536 give 16.
  const int64_t beforeLastColumn = (int64_t(sourceWidth - 1) * 65536 + step - 1) / step;
  samplesInBlocks_ = int32_t(std::min<int64_t>(width, beforeLastColumn));
  // A narrower row cannot fill a 16-byte load, and fewer samples cannot fill a block, so the
  // scalar loop in resample then does everything.
  if (sourceWidth < 16 || samplesInBlocks_ < blockSize) samplesInBlocks_ = 0;
  // The last block overlaps the one before it.
  for (int64_t x = 0; x < samplesInBlocks_; x += blockSize)
    blocks_.push_back(blockAt(std::min(int32_t(x), samplesInBlocks_ - blockSize)));
}

void kim_RowResampler::resample(const uint8_t* upper, const uint8_t* lower, uint16_t fraction,
                                uint8_t* out) const {
  const std::span<const Block> blocks = blocks_;
  krt_wide<krt_SSSE3, krt_AVX2>(
      [=]<class L>(L) { resampleBlocks<L>(blocks, upper, lower, fraction, out); });

  const auto between = [=](int32_t x) {
    // The result is in 64ths, rounded down as in the vector code, so both paths give the same
    // levels. The second step multiplies at most 16320 by 65536, which fits 32 bits.
    return (upper[x] * (65536u - fraction) + lower[x] * uint32_t(fraction)) >> 10;
  };
  for (int32_t x = samplesInBlocks_; x < width_; ++x) {
    const int64_t position = int64_t(x) * step_;
    const int32_t left = int32_t(position >> 16), right = std::min(left + 1, sourceWidth_ - 1);
    const uint32_t weight = uint16_t(position);
    out[x] = uint8_t((between(left) * (65536 - weight) + between(right) * weight) >> 22);
  }
}
