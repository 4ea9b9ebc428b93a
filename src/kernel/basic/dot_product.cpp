#include "kernel/basic/dot_product.h"

#include <algorithm>

#include "kernel/runtime/wide.h"

int32_t kbs_dotProductShort(const int16_t* a, const int16_t* b, int32_t n) {
  return krt_wide([=] {
    uint32_t sum = 0;
    for (int32_t i = 0; i < n; ++i) sum += uint32_t(int32_t(a[i]) * b[i]);
    return int32_t(sum);
  });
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

namespace {

using Four = krt_Vector<float, 4>;

Four load(const float* from) { return krt_load<Four>(from); }

struct Product {
  template <class Value>
  Value operator()(Value a, Value b) const {
    return a * b;
  }
};
struct SqrDifference {
  template <class Value>
  Value operator()(Value a, Value b) const {
    return (a - b) * (a - b);
  }
};

// The terms of four pairs at four places, turned so that each place's terms stand side by side and
// can be added to the four sums in the order of the places.
template <class Term>
void addPlaces(const kbs_FloatPair* pairs, int32_t i, Four& sums) {
  const Term term;
  const Four p0 = term(load(pairs[0].a + i), load(pairs[0].b + i));
  const Four p1 = term(load(pairs[1].a + i), load(pairs[1].b + i));
  const Four p2 = term(load(pairs[2].a + i), load(pairs[2].b + i));
  const Four p3 = term(load(pairs[3].a + i), load(pairs[3].b + i));
  const Four low01 = __builtin_shufflevector(p0, p1, 0, 4, 1, 5);
  const Four low23 = __builtin_shufflevector(p2, p3, 0, 4, 1, 5);
  const Four high01 = __builtin_shufflevector(p0, p1, 2, 6, 3, 7);
  const Four high23 = __builtin_shufflevector(p2, p3, 2, 6, 3, 7);
  sums += __builtin_shufflevector(low01, low23, 0, 1, 4, 5);
  sums += __builtin_shufflevector(low01, low23, 2, 3, 6, 7);
  sums += __builtin_shufflevector(high01, high23, 0, 1, 4, 5);
  sums += __builtin_shufflevector(high01, high23, 2, 3, 6, 7);
}

template <class Term>
float addTerms(const kbs_FloatPair& pair, int32_t from, float sum) {
  for (int32_t i = from; i < pair.n; ++i) sum += Term()(pair.a[i], pair.b[i]);
  return sum;
}

// One addition waits for the last; eight independent sums hide that.
template <class Term>
void sumTerms(const kbs_FloatPair* pairs, int32_t count, float* out) {
  for (; count >= 8; count -= 8, pairs += 8, out += 8) {
    int32_t common = pairs[0].n;
    for (int k = 1; k < 8; ++k) common = std::min(common, pairs[k].n);
    Four sums[2] = {};
    int32_t i = 0;
    for (; i + 4 <= common; i += 4) {
      addPlaces<Term>(pairs, i, sums[0]);
      addPlaces<Term>(pairs + 4, i, sums[1]);
    }
    for (int k = 0; k < 8; ++k) out[k] = addTerms<Term>(pairs[k], i, sums[k / 4][k % 4]);
  }
  for (int32_t k = 0; k < count; ++k) out[k] = addTerms<Term>(pairs[k], 0, 0);
}

}  // namespace

void kbs_dotProducts(const kbs_FloatPair* pairs, int32_t count, float* out) {
  sumTerms<Product>(pairs, count, out);
}

void kbs_sqrDistances(const kbs_FloatPair* pairs, int32_t count, float* out) {
  sumTerms<SqrDifference>(pairs, count, out);
}
