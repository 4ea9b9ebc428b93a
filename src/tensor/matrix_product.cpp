// Every element of a product is one sum over k, from the first term to the last. Speed comes from
// 32 sums side by side: 32 columns of the right factor are laid out as one block, in which the
// columns of each k are neighbours.
#include <cstring>

#include "kernel/runtime/wide.h"
#include "tensor/float_mat.h"

namespace {

constexpr int32_t columns = 32;

// out[j] = sum over k of row[k] * block[k][j]
KRT_WIDE void multiplyRow(const float* row, const float* block, int32_t depth, float* out) {
  float sums[columns] = {};
  for (int32_t k = 0; k < depth; ++k, block += columns)
    for (int32_t j = 0; j < columns; ++j) sums[j] += row[k] * block[j];
  std::memcpy(out, sums, sizeof sums);
}

}  // namespace

kts_FloatMat operator*(const kts_FloatMat& a, const kts_FloatMat& b) {
  a.requireRectangular();
  b.requireRectangular();
  const int32_t depth = a.width();
  krt_require(b.height() >= depth && depth <= INT32_MAX / columns);
  kts_FloatMat result(b.width(), a.height());
  krt_TmplArr<float> block(depth * columns);
  float sums[columns];
  for (int32_t left = 0; left < b.width(); left += columns) {
    const size_t bytes = sizeof(float) * size_t(std::min(b.width() - left, columns));
    for (int32_t k = 0; k < depth; ++k) std::memcpy(&block[k * columns], &b[k][left], bytes);
    for (int32_t i = 0; i < a.height(); ++i) {
      multiplyRow(a[i].data(), block.data(), depth, sums);
      std::memcpy(&result[i][left], sums, bytes);
    }
  }
  return result;
}
