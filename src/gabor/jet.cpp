/*
 * Compares, normalises, stores and copies single jets. The comparisons check the lengths here and
 * then hand raw pointers to the functions of jet_similarity.h, which do not check them. Products
 * of magnitudes need only the coefficients. Comparisons with phases also read the wave vectors of
 * this jet's bank, so its bank must be set first; the bank of the other jet is not looked at.
 */
#include "gabor/jet.h"

#include <cmath>

#include "cue/trafo.h"
#include "gabor/jet_similarity.h"
#include "gabor/new_trafo.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhCue, kvc_Cue);
KBS_CLASS(kgc_AbsCue, kvc_Cue);

// Phases stay as they are: magnitudes 3 and 4 have the norm 5 and become 0.6 and 0.8. The negated
// test also leaves the jet alone when the norm is NaN.
template <class Self, class Coeffs>
void kgc_Jet<Self, Coeffs>::normalize() {
  const double norm = std::sqrt(double(kgc_absProduct(coeffArr.data(), coeffArr.data(), size())));
  if (!(norm > 0)) return;
  for (Coeff& coeff : coeffArr) kgc_magnitude(coeff) = float(kgc_magnitude(coeff) / norm);
}

template <class Self, class Coeffs>
void kgc_Jet<Self, Coeffs>::jetFields(kbs_FieldIo& io) {
  io("gabor param ref = ", bank);
  if (!io.isText()) {
    if (io.writing())
      kbs_writeElements<Coeff>(io.out(), coeffArr);
    else
      kbs_readElements<Coeff>(io.in(), coeffArr);
    return;
  }
  // In text the count comes first, since on reading it sizes the array that the loop below fills.
  io.label("size = ");
  if (io.writing())
    io.out().writeI32(size());
  else
    setSize(io.in().readCount(1));
  io.lineEnd();
  for (Coeff& coeff : coeffArr) {
    io.value(coeff);
    io.text(" ");
  }
  io.lineEnd();
}

// The length of `a` counts, and surplus coefficients of `b` are ignored: 40 against 80 works, 80
// against 40 is fatal.
template <class A, class B>
static float product(const A& a, const B& b) {
  krt_require(b.size() >= a.size());
  return kgc_absProduct(a.coeffArr.data(), b.coeffArr.data(), a.size());
}

float kgc_APhCue::absProduct(const kgc_APhCue& other) const { return product(*this, other); }
float kgc_AbsCue::absProduct(const kgc_APhCue& other) const { return product(*this, other); }

float kgc_APhCue::similarity(const kvc_Cue& other) const {
  // The product is called on the jet without phases, so here that one sets the length and this one
  // must be at least as long.
  if (const kgc_AbsCue* jet = kbs_maybe<kgc_AbsCue>(&other)) return jet->absProduct(*this);
  return absProduct(kbs_as<kgc_APhCue>(other));
}

float kgc_AbsCue::similarity(const kvc_Cue& other) const {
  if (const kgc_APhCue* jet = kbs_maybe<kgc_APhCue>(&other)) return absProduct(*jet);
  return product(*this, kbs_as<kgc_AbsCue>(other));
}

// A range must lie in both jets, and, to compare phases, in the bank.
static void requireRange(const kgc_APhCue& a, const kgc_APhCue& b, int32_t first, int32_t count) {
  // In 64 bits, as first + count could overflow. A count of 0 or less passes, since the loops then
  // do not run.
  const int64_t end = int64_t(first) + count;
  krt_require(first >= 0 && (count <= 0 || (end <= a.size() && end <= b.size())));
}
static void requireKernels(const kgc_APhCue& jet) {
  krt_require(jet.bank.kernelCount() >= jet.size());
}

float kgc_APhCue::absSimilarityRange(const kgc_APhCue& other, int32_t first, int32_t count) const {
  requireRange(*this, other, first, count);
  return kgc_absSimilarityRange(coeffArr.data(), other.coeffArr.data(), first, count);
}

// Unlike `dispSimilarityRange`, this does not divide by the lengths of the jets, so scores are
// comparable only between normalised ones.
float kgc_APhCue::dispSimilarity(const kvc_Cue& other, kts_Float2DVec& disp) const {
  const kgc_APhCue& jet = kbs_as<kgc_APhCue>(other);
  requireRange(*this, jet, 0, size());
  requireKernels(*this);
  return kgc_phaseSimilarity(coeffArr.data(), jet.coeffArr.data(), bank.kArr.data(),
                             bank.absKArr.data(), size(), disp);
}

float kgc_APhCue::dispSimilarityRange(const kgc_APhCue& other, int32_t first, int32_t count,
                                      kts_Float2DVec& disp) const {
  requireRange(*this, other, first, count);
  requireKernels(*this);
  return kgc_phaseSimilarityRange(coeffArr.data(), other.coeffArr.data(), bank.kArr.data(),
                                  bank.absKArr.data(), first, count, disp);
}

// From a jet with phases it takes the bank and the magnitudes and drops the phases.
kbs_Object& kgc_AbsCue::copy(const kbs_Object& other) {
  const kgc_APhCue* jet = kbs_maybe<kgc_APhCue>(&other);
  if (!jet) return kgc_Jet::copy(other);
  bank = jet->bank;
  setSize(jet->size());
  for (int32_t i = 0; i < size(); ++i) coeffArr[i] = jet->coeffArr[i].abs;
  return *this;
}

krt_TmplPtr<kvc_Trafo> kgc_APhCue::newTrafo(kvc_TrafoKind kind) const {
  return kgc_newTrafo(descriptor(), bank, kind);
}
krt_TmplPtr<kvc_Trafo> kgc_AbsCue::newTrafo(kvc_TrafoKind kind) const {
  return kgc_newTrafo(descriptor(), bank, kind);
}

// The header declares these instantiations extern, so they must stand here, below the member
// definitions, or other files would fail to link.
template class kgc_Jet<kgc_APhCue, kbs_AbsPhaseArr>;
template class kgc_Jet<kgc_AbsCue, kbs_FloatArr>;
