/*
 * Scores a jet against a bunch by comparing it with the members and keeping the best result. Match
 * ties the bunch, the jet and the range of kernels together, and Best holds the winner. The free
 * functions combine them into a search over the entire bunch or over members preselected by
 * magnitude. The array class keeps the coefficients of many bunches and shows them one at a time
 * through a shared cursor.
 */
#include "gabor/bunch_jet.h"

#include <algorithm>

#include "cue/trafo.h"
#include "gabor/jet_similarity.h"
#include "gabor/new_trafo.h"
#include "kernel/basic/heap_sort.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhBunchCue, kgc_APhHomCueArr);
KBS_CLASS(kgc_APhBunchCueArr, kvc_CueCollection);

namespace {

// Keeps the highest score above 0 with its displacement. On a tie the first one wins.
class Best {
 public:
  // Clears the caller's displacement at once, so it is defined even if no score is ever taken.
  explicit Best(kts_Float2DVec& disp) : disp_(disp) { disp_ = {0, 0}; }
  void take(float score, const kts_Float2DVec& disp) {
    // Negated so that a NaN score is turned away too.
    if (!(score > score_)) return;
    score_ = score;
    disp_ = disp;
  }
  float score() const { return score_; }

 private:
  float score_ = 0;
  kts_Float2DVec& disp_;
};

// Compares the jets of a bunch with one jet over a range of kernels. With `whole` the range is the
// entire bank, and the scores are not divided by the lengths of the jets.
struct Match {
  Match(const kgc_APhBunchCue& b, const kgc_APhCue& j, int32_t firstKernel, int32_t kernels,
        bool all)
      : bunch(b), jet(j), first(firstKernel), count(kernels), whole(all) {
    if (bunch.size() == 0) return;  // nothing is compared
    // The sum is formed in 64 bits so that it cannot overflow. A range from 10 with 30 kernels
    // ends at 40, which must lie within the rows of the bunch, the tables of the bank and the jet.
    const int64_t end = int64_t(first) + std::max(count, 0);
    krt_require(first >= 0 && end <= bunch.cueLength() && end <= bunch.bank().kernelCount() &&
                end <= jet.size());
  }
  // The count comes from the bunch, so the jet may be longer than its rows but not shorter.
  Match(const kgc_APhBunchCue& b, const kgc_APhCue& j) : Match(b, j, 0, b.cueLength(), true) {}

  // The plain product equals the normalised similarity only for jets of length 1. Part of such a
  // jet is generally shorter than 1, so a range needs the division by the lengths.
  float magnitudes(int32_t i) const {
    const kbs_AbsPhase* other = jet.coeffArr.data();
    return whole ? kgc_absProduct(bunch.row(i), other, count)
                 : kgc_absSimilarityRange(bunch.row(i), other, first, count);
  }
  // The pointers stay at the start of the arrays because the range function receives `first`
  // itself; advancing them here would apply the offset twice.
  float phases(int32_t i, kts_Float2DVec& disp) const {
    const kbs_AbsPhase* other = jet.coeffArr.data();
    const kts_Float2DVec* k = bunch.bank().kArr.data();
    const float* absK = bunch.bank().absKArr.data();
    return whole ? kgc_phaseSimilarity(bunch.row(i), other, k, absK, count, disp)
                 : kgc_phaseSimilarityRange(bunch.row(i), other, k, absK, first, count, disp);
  }

  const kgc_APhBunchCue& bunch;
  const kgc_APhCue& jet;
  int32_t first;
  int32_t count;
  bool whole;
};

void takePhases(const Match& match, int32_t i, Best& best) {
  // A local displacement, so that a losing member does not overwrite the one of the best so far.
  kts_Float2DVec disp;
  const float score = match.phases(i, disp);
  best.take(score, disp);
}

float bestOfAll(const Match& match, kts_Float2DVec& disp) {
  Best best(disp);
  for (int32_t i = 0; i < match.bunch.size(); ++i) takePhases(match, i, best);
  return best.score();
}

// Works in two stages: the magnitudes of all members give a ranking, then the phases of the
// leading ones decide. The member with the best phase score is missed if its magnitudes rank too
// low, so the result can be below that of bestOfAll.
float bestOfSome(const Match& match, float fraction, kts_Float2DVec& disp, kbs_FloatArr& scores,
                 kbs_IntArr& indices) {
  Best best(disp);
  const int32_t size = match.bunch.size();
  // Must follow the construction of `best`, which sets the displacement to (0, 0) for an empty
  // bunch as well.
  if (size == 0) return 0;
  scores.setSize(size);
  indices.setSize(size);
  for (int32_t i = 0; i < size; ++i) {
    scores[i] = match.magnitudes(i);
    indices[i] = i;
  }
  // The indices move along with the scores, so they still name the members after sorting. Heap
  // sort is not stable: members with equal magnitudes may change their order.
  kbs_heapSort(scores.data(), size, kbs_DESCENDING, indices.data());
  const float wanted = float(size) * fraction;
  // Of 70 jets, a fraction of 0.1 takes 7; of 10 jets, 0.05 gives 0.5 and so takes 1. A negative
  // or NaN fraction also takes 1. The minimum is applied before rounding, so a huge fraction
  // cannot overflow the integer.
  const int32_t taken = wanted > 1 ? krt_roundToInt32(std::min(wanted, float(size))) : 1;
  for (int32_t i = 0; i < std::min(taken, size); ++i) takePhases(match, indices[i], best);
  return best.score();
}

}  // namespace

float kgc_bunchPhaseSimilarity(const kgc_APhBunchCue& bunch, const kgc_APhCue& jet,
                               kts_Float2DVec& disp) {
  return bestOfAll({bunch, jet}, disp);
}

float kgc_bunchPhaseSimilarityRange(const kgc_APhBunchCue& bunch, const kgc_APhCue& jet,
                                    int32_t first, int32_t count, kts_Float2DVec& disp) {
  return bestOfAll({bunch, jet, first, count, false}, disp);
}

float kgc_bunchFastPhaseSimilarity(const kgc_APhBunchCue& bunch, const kgc_APhCue& jet,
                                   float fraction, kts_Float2DVec& disp, kbs_FloatArr& scores,
                                   kbs_IntArr& indices) {
  return bestOfSome({bunch, jet}, fraction, disp, scores, indices);
}

float kgc_bunchFastPhaseSimilarityRange(const kgc_APhBunchCue& bunch, const kgc_APhCue& jet,
                                        float fraction, int32_t first, int32_t count,
                                        kts_Float2DVec& disp, kbs_FloatArr& scores,
                                        kbs_IntArr& indices) {
  return bestOfSome({bunch, jet, first, count, false}, fraction, disp, scores, indices);
}

kbs_Object& kgc_APhBunchCue::copy(const kbs_Object& other) {
  // A bunch adds no data of its own, so the assignment of the base class covers it all.
  kgc_APhHomCueArr::operator=(kbs_as<kgc_APhHomCueArr>(other));
  return *this;
}

float kgc_APhBunchCue::similarity(const kvc_Cue& jet) const {
  // Tested outside the loop, so a wrong kind of jet is fatal even for an empty bunch.
  krt_require(jet.isKindOf(kgc_APhCue::descriptor()) || jet.isKindOf(kgc_AbsCue::descriptor()));
  float best = 0;
  for (int32_t i = 0; i < size(); ++i) best = std::max(best, element(i).similarity(jet));
  return best;
}

float kgc_APhBunchCue::dispSimilarity(const kvc_Cue& jet, kts_Float2DVec& disp) const {
  return kgc_bunchPhaseSimilarity(*this, kbs_as<kgc_APhCue>(jet), disp);
}

void kgc_APhBunchCue::fields(kbs_FieldIo& io) { io.version(100); }

const kgc_APhBunchCue& kgc_APhBunchCueArr::element(int32_t i) const {
  krt_require(i >= 0 && i < size());
  // This changes a member although the method is const, so threads must not call it on the same
  // array at the same time.
  cursor_.setData(bunchSizeArr_[i], const_cast<kbs_AbsPhase*>(bunches_[i].data()));
  return cursor_;
}

krt_TmplPtr<kvc_Trafo> kgc_APhBunchCueArr::newTrafo(kvc_TrafoKind kind) const {
  return kgc_newTrafo(kgc_APhCue::descriptor(), bank(), kind);
}

void kgc_APhBunchCueArr::fields(kbs_FieldIo& io) {
  io.version(100);
  // When writing, this copy is what gets stored. When reading, the stream overwrites it, and the
  // cursor then takes it over as the bank.
  kgc_GaborParam gaborParam = bank();
  io("gabor param =    ", gaborParam);
  io("bunch size arr = ", bunchSizeArr_);
  io.label("number of cues = ");
  if (io.writing()) {
    io.out().writeI32(size());
  } else {
    bunches_.setSize(io.in().readCount(6));  // each takes at least a class header and a size
    cursor_.setSize(0, gaborParam);
  }
  io.lineEnd();
  for (kbs_AbsPhaseArr& jets : bunches_) {
    io.value(jets);
    io.lineEnd();
  }
  if (io.writing()) return;

  // A longer list of sizes is cut to the number of bunches; a shorter one is fatal.
  krt_require(bunchSizeArr_.size() >= size());
  bunchSizeArr_.resize(size());
  for (int32_t i = 0; i < size(); ++i) {
    // `element` checks only its index and relies on this test: 70 jets of 40 kernels need at least
    // 2800 coefficients. The product is formed in 64 bits so that large sizes cannot wrap around.
    const int64_t coeffs = int64_t(bunchSizeArr_[i]) * gaborParam.kernelCount();
    krt_require(bunchSizeArr_[i] >= 0 && coeffs <= bunches_[i].size());
  }
}
