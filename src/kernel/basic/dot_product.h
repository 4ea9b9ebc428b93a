// Sums of products. The float sums run in one order, element by element, so that a score is the
// same number everywhere; speed comes from computing several sums at once.
#pragma once

#include <algorithm>
#include <cstdint>

int32_t kbs_dotProductShort(const int16_t* a, const int16_t* b, int32_t n);  // wraps
float kbs_dotProductFloat(const float* a, const float* b, int32_t n);
double kbs_dotProductDouble(const double* a, const double* b, int32_t n);

struct kbs_FloatPair {
  const float* a;
  const float* b;
  int32_t n;
};

// out[i] = the dot product of pair i, each the same bits as kbs_dotProductFloat.
void kbs_dotProducts(const kbs_FloatPair* pairs, int32_t count, float* out);

// out[i] = the squared distance of pair i: the squares of a[j] - b[j], added up in the same order.
void kbs_sqrDistances(const kbs_FloatPair* pairs, int32_t count, float* out);

// The same for pairs that are made on the way: pairAt(i) gives pair i.
template <class PairAt>
void kbs_overPairs(void (*function)(const kbs_FloatPair*, int32_t, float*), int32_t count,
                   float* out, const PairAt& pairAt) {
  kbs_FloatPair pairs[32];
  for (int32_t done = 0; done < count; done += 32) {
    const int32_t n = std::min(count - done, 32);
    for (int32_t i = 0; i < n; ++i) pairs[i] = pairAt(done + i);
    function(pairs, n, out + done);
  }
}
template <class PairAt>
void kbs_dotProducts(int32_t count, float* out, const PairAt& pairAt) {
  kbs_overPairs(kbs_dotProducts, count, out, pairAt);
}
template <class PairAt>
void kbs_sqrDistances(int32_t count, float* out, const PairAt& pairAt) {
  kbs_overPairs(kbs_sqrDistances, count, out, pairAt);
}

// out[i] = the dot product of row i with x.
inline void kbs_dotProductRows(const float* const* rows, int32_t count, const float* x, int32_t n,
                               float* out) {
  kbs_dotProducts(count, out, [=](int32_t i) { return kbs_FloatPair{rows[i], x, n}; });
}
