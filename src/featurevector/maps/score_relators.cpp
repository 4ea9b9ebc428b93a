/*
 * Scores cues either by reducing a pair's similarity vector to one number or by comparing a probe
 * with a whole collection. The collection variant gathers the raw scores first and then lets an
 * optional normaliser adjust them in place.
 */
#include "featurevector/maps/score_relators.h"

#include "cue/cue.h"
#include "featurevector/maps/sim_normers.h"
#include "kernel/runtime/object_class.h"
#include "tensor/scalar_map.h"

KBS_CLASS(qfs_ScalarMapRelator, kvc_Relator);
KBS_CLASS(qfs_RelatorSimNormerArrRelator, kvc_ArrRelator);

float qfs_ScalarMapRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  a.similarityVector(b, *similarities_);
  if (!scalarMap) return similarities_->sum();
  // A map result of 0.5 becomes 0.75. Nothing is clamped, so results beyond -1 to 1 leave the
  // range 0 to 1.
  return float((double(scalarMap.as<kts_ScalarMap>().map(*similarities_)) + 1) * 0.5);
}

void qfs_ScalarMapRelator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("scalar map = ", scalarMap);
}

void qfs_RelatorSimNormerArrRelator::relateArr(const kvc_Cue& probe,
                                               const kbs_ObjectCollection& cues,
                                               kbs_FloatArr& scores) const {
  if (const auto* inner = relator.asOptional<kvc_Relator>()) {
    scores.setSize(cues.size());
    for (int32_t i = 0; i < scores.size(); ++i)
      scores[i] = inner->relate(probe, cues.elementAs<kvc_Cue>(cues.idAt(i)));
  } else {
    kvc_ArrRelator::relateArr(probe, cues, scores);
  }
  // This has to wait until the scores are complete, because a normaliser may derive its shift or
  // factor from the whole set.
  if (simNormer) simNormer.as<qfs_SimNormer>().normalize(scores);
}

void qfs_RelatorSimNormerArrRelator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("relator =    ", relator);
  io("sim normer = ", simNormer);
}
