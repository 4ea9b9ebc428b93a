// The displacement between two jets.
//
// A jet taken d = (dx, dy) pixels further on differs in its phases by k . d = kx dx - ky dy. So
// each kernel i measures the displacement along its own wave vector, by the difference p of its
// phases, and the best d is the one with the least squared error over all of them,
//
//   sum over i of  w (p - k . d)^2,   w = product of the magnitudes,
//
// which two linear equations give. But phases repeat: a kernel tells displacements apart only
// within its wavelength. Therefore the coarsest kernels, those with the longest waves, begin; each
// finer level unwraps its differences to within half a turn of what the estimate so far predicts,
// and then refines it.
#include "gabor/jet_similarity.h"

#include <cmath>

#include "gabor/phase_math.h"

namespace {

struct Jets {
  const kbs_AbsPhase* a;
  const kbs_AbsPhase* b;
  const kts_Float2DVec* k;
  const float* absK;

  float weight(int32_t i) const { return a[i].abs * b[i].abs; }
  // The phase difference of kernel i minus `shift`, wrapped to [-pi, pi). Both are in radians.
  double residue(int32_t i, float shift) const {
    return kgc_phaseResidue(uint32_t(a[i].phase.value - b[i].phase.value) -
                            kgc_phaseFromRadians(shift));
  }
  float shift(int32_t i, const kts_Float2DVec& disp) const {
    return disp.x * k[i].x - disp.y * k[i].y;
  }
};

// The normal equations for the displacement, accumulated kernel by kernel.
class LeastSquares {
 public:
  void add(float weight, const kts_Float2DVec& k, float phase) {
    const float wx = weight * k.x;
    const float wy = weight * -k.y;
    xp_ += wx * phase;
    yp_ += wy * phase;
    xx_ += wx * k.x;
    xy_ += wx * -k.y;
    yy_ += wy * -k.y;
  }
  void solve(kts_Float2DVec& disp) const {
    const float det = xx_ * yy_ - xy_ * xy_;
    const float inverse = 1 / det;
    if (!std::isfinite(inverse)) return;  // singular: the weighted wave vectors are collinear
    disp = {(xp_ * yy_ - yp_ * xy_) * inverse, (xx_ * yp_ - xp_ * xy_) * inverse};
  }

 private:
  float xx_ = 0, xy_ = 0, yy_ = 0, xp_ = 0, yp_ = 0;
};

kts_Float2DVec displacement(const Jets& jets, int32_t first, int32_t count) {
  kts_Float2DVec disp;
  LeastSquares equations;
  for (int32_t i = first + count - 1; i >= first; --i) {
    const float predicted = jets.shift(i, disp);
    const float phase = float(jets.residue(i, predicted)) + predicted;
    equations.add(jets.weight(i), jets.k[i], phase);
    const bool levelGoesOn = i > first && jets.absK[i - 1] <= jets.absK[i] + 0.001;
    if (!levelGoesOn) equations.solve(disp);
  }
  return disp;
}

// The sum of the products of the magnitudes, each weighted by the cosine of the remaining phase
// difference theta. The cosine is approximated by 1 - theta^2 / 2.
float similarity(const Jets& jets, int32_t first, int32_t count, const kts_Float2DVec& disp) {
  float sum = 0;
  for (int32_t i = first; i < first + count; ++i) {
    const double theta = jets.residue(i, jets.shift(i, disp));
    sum = float(sum + jets.weight(i) * (1 - theta * theta * 0.5));
  }
  return sum;
}

}  // namespace

float kgc_absSimilarityRange(const kbs_AbsPhase* a, const kbs_AbsPhase* b, int32_t first,
                             int32_t count) {
  const float aa = kgc_absProduct(a + first, a + first, count);
  const float bb = kgc_absProduct(b + first, b + first, count);
  const double norm = std::sqrt(double(aa * bb));
  return norm > 0 ? float(kgc_absProduct(a + first, b + first, count) / norm) : 0;
}

float kgc_phaseSimilarity(const kbs_AbsPhase* a, const kbs_AbsPhase* b, const kts_Float2DVec* k,
                          const float* absK, int32_t count, kts_Float2DVec& disp) {
  disp = {0, 0};
  if (count < 2) return 0;
  const Jets jets = {a, b, k, absK};
  disp = displacement(jets, 0, count);
  return similarity(jets, 0, count, disp);
}

float kgc_phaseSimilarityRange(const kbs_AbsPhase* a, const kbs_AbsPhase* b,
                               const kts_Float2DVec* k, const float* absK, int32_t first,
                               int32_t count, kts_Float2DVec& disp) {
  disp = {0, 0};
  if (count < 2) return 0;
  const Jets jets = {a, b, k, absK};
  disp = displacement(jets, first, count);
  const float aa = kgc_absProduct(a + first, a + first, count);
  const float bb = kgc_absProduct(b + first, b + first, count);
  const float squares = aa * bb;
  if (squares == 0) return 0;
  return float(similarity(jets, first, count, disp) / std::sqrt(double(squares)));
}
