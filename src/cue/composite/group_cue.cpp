/*
 * Scores a group by the best similarity over the pairs of members. The search starts from 0, so an
 * empty group or only negative scores give 0.
 */
#include "cue/composite/group_cue.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qfr_GroupCue, kvc_CueCollection);

float qfr_GroupCue::similarity(const kvc_Cue& other) const {
  const auto* group = kbs_maybe<qfr_GroupCue>(&other);
  const int32_t partners = group ? group->size() : 1;
  float best = 0;
  for (int32_t i = 0; i < size(); ++i)
    for (int32_t j = 0; j < partners; ++j)
      best = std::max(best, element(i).similarity(group ? group->element(j) : other));
  return best;
}

void qfr_GroupCue::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("cue arr = ", cueArr);
}
