#include "cue/maker/twin_arr_relator.h"

#include "cue/cue.h"
#include "featurevector/maps/sim_normers.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfh_TwinArrRelator, kvc_ArrRelator);

static const kvc_Cue& cueAt(const kbs_ObjectCollection& cues, int32_t position) {
  return cues.elementAs<kvc_Cue>(cues.idAt(position));
}

void qfh_TwinArrRelator::relateArr(const kvc_Cue& probe, const kbs_ObjectCollection& cues,
                                   kbs_FloatArr& scores) const {
  firstScores(probe, cues, scores);
  if (firstNormer) firstNormer.as<qfs_SimNormer>().normalize(scores);

  const auto& relator = secondRelator.as<kvc_Relator>();
  for (int32_t i = 0; i < scores.size(); ++i) {
    scores[i] = fusion.fuse(scores[i], [&] {
      const float second = relator.relate(probe, cueAt(cues, i));
      return second >= 0 ? std::optional(second) : std::nullopt;
    });
  }
  if (secondNormer) secondNormer.as<qfs_SimNormer>().normalize(scores);
}

void qfh_TwinArrRelator::firstScores(const kvc_Cue& probe, const kbs_ObjectCollection& cues,
                                     kbs_FloatArr& scores) const {
  scores.setSize(cues.size());
  const auto* relator = kbs_maybe<kvc_Relator>(firstRelator.object.get());
  if (!relator) return firstRelator.as<kvc_ArrRelator>().relateArr(probe, cues, scores);
  for (int32_t i = 0; i < scores.size(); ++i) scores[i] = relator->relate(probe, cueAt(cues, i));
}

void qfh_TwinArrRelator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("rel 1 ref =        ", firstRelator);
  io("sim normer 1 ref = ", firstNormer);
  io("rel 2 ref =        ", secondRelator);
  io("sim normer 2 ref = ", secondNormer);
  fusion.fields(io, 19, 19);
}
