// For each x the search cuts a strip out of the image, as wide as the block. The candidates for all
// y are then runs of words in that one strip, so a vector compares several of them side by side.
//
// Few processors count the bits of vector lanes. So the words of differences are first added up bit
// by bit with carry-save adders, into one word for each binary digit of the sums: 32 words leave
// only 6 whose bits have to be counted.
#include "cue/bits/block_search.h"

#include <algorithm>
#include <bit>
#include <tuple>

#include "cue/bits/bit_distance.h"

namespace {

constexpr int32_t stripPlaces = 128;  // higher windows are searched in bands
constexpr int32_t stripWords = stripPlaces + 32;

template <int32_t side>
constexpr int32_t rowsPerWord = 32 / side;

// The 32 pixels from bit `shift` of the left word on. Two shifts avoid an undefined shift by 32.
KRT_INLINE uint32_t pixelsFrom(uint32_t left, uint32_t right, int32_t shift) {
  return left >> shift | right << 1 << (31 - shift);
}

// The word of a block that begins in row y; `pixels` gives the 32 pixels of a row.
template <int32_t side, class Pixels>
KRT_INLINE uint32_t blockWord(const Pixels& pixels, int32_t y) {
  if constexpr (side == 32)
    return pixels(y);
  else
    return (pixels(y) & 0xFFFF) | pixels(y + 1) << 16;
}

// The distances of a block to the candidates that begin at strip[0], strip[1] and so on.
template <class L, int32_t side>
class Distances {
 public:
  using Bits = typename L::Bits;

  KRT_INLINE static Bits of(const uint32_t* block, const uint32_t* strip) {
    Bits digits[digitCount] = {};
    const Bits top = add<digitCount>(block, strip, digits);
    // With the top digit the count in a byte could reach 8 * 32 and overflow, so that digit is
    // added only after the counts have been widened to 16 bits.
    Bits bytes = {};
    for (int32_t i = digitCount - 1; i >= 0; --i) bytes += bytes + qfh_countInBytes(digits[i]);
    const Bits halves = sumsOfHalves(bytes) + (sumsOfHalves(qfh_countInBytes(top)) << digitCount);
    return (halves & 0xFFFF) + (halves >> 16);
  }

 private:
  static constexpr int32_t digitCount = std::countr_zero(uint32_t(qfh_blockWords<side>));

  KRT_INLINE static Bits sumsOfHalves(const Bits& bytes) {
    return (bytes & 0x00FF00FF) + (bytes >> 8 & 0x00FF00FF);
  }

  // Adds the differences of 2^depth words to the digits below `depth` and returns the carry.
  template <int32_t depth>
  KRT_INLINE static Bits add(const uint32_t* block, const uint32_t* strip, Bits* digits) {
    if constexpr (depth == 0) {
      return krt_load<Bits>(strip) ^ *block;
    } else {
      constexpr int32_t half = 1 << (depth - 1);
      const Bits first = add<depth - 1>(block, strip, digits);
      const Bits second = add<depth - 1>(block + half, strip + half * rowsPerWord<side>, digits);
      const Bits odd = first ^ second;
      const Bits carry = (first & second) | (odd & digits[depth - 1]);
      digits[depth - 1] ^= odd;
      return carry;
    }
  }
};

struct StripMatch {
  uint32_t distance;
  int32_t offset;
};

// The best of the first `places` candidates of a strip; on a tie, the topmost.
template <class L, int32_t side>
KRT_INLINE StripMatch bestInStrip(const uint32_t* block, const uint32_t* strip, int32_t places) {
  using Ints = typename L::Ints;
  Ints offsets = {};
  for (int32_t lane = 0; lane < L::count; ++lane) offsets[lane] = lane;
  // A key has the distance in its high half and the offset in its low half, which breaks ties.
  Ints best = Ints{} + INT32_MAX;
  for (int32_t at = 0; at < places; at += L::count, offsets += L::count) {
    const Ints keys = Ints(Distances<L, side>::of(block, strip + at)) << 16 | offsets;
    const Ints better = (offsets < places) & (keys < best);
    best = better ? keys : best;
  }
  int32_t key = INT32_MAX;
  for (int32_t lane = 0; lane < L::count; ++lane) key = std::min(key, int32_t(best[lane]));
  return {uint32_t(key >> 16), key & 0xFFFF};
}

bool isBetter(const qfh_BlockMatch& a, const qfh_BlockMatch& b, qfh_TieRule ties) {
  if (a.distance != b.distance) return a.distance < b.distance;
  if (ties == qfh_TOPMOST_WINS)
    return std::tie(a.place.y, a.place.x) < std::tie(b.place.y, b.place.x);
  return std::tie(a.place.x, a.place.y) < std::tie(b.place.x, b.place.y);
}

// Improves `best` by a window of at most stripPlaces rows.
template <class L, int32_t side>
KRT_INLINE void searchBand(const qfh_BitRows& rows, const qfh_SearchWindow& band,
                           const uint32_t* block, qfh_TieRule ties, qfh_BlockMatch& best) {
  uint32_t left[stripWords + 1] = {}, right[stripWords + 1] = {}, strip[stripWords];
  for (int32_t x = band.x; x < band.x + band.width; ++x) {
    const int32_t shift = x & 31;
    if (shift == 0 || x == band.x) {
      for (int32_t y = 0; y < band.height + side - 1; ++y) {
        left[y] = rows.word(x >> 5, band.y + y);
        right[y] = rows.word((x >> 5) + 1, band.y + y);
      }
    }
    const auto pixels = [&](int32_t y)
                            KRT_INLINE_LAMBDA { return pixelsFrom(left[y], right[y], shift); };
    for (int32_t y = 0; y < stripWords; ++y) strip[y] = blockWord<side>(pixels, y);

    const StripMatch found = bestInStrip<L, side>(block, strip, band.height);
    const qfh_BlockMatch match = {found.distance, {x, band.y + found.offset}};
    if (isBetter(match, best, ties)) best = match;
  }
}

}  // namespace

template <int32_t side>
void qfh_extractBlock(const qfh_BitRows& rows, int32_t x, int32_t y, uint32_t* block) {
  krt_require(x >= 0 && x <= rows.paddedWidth() - side && y >= 0 && y <= rows.height - side);
  const auto pixels = [&](int32_t row) {
    return pixelsFrom(rows.word(x >> 5, row), rows.word((x >> 5) + 1, row), x & 31);
  };
  for (int32_t i = 0; i < qfh_blockWords<side>; ++i)
    block[i] = blockWord<side>(pixels, y + i * rowsPerWord<side>);
}

template <int32_t side>
qfh_BlockMatch qfh_searchBlock(const qfh_BitRows& rows, const qfh_SearchWindow& window,
                               const uint32_t* block, qfh_TieRule ties) {
  return krt_wide<krt_AVX2, krt_AVX512>([=]<class L>(L) {
    qfh_BlockMatch best;
    for (int32_t done = 0; done < window.height; done += stripPlaces) {
      const qfh_SearchWindow band = {window.x, window.y + done, window.width,
                                     std::min(window.height - done, stripPlaces)};
      searchBand<L, side>(rows, band, block, ties, best);
    }
    return best;
  });
}

template void qfh_extractBlock<16>(const qfh_BitRows&, int32_t, int32_t, uint32_t*);
template void qfh_extractBlock<32>(const qfh_BitRows&, int32_t, int32_t, uint32_t*);
template qfh_BlockMatch qfh_searchBlock<16>(const qfh_BitRows&, const qfh_SearchWindow&,
                                            const uint32_t*, qfh_TieRule);
template qfh_BlockMatch qfh_searchBlock<32>(const qfh_BitRows&, const qfh_SearchWindow&,
                                            const uint32_t*, qfh_TieRule);
