// Comparing rows of Gabor coefficients. The callers see to it that both rows belong to the same
// kernels and are long enough.
#pragma once

#include <cmath>

#include "kernel/basic/phase.h"
#include "tensor/float2d_vec.h"

inline const float& kgc_magnitude(const float& coeff) { return coeff; }
inline const float& kgc_magnitude(const kbs_AbsPhase& coeff) { return coeff.abs; }
inline float& kgc_magnitude(float& coeff) { return coeff; }
inline float& kgc_magnitude(kbs_AbsPhase& coeff) { return coeff.abs; }

// The sum of the products of the magnitudes; for jets of length 1 the cosine between them.
template <class A, class B>
float kgc_absProduct(const A* a, const B* b, int32_t count) {
  float sum = 0;
  for (int32_t i = 0; i < count; ++i) sum += kgc_magnitude(a[i]) * kgc_magnitude(b[i]);
  return sum;
}

// Scales the magnitudes of a jet to length 1; a jet of zeros stays as it is. The jet images use
// this. It multiplies by the reciprocal, so it may differ in the last bit from kgc_Jet::normalize,
// which divides.
template <class Coeff>
void kgc_scaleToUnit(Coeff* coeffs, int32_t count) {
  const float squares = kgc_absProduct(coeffs, coeffs, count);
  if (!(squares > 0)) return;
  const float factor = float(1 / std::sqrt(double(squares)));
  for (int32_t i = 0; i < count; ++i) kgc_magnitude(coeffs[i]) *= factor;
}

// The cosine between the magnitudes of kernels `first` to first + count - 1, from 0 to 1. The jets
// need not be normalised.
float kgc_absSimilarityRange(const kbs_AbsPhase* a, const kbs_AbsPhase* b, int32_t first,
                             int32_t count);

// Compares the phases, too, after estimating how far apart the two jets were taken: if b was taken
// at point p, then what a shows lies at p + disp (in pixels, y downwards). `k` are the wave vectors
// and `absK` their lengths. With fewer than two kernels the result is 0, and so is disp.
float kgc_phaseSimilarity(const kbs_AbsPhase* a, const kbs_AbsPhase* b, const kts_Float2DVec* k,
                          const float* absK, int32_t count, kts_Float2DVec& disp);
// The same over a range of kernels. The jets need not be normalised; the result is at most 1.
float kgc_phaseSimilarityRange(const kbs_AbsPhase* a, const kbs_AbsPhase* b,
                               const kts_Float2DVec* k, const float* absK, int32_t first,
                               int32_t count, kts_Float2DVec& disp);
