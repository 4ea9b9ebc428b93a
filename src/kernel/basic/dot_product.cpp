#include "kernel/basic/dot_product.h"

int32_t kbs_dotProductShort(const int16_t* a, const int16_t* b, int32_t n) {
  uint32_t sum = 0;
  for (int32_t i = 0; i < n; ++i) sum += uint32_t(int32_t(a[i]) * b[i]);
  return int32_t(sum);
}

float kbs_dotProductFloat(const float* a, const float* b, int32_t n) {
  float sum = 0;
  for (int32_t i = 0; i < n; ++i) sum += a[i] * b[i];
  return sum;
}

double kbs_dotProductDouble(const double* a, const double* b, int32_t n) {
  double sum = 0;
  for (int32_t i = 0; i < n; ++i) sum += a[i] * b[i];
  return sum;
}

void kbs_dotProductRows(const float* const* rows, int32_t count, const float* x, int32_t n,
                        float* out) {
  // One addition waits for the last; eight independent sums hide that.
  constexpr int lanes = 8;
  int32_t r = 0;
  for (; r + lanes <= count; r += lanes) {
    float sums[lanes] = {};
    for (int32_t i = 0; i < n; ++i)
      for (int lane = 0; lane < lanes; ++lane) sums[lane] += rows[r + lane][i] * x[i];
    for (int lane = 0; lane < lanes; ++lane) out[r + lane] = sums[lane];
  }
  for (; r < count; ++r) out[r] = kbs_dotProductFloat(rows[r], x, n);
}
