/*
 * Works out the block positions a window has, and prepares the trained offsets of each step in
 * bit-sliced form.
 */
#include "bitfeature/feature/dense_blocks.h"

qbf_DenseGrid::qbf_DenseGrid(int32_t width, int32_t height, int32_t blockWidth,
                             int32_t blockHeight) {
  if (width < blockWidth) return;
  krt_require(height >= blockHeight - 1 && height <= 32);
  steps = width - blockWidth + 1;
  // Height 32 with blocks 2 high gives bits 0 to 30; height 1 gives none.
  validRows = (1u << (height - blockHeight + 1)) - 1;
}

void qbf_BlockOffsets::take(const kbs_IntArr& words, int64_t steps, int32_t first, int32_t stride) {
  krt_require(words.size() >= steps * stride);
  steps_.assign(size_t(steps), {});
  for (int32_t s = 0; s < steps; ++s) {
    Step& step = steps_[size_t(s)];
    for (int32_t row = 0; row < 4; ++row) {
      step.nibbles[row] = uint32_t(words[first + s * stride + row]);
      // Row 6 is nibble 1 of word 2, so its digit d moves from bit 4 + d to bit 6.
      for (int32_t d = 0; d < 4; ++d)
        step.digits[d] |= ((step.nibbles[row] >> d) & 0x11111111u) << row;
    }
  }
}
