/*
 * Scores two fused cues or two fused templates by one shared routine. A small helper object for
 * either form tells how many pairs of parts there are and scores the next pair with the relator it
 * is handed; it keeps its own position, so the pairs must be taken once each, in the order of the
 * relators and weights. The scores are then averaged by weight, or multiplied by the weights and
 * given to the scalar map if there is one.
 */
#include "cue/composite/fused_relator.h"

#include "cue/composite/fused_cue.h"
#include "cue/sim_norm.h"
#include "cue/template_form.h"
#include "kernel/runtime/object_class.h"
#include "tensor/scalar_map.h"

KBS_CLASS(qfr_FusedRelator, kvc_Relator);

// The pairs of parts of two cues.
class qfr_FusedRelator::CueParts {
 public:
  // The shortest of the four sets the count: three relators and weights with cues of 3 and 2 parts
  // give 2. This reads a_ and b_, which must stay declared before count_.
  CueParts(const qfr_FusedRelator& owner, const kvc_Cue& a, const kvc_Cue& b)
      : a_(kbs_as<qfr_FusedCue>(a)),
        b_(kbs_as<qfr_FusedCue>(b)),
        count_(std::min(
            {owner.relatorArr.size(), owner.weightArr.size(), a_.partCount(), b_.partCount()})) {}

  int32_t count() const { return count_; }
  float scoreNext(const kvc_Relator& relator) {
    const int32_t i = next_++;
    return relator.relate(a_.part(i), b_.part(i));
  }

 private:
  const qfr_FusedCue& a_;
  const qfr_FusedCue& b_;
  int32_t count_;
  int32_t next_ = 0;
};

// The same for two templates.
class qfr_FusedRelator::TemplateParts {
 public:
  TemplateParts(const qfr_FusedRelator& owner, const uint32_t* a, int32_t aWords, const uint32_t* b,
                int32_t bWords)
      : a_(a, aWords, qfr_FusedCue::headerWords),
        b_(b, bWords, qfr_FusedCue::headerWords),
        count_(owner.weightArr.size()) {
    krt_require(a_.classId() == qfr_FusedCue::descriptor().id && b_.classId() == a_.classId());
    // Templates are not cut to a common count as cues are: a differing count fails.
    krt_require(a_[qfr_FusedCue::partCountWord] == uint32_t(count_) &&
                b_[qfr_FusedCue::partCountWord] == uint32_t(count_));
    krt_require(count_ <= owner.relatorArr.size());
  }

  int32_t count() const { return count_; }
  float scoreNext(const kvc_Relator& relator) {
    const kvc_TemplateReader a = a_.contained(atA_), b = b_.contained(atB_);
    // There is no table of parts; the length of each part leads to the next, separately for a and
    // b.
    atA_ += a.words();
    atB_ += b.words();
    return relator.relateMem(a.form(), a.words(), b.form(), b.words());
  }

 private:
  kvc_TemplateReader a_;
  kvc_TemplateReader b_;
  int32_t count_;
  int32_t atA_ = qfr_FusedCue::headerWords;
  int32_t atB_ = qfr_FusedCue::headerWords;
};

template <class Parts>
void qfr_FusedRelator::weightedScores(Parts& parts, kbs_FloatArr& out) const {
  // Negative scores are kept here, so the map finds each pair at its own place.
  out.setSize(parts.count());
  for (int32_t i = 0; i < parts.count(); ++i)
    out[i] = parts.scoreNext(relatorArr[i].as<kvc_Relator>()) * weightArr[i];
}

template <class Parts>
float qfr_FusedRelator::fuse(Parts&& parts) const {
  if (const auto* map = scalarMap.asOptional<kts_ScalarMap>()) {
    weightedScores(parts, *similarities_);
    return map->map(*similarities_);
  }
  float sum = 0;
  float weights = 0;
  for (int32_t i = 0; i < parts.count(); ++i) {
    const float score = parts.scoreNext(relatorArr[i].as<kvc_Relator>());
    if (!(score >= 0)) continue;  // NaN counts as missing too
    sum += score * weightArr[i];
    weights += weightArr[i];
  }
  // Weights of missing parts are left out of the divisor: scores 0.8, -1 and 0.4 with weights 2, 1
  // and 1 give 2.0 / 3 = 0.67. With no part left the score is 0.
  return weights > 0 ? sum / weights : 0;
}

float qfr_FusedRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  return fuse(CueParts(*this, a, b));
}

float qfr_FusedRelator::relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                                  int32_t bWords) const {
  return fuse(TemplateParts(*this, a, aWords, b, bWords));
}

void qfr_FusedRelator::similarityVector(const kvc_Cue& a, const kvc_Cue& b,
                                        kbs_FloatArr& out) const {
  CueParts parts(*this, a, b);
  weightedScores(parts, out);
}

void qfr_FusedRelator::clear() {
  relatorArr.clear();
  weightArr.clear();
}

// Version 1.02 also held settings for clustering. They are read and dropped.
static void skipClusterSettings(kbs_FieldIo& io) {
  // The values go nowhere, so one variable serves several fields.
  float threshold = 0;
  int32_t cap = 0;
  qfr_SimNorm norm = qfr_SIM_NORM_MAX;
  io("sim thr =", threshold);
  io("max sim thr =", threshold);
  io("fuse thr =", threshold);
  io("create clusters pairs cap =", cap);
  io("assign clusters pairs cap =", cap);
  io("compare clusters pairs cap =", cap);
  io("compare clusters norm =", norm, qfr_simNormNames);
  io("compare to cluster norm =", norm, qfr_simNormNames);
}

void qfr_FusedRelator::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(103);
  io("relator arr = ", relatorArr);
  io("weight arr = ", weightArr);
  // Version 100 has no such field, and scalarMap stays as it was.
  if (version >= 101) io("scl map = ", scalarMap);
  if (version == 102) skipClusterSettings(io);
}
