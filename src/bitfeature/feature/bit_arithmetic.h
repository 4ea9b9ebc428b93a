// Counting with column words. A `Word` is a uint32_t, for one window, or a vector of them with one
// window in each lane; either way one operation serves the 32 rows of a column.
#pragma once

#include <bit>

#include "kernel/runtime/wide.h"

template <class Word>
inline constexpr int32_t qbf_laneCount = sizeof(Word) / sizeof(uint32_t);

template <class Word, class T>
using qbf_LanesOf =
    std::conditional_t<qbf_laneCount<Word> == 1, T, krt_Vector<T, qbf_laneCount<Word>>>;

template <class Word>
KRT_INLINE auto qbf_toFloat(Word total) {
  if constexpr (qbf_laneCount<Word> == 1)
    return float(total);
  else
    return __builtin_convertvector(total, qbf_LanesOf<Word, float>);
}

// For totals with negative terms, which have wrapped around.
template <class Word>
KRT_INLINE auto qbf_signedToFloat(Word total) {
  return qbf_toFloat(qbf_LanesOf<Word, int32_t>(total));
}

// The number of set bits in each group of two, and of four.
template <class Word>
KRT_INLINE Word qbf_pairCounts(Word word) {
  return word - ((word >> 1) & 0x55555555u);
}
template <class Word>
KRT_INLINE Word qbf_nibbleCounts(Word word) {
  const Word pairs = qbf_pairCounts(word);
  return (pairs & 0x33333333u) + ((pairs >> 2) & 0x33333333u);
}

template <class Word>
KRT_INLINE Word qbf_countBits(Word word) {
  if constexpr (qbf_laneCount<Word> == 1) {
    return Word(std::popcount(word));
  } else {
    Word count = qbf_nibbleCounts(word);
    count = (count + (count >> 4)) & 0x0f0f0f0fu;
    count += count >> 8;
    return (count + (count >> 16)) & 0x3fu;
  }
}

// 32 full adders side by side: `sum` takes the low bits of sum + a + b, the result the carries.
template <class Word>
KRT_INLINE Word qbf_addBits(Word& sum, Word a, Word b) {
  const Word either = a ^ b;
  const Word carry = (a & b) | (either & sum);
  sum ^= either;
  return carry;
}

// Counts for each bit position how many of the words have it set. The counts come bit-sliced:
// digits[d] holds their binary digit d, for bit_width(n) digits.
template <class Word, int32_t n>
KRT_INLINE void qbf_countPerPosition(const Word (&words)[n], Word* digits) {
  Word sum = words[0];
  if constexpr (n > 1) {
    Word carries[n / 2];
#pragma GCC unroll 8
    for (int32_t i = 1; i < n; i += 2)
      carries[i / 2] = qbf_addBits(sum, words[i], i + 1 < n ? words[i + 1] : Word{});
    qbf_countPerPosition(carries, digits + 1);
  }
  digits[0] = sum;
}

// Adds up the weights of set positions. Weights come as bit planes, the most significant first.
// Each position keeps the low digits of its own sum, so only what overflows them is counted at
// once.
template <class Word, int32_t planeCount>
class qbf_PlaneSum {
 public:
  KRT_INLINE void add(Word positions, const uint32_t* planes) {
    Word carry = {};
#pragma GCC unroll 6
    for (int32_t d = 0; d < planeCount; ++d)
      carry = qbf_addBits(digits_[d], positions & planes[planeCount - 1 - d], carry);
    overflows_ += qbf_countBits(carry);
  }

  KRT_INLINE Word total() const {
    Word sum = overflows_;
#pragma GCC unroll 6
    for (int32_t d = planeCount - 1; d >= 0; --d) sum = sum + sum + qbf_countBits(digits_[d]);
    return sum;
  }

 private:
  Word digits_[planeCount] = {};
  Word overflows_ = {};
};

// The sum of the scores of the lowest nibbles. Each nibble has a table of 16 entries.
template <class Word>
KRT_INLINE Word qbf_nibbleScores(Word positions, int32_t nibbles, const int16_t* tables) {
  if constexpr (qbf_laneCount<Word> == 1) {
    uint32_t sum = 0;
    for (int32_t k = 0; k < nibbles; ++k, positions >>= 4)
      sum += uint32_t(tables[16 * k + (positions & 15)]);
    return sum;
  } else {
    uint32_t sums[qbf_laneCount<Word>];
    for (int32_t lane = 0; lane < qbf_laneCount<Word>; ++lane)
      sums[lane] = qbf_nibbleScores(uint32_t(positions[lane]), nibbles, tables);
    return krt_load<Word>(sums);
  }
}
