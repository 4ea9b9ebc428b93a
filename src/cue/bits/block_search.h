// Finds a square block of bits in an image of bits, by the least number of bits that differ.
#pragma once

#include <cstdint>

#include "tensor/int_points.h"

// A view of packed rows; the lowest bit of a word is its leftmost pixel.
struct qfh_BitRows {
  const uint32_t* words;
  int32_t wordsPerRow;
  int32_t height;

  int64_t paddedWidth() const { return int64_t(wordsPerRow) * 32; }
  // Columns to the right of the last one read as 0.
  uint32_t word(int64_t column, int32_t y) const {
    return column < wordsPerRow ? words[int64_t(y) * wordsPerRow + column] : 0;
  }
};

// The places of a block's upper left corner that are tried. All these blocks lie inside the rows.
struct qfh_SearchWindow {
  int32_t x, y;
  int32_t width, height;
};

// Which of two equally good places wins.
enum qfh_TieRule { qfh_TOPMOST_WINS, qfh_LEFTMOST_WINS };

struct qfh_BlockMatch {
  static constexpr uint32_t none = 0xFFFFFFFF;  // the distance when no place was tried

  uint32_t distance = none;
  kts_Int2DVec place;
};

// The side is 32 or 16. A block of 32 has one word for each row. One of 16 has two rows in each of
// its 8 words, the upper row in the low half.
template <int32_t side>
inline constexpr int32_t qfh_blockWords = (side * side) / 32;

// Fatal unless the block lies inside the rows.
template <int32_t side>
void qfh_extractBlock(const qfh_BitRows& rows, int32_t x, int32_t y, uint32_t* block);

template <int32_t side>
qfh_BlockMatch qfh_searchBlock(const qfh_BitRows& rows, const qfh_SearchWindow& window,
                               const uint32_t* block, qfh_TieRule ties);
