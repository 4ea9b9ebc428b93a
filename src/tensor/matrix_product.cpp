// Every element of a product is one sum over k, from the first term to the last. Speed comes from
// 32 sums side by side, and from a block of the right factor, 32 columns wide, that stays in the
// first cache while all rows of the left factor pass by.
#include <cstring>

#include "kernel/runtime/wide.h"
#include "tensor/float_mat.h"

namespace {

constexpr int32_t columns = 32;
constexpr int32_t depth = 128;

// sums[j] += row[k] * block[k][j], for k from 0 to n - 1
void addProducts(const float* row, const float* block, int32_t n, float* sums) {
  krt_wide([=]<class L>(L) {
    using Floats = typename L::Floats;
    constexpr int32_t registers = columns / L::count;
    Floats kept[registers];
    for (int32_t j = 0; j < registers; ++j) kept[j] = krt_load<Floats>(sums + j * L::count);
    for (int32_t k = 0; k < n; ++k)
      for (int32_t j = 0; j < registers; ++j)
        kept[j] += row[k] * krt_load<Floats>(block + k * columns + j * L::count);
    for (int32_t j = 0; j < registers; ++j) krt_store(sums + j * L::count, kept[j]);
  });
}

}  // namespace

kts_FloatMat operator*(const kts_FloatMat& a, const kts_FloatMat& b) {
  a.requireRectangular();
  b.requireRectangular();
  krt_require(b.width() == 0 || b.height() >= a.width());  // without columns there are no sums
  kts_FloatMat result(b.width(), a.height());
  float block[depth * columns] = {};
  float sums[columns] = {};
  for (int32_t left = 0; left < b.width(); left += columns) {
    const size_t bytes = sizeof(float) * size_t(std::min(b.width() - left, columns));
    for (int32_t first = 0; first < a.width(); first += depth) {
      const int32_t n = std::min(a.width() - first, depth);
      for (int32_t k = 0; k < n; ++k) std::memcpy(block + k * columns, &b[first + k][left], bytes);
      for (int32_t i = 0; i < a.height(); ++i) {
        std::memcpy(sums, &result[i][left], bytes);
        addProducts(&a[i][first], block, n, sums);
        std::memcpy(&result[i][left], sums, bytes);
      }
    }
  }
  return result;
}
