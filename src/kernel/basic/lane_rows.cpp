/*
 * Multiplies many rows with one vector, 32 rows at a time. setSize must come first, since it fixes
 * the layout and zeroes it; setRow then scatters a row over its lane, and multiply walks the
 * blocks.
 */
#include "kernel/basic/lane_rows.h"

#include "kernel/runtime/wide.h"

static constexpr int32_t lanes = 32;

void kbs_LaneRows::setSize(int32_t rows, int32_t length) {
  // Rounds up, so 33 rows take 2 blocks.
  const int64_t blocks = (int64_t(rows) + lanes - 1) / lanes;
  krt_require(rows >= 0 && length >= 0 && blocks * length <= INT32_MAX / lanes);
  rows_ = rows;
  length_ = length;
  lanes_.setSize(int32_t(blocks) * length * lanes);
  lanes_.fill(0);
}

void kbs_LaneRows::setRow(int32_t i, const float* elements) {
  // With length 10, row 33 starts at 1 * 320 + 1 = 321, and its element 2 is at 385.
  const int32_t first = i / lanes * length_ * lanes + i % lanes;
  for (int32_t k = 0; k < length_; ++k) lanes_[first + k * lanes] = elements[k];
}

static void multiplyBlock(const float* x, const float* block, int32_t length, float* out) {
  krt_wide([=] {
    float sums[lanes] = {};
    for (int32_t k = 0; k < length; ++k)
      for (int32_t j = 0; j < lanes; ++j) sums[j] += x[k] * block[int64_t(k) * lanes + j];
    std::memcpy(out, sums, sizeof sums);
  });
}

void kbs_LaneRows::multiply(const float* x, float* out) const {
  const float* block = lanes_.data();
  for (int32_t i = 0; i < rows_; i += lanes, block += int64_t(length_) * lanes) {
    float sums[lanes];
    multiplyBlock(x, block, length_, sums);
    // The last block may be partly filled: of 40 rows it holds 8.
    std::copy_n(sums, std::min(rows_ - i, lanes), out + i);
  }
}
