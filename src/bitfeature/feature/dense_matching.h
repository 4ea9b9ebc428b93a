// One step of the dense block features (dense_blocks.h), for all its rows at once. The mismatches
// of the cells are added bit-sliced, and so is the offset, of whose sum only the carry matters.
#pragma once

#include "bitfeature/feature/dense_blocks.h"
#include "bitfeature/feature/lane_feature_class.h"

// The rows at which all four cells of a 2 x 2 block differ from their patterns.
template <class Word>
KRT_INLINE Word qbf_oppositeBlocks(qbf_Columns<Word> block, const uint32_t* patterns,
                                   uint32_t validRows) {
  const Word left = block[0], right = block[1];
  return (left ^ patterns[0]) & ((left >> 1) ^ patterns[1]) & (right ^ patterns[2]) &
         ((right >> 1) ^ patterns[3]) & validRows;
}

// Blocks of 2 x 4 add count and offset in nibbles of one word, and their flag is bit 3. From an
// offset of 8 on, a sum may wrap around and carry into the block four rows below.
template <class Word>
KRT_INLINE Word qbf_flagsWithCarries(const Word* countDigits, const uint32_t* offsets,
                                     uint32_t validRows) {
  Word flags = {};
#pragma GCC unroll 4
  for (int32_t row = 0; row < 4; ++row) {
    Word counts = {};
#pragma GCC unroll 4
    for (int32_t d = 0; d < 4; ++d)
      counts |= (((countDigits[d] & validRows) >> row) & 0x11111111u) << d;
    flags |= ((counts + offsets[row]) & 0x88888888u) >> (3 - row);
  }
  return flags;
}

// The rows whose mismatches and offset reach 8, for a block of 2 x 4, or else 16.
template <int32_t width, int32_t height, class Word>
KRT_INLINE Word qbf_flaggedBlocks(qbf_Columns<Word> block, const uint32_t* patterns,
                                  const qbf_BlockOffsets::Step& offsets, uint32_t validRows) {
  constexpr int32_t cells = width * height;
  constexpr int32_t limitDigit = cells == 8 ? 3 : 4;
  Word mismatches[cells];
#pragma GCC unroll 16
  for (int32_t cell = 0; cell < cells; ++cell)
    mismatches[cell] = (block[cell / height] >> (cell % height)) ^ patterns[cell];
  Word count[5] = {};
  qbf_countPerPosition(mismatches, count);
  if (limitDigit == 3 && offsets.digits[3] != 0)
    return qbf_flagsWithCarries(count, offsets.nibbles, validRows);

  Word carry = {};
#pragma GCC unroll 4
  for (int32_t d = 0; d < limitDigit; ++d)
    carry = (count[d] & carry) | ((count[d] | carry) & offsets.digits[d]);
  return (count[limitDigit] | carry) & validRows;
}
