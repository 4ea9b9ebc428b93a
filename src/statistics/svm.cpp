/*
 * Computes the score of a support vector machine: one term for each support vector, their sum,
 * less the threshold. The terms come from the kernel if there is one, otherwise from dot products
 * in batches.
 */
#include "statistics/svm.h"

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kst_SVM, kts_ScalarMap);

void kst_SVM::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("vec arr =    ", vecArr);
  io("cff arr =    ", cffArr);
  io("thr =        ", thr);
  io("kernel ref = ", kernelRef);
}

bool kst_SVM::operator==(const kbs_Object& other) const { return other.isKindOf(descriptor()); }

void kst_SVM::clear() { *this = kst_SVM(); }

// out[i] = (factors[i] * x) . vectors[i]: the factor goes into x first, and so into the rounding.
static void scaledProducts(const kts_FloatVec& x, const kbs_FloatArr& factors,
                           const kts_FloatVecArr& vectors, krt_TmplArr<float>& out) {
  // The pairs handed out point into `scaled`, so each i of a batch needs a slot of its own. 20
  // vectors go as 8, 8 and 4.
  constexpr int32_t together = 8;
  kts_FloatVec scaled[together];
  for (int32_t first = 0; first < out.size(); first += together) {
    const int32_t count = std::min(out.size() - first, together);
    kbs_dotProducts(count, &out[first], [&](int32_t i) {
      krt_require(vectors[first + i].size() >= x.size());
      scaled[i] = x;
      scaled[i] *= factors[first + i];
      return kbs_FloatPair{scaled[i].data(), vectors[first + i].data(), x.size()};
    });
  }
}

float kst_SVM::map(const kts_FloatVec& x) const {
  krt_require(cffArr.size() >= vecArr.size());
  krt_TmplArr<float> terms(vecArr.size());
  if (const auto* kernel = kernelRef.asOptional<kts_ScalarRelation>()) {
    kernel->relations(x, vecArr.data(), terms.size(), terms.data());
    // Here the coefficient comes after the kernel, which need not be linear; surplus coefficients
    // are ignored.
    for (int32_t i = 0; i < terms.size(); ++i) terms[i] *= cffArr[i];
  } else {
    scaledProducts(x, cffArr, vecArr, terms);
  }
  float sum = 0;
  // Summed in float and in index order; another order may change the last bits. Without vectors
  // the score is -thr.
  for (const float term : terms) sum += term;
  return sum - thr;
}
