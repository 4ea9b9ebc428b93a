// A small block at every position of a window. A step is one first column of the block; bit r of a
// step's words stands for the block whose top row is r. Each cell of the block has a pattern word,
// column after column, so the pattern may differ from row to row.
#pragma once

#include <vector>

#include "kernel/basic/int_arr.h"

// The positions that a window has for a block. Unless the window is narrower than the block, a
// height above 32 or below the block's height - 1 is fatal.
struct qbf_DenseGrid {
  qbf_DenseGrid() = default;
  qbf_DenseGrid(int32_t width, int32_t height, int32_t blockWidth, int32_t blockHeight);

  int32_t steps = 0;
  uint32_t validRows = 0;
};

// The trained offsets of the steps. Four words hold a nibble for each row r: nibble r / 4 of word
// r % 4. A block is flagged when its mismatches and its offset add up to a limit.
class qbf_BlockOffsets {
 public:
  struct Step {
    uint32_t nibbles[4];  // as in the model
    uint32_t digits[4];   // the same bit-sliced: bit r of digits[d] is digit d of row r's offset
  };

  // The offsets of step s stand at first + s * stride.
  void take(const kbs_IntArr& words, int64_t steps, int32_t first, int32_t stride);
  const Step& operator[](int32_t step) const { return steps_[size_t(step)]; }

 private:
  std::vector<Step> steps_;
};
