/*
 * Scores two jet arrays by pairing the jets with the same index. Both relators accept only arrays
 * with phases and share `meanScore`; apart from the threshold they differ in the weights they
 * pass. The first array sets the number of jets and kernels, and the second may have more of both.
 */
#include "gabor/jet_array_relator.h"

#include "gabor/jet_array.h"
#include "gabor/jet_similarity.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_DispCueArrThrRelator, kvc_DispSimRelator);
KBS_CLASS(kgc_DispCueArrThrWgtRelator, kvc_DispSimRelator);

static bool isJetArray(const kbs_ClassId& cueClass) {
  return cueClass.isKindOf(kgc_APhHomCueArr::descriptor());
}

static float meanScore(const kvc_Cue& aCue, const kvc_Cue& bCue, float threshold,
                       const kbs_FloatArr& weights) {
  const auto& a = kbs_as<kgc_APhHomCueArr>(aCue);
  const auto& b = kbs_as<kgc_APhHomCueArr>(bCue);
  const kgc_GaborParam& bank = a.bank();
  const int32_t kernels = a.cueLength();
  krt_require(bank == b.bank() && bank.kernelCount() >= kernels && b.cueLength() >= kernels &&
              b.size() >= a.size());
  // Without jets the division at the end would be 0 / 0.
  if (a.size() == 0) return 0;
  float sum = 0;
  for (int32_t i = 0; i < a.size(); ++i) {
    kts_Float2DVec disp;
    float score = kgc_phaseSimilarity(a.row(i), b.row(i), bank.kArr.data(), bank.absKArr.data(),
                                      kernels, disp);
    // The weight comes before the threshold: a score of 0.8 with weight 0.5 becomes 0.4 and fails
    // a threshold of 0.5.
    if (i < weights.size()) score *= weights[i];
    if (threshold <= score) sum += score;
  }
  // Dropped jets still count in the divisor: scores 0.9 and 0.3 at threshold 0.5 give 0.9 / 2 =
  // 0.45.
  return sum / float(a.size());
}

bool kgc_DispCueArrThrRelator::acceptsFirst(const kbs_ClassId& cueClass) const {
  return isJetArray(cueClass);
}
bool kgc_DispCueArrThrRelator::acceptsSecond(const kbs_ClassId& cueClass) const {
  return isJetArray(cueClass);
}

float kgc_DispCueArrThrRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  // No weights are passed, so each jet weighs 1.
  return meanScore(a, b, threshold, {});
}

void kgc_DispCueArrThrRelator::fields(kbs_FieldIo& io) {
  io.version(100);
  io("threshold = ", threshold);
}

bool kgc_DispCueArrThrWgtRelator::acceptsFirst(const kbs_ClassId& cueClass) const {
  return isJetArray(cueClass);
}
bool kgc_DispCueArrThrWgtRelator::acceptsSecond(const kbs_ClassId& cueClass) const {
  return isJetArray(cueClass);
}

float kgc_DispCueArrThrWgtRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  return meanScore(a, b, threshold, nodeWeightArr);
}

void kgc_DispCueArrThrWgtRelator::fields(kbs_FieldIo& io) {
  io.version(100);
  io("threshold = ", threshold);
  io("node weight arr = ", nodeWeightArr);
}
