/*
 * Scores how alike two vectors are, for a whole batch of vectors at a time. Each kernel first has
 * the dot products or squared distances written to `out`, then, unless it is the plain dot
 * product, turns them into its own values in place. A single pair takes the same path as a batch
 * of one.
 */
#include "statistics/kernels.h"

#include <cmath>

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kst_IdentityKernel, kst_Kernel);
KBS_CLASS(kst_GaussianKernel, kst_Kernel);
KBS_CLASS(kst_FermiKernel, kst_Kernel);

namespace {

// The result holds x by reference and ys as a bare pointer, so it must not outlive the call it is
// made for. Elements of ys[i] beyond the size of x are ignored.
auto pairsWith(const kts_FloatVec& x, const kts_FloatVec* ys) {
  return [&x, ys](int32_t i) {
    krt_require(ys[i].size() >= x.size());
    return kbs_FloatPair{x.data(), ys[i].data(), x.size()};
  };
}

// exp(-i / 8)
constexpr float gaussTable[80] = {
    1.0f,         0.882497f,    0.778801f,    0.687289f,    0.606531f,    0.535261f,
    0.472367f,    0.416862f,    0.367879f,    0.324652f,    0.286505f,    0.25284f,
    0.22313f,     0.196912f,    0.173774f,    0.153355f,    0.135335f,    0.119433f,
    0.105399f,    0.0930145f,   0.082085f,    0.0724398f,   0.0639279f,   0.0564161f,
    0.0497871f,   0.0439369f,   0.0387742f,   0.0342181f,   0.0301974f,   0.0266491f,
    0.0235177f,   0.0207543f,   0.0183156f,   0.0161635f,   0.0142642f,   0.0125881f,
    0.011109f,    0.00980366f,  0.0086517f,   0.00763509f,  0.00673795f,  0.00594622f,
    0.00524752f,  0.00463092f,  0.00408677f,  0.00360656f,  0.00318278f,  0.00280879f,
    0.00247875f,  0.00218749f,  0.00193045f,  0.00170362f,  0.00150344f,  0.00132678f,
    0.00117088f,  0.0010333f,   0.000911882f, 0.000804733f, 0.000710174f, 0.000626727f,
    0.000553084f, 0.000488095f, 0.000430743f, 0.000380129f, 0.000335463f, 0.000296045f,
    0.000261259f, 0.00023056f,  0.000203468f, 0.00017956f,  0.000158461f, 0.000139842f,
    0.00012341f,  0.000108909f, 9.61117e-05f, 8.48182e-05f, 7.48518e-05f, 6.60565e-05f,
    5.82947e-05f, 5.14449e-05f,
};

// exp(-t / 8) between two entries of the table.
float gaussCurve(float t) {
  if (!(t < 80)) return 0;  // NaN gives 0 too
  // Rounds down: t = 2.7 becomes 2.20001 and so 2, with f = 0.7 and a result of about 0.7147.
  // Taking off slightly less than a half keeps whole numbers off the tie: 3 becomes 2.50001 and so
  // 3.
  const int32_t i = krt_roundToInt32(t - 0.49999f);
  // Entry i + 1 is read below and the last one is 79, so the curve drops to 0 there.
  if (i >= 79) return 0;
  const double f = t - float(i);
  return float((1 - f) * gaussTable[i] + f * gaussTable[i + 1]);
}

}  // namespace

float kst_Kernel::relation(const kts_FloatVec& x, const kts_FloatVec& y) const {
  float result;
  relations(x, &y, 1, &result);
  return result;
}

void kst_IdentityKernel::fields(kbs_FieldIo& io) { io.bareVersion(100); }

void kst_IdentityKernel::relations(const kts_FloatVec& x, const kts_FloatVec* ys, int32_t count,
                                   float* out) const {
  kbs_dotProducts(count, out, pairsWith(x, ys));
}

void kst_GaussianKernel::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("sigma = ", sigma_);
  // Only sigma is in the stream; the factor has to be derived again after reading.
  if (io.reading()) setSigma(sigma_);
}

void kst_GaussianKernel::setSigma(float sigma) {
  sigma_ = sigma;
  factor_ = 1 / (sigma * sigma);
  // Both checks are needed: an infinite sigma gives the finite factor 0, while a sigma of 0 gives
  // an infinite factor.
  krt_require(std::isfinite(sigma) && std::isfinite(factor_));
}

void kst_GaussianKernel::relations(const kts_FloatVec& x, const kts_FloatVec* ys, int32_t count,
                                   float* out) const {
  kbs_sqrDistances(count, out, pairsWith(x, ys));
  // The table has eight steps for each unit of the exponent. With sigma = 2 and a squared distance
  // of 4 this is 4 * 0.25 * 8 = 8, entry 8, or 0.367879.
  for (int32_t i = 0; i < count; ++i) out[i] = gaussCurve(out[i] * factor_ * 8);
}

void kst_FermiKernel::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("threshold = ", threshold);
  io("factor =    ", factor);
}

void kst_FermiKernel::relations(const kts_FloatVec& x, const kts_FloatVec* ys, int32_t count,
                                float* out) const {
  kbs_dotProducts(count, out, pairsWith(x, ys));
  for (int32_t i = 0; i < count; ++i) {
    const float u = -(out[i] - threshold) * factor;
    // In double the exponential stays finite up to a u of about 709; beyond that it is infinite
    // and the quotient 0. At the threshold u is 0 and the result 0.5.
    out[i] = float(1 / (std::exp(double(u)) + 1));
  }
}
