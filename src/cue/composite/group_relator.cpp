/*
 * Compares cues of which either may be a group, nested groups included. Groups are opened one
 * level at a time until two single cues meet, which go to the sub relator; on the way back the
 * scores of each level are combined by the chosen rule.
 */
#include "cue/composite/group_relator.h"

#include <cfloat>
#include <cmath>

#include "cue/composite/group_cue.h"
#include "cue/optional_relator.h"
#include "kernel/basic/float_arr.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfr_GroupRelator, kvc_Relator);

namespace {

// A sum that is not positive gives 0, as does an empty array: 0.9 and -0.3 give 0.3, but 0.3 and
// -0.9 give 0.
float average(const kbs_FloatArr& scores) {
  float sum = 0;
  for (const float score : scores) sum += score;
  return sum > 0 ? sum / float(scores.size()) : 0;
}

float averageOfPresent(const kbs_FloatArr& scores) {
  float sum = 0;
  int32_t count = 0;
  for (const float score : scores) {
    if (!(score >= 0)) continue;
    sum += score;
    ++count;
  }
  // With nothing present, -1 lets an enclosing group skip this one as missing too.
  return count > 0 ? sum / float(count) : -1;
}

float rootMeanSquare(const kbs_FloatArr& scores) {
  float sum = 0;
  for (const float score : scores) sum += score * score;
  return sum > 0 ? float(std::sqrt(double(sum) / scores.size())) : 0;
}

float rootMeanCube(const kbs_FloatArr& scores) {
  constexpr double aboutAThird = 0.3333;  // exactly 1/3 would change the scores
  float sum = 0;
  for (const float score : scores) sum = float(sum + std::pow(double(score), 3.0));
  return sum > 0 ? float(std::pow(double(sum / float(scores.size())), aboutAThird)) : 0;
}

float maximum(const kbs_FloatArr& scores) {
  float best = -FLT_MAX;
  for (const float score : scores) best = std::max(best, score);
  return scores.size() > 0 ? best : 0;
}

}  // namespace

float qfr_GroupRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  const auto* groupA = kbs_maybe<qfr_GroupCue>(&a);
  const auto* group = groupA ? groupA : kbs_maybe<qfr_GroupCue>(&b);
  if (!group) return kvc_relateWith(subRelator, a, b);

  kbs_FloatArr scores(group->size());
  // The first cue is opened before the second: groups of 2 and 3 members combine three scores
  // twice, and then those two results.
  for (int32_t i = 0; i < scores.size(); ++i)
    scores[i] = groupA ? relate(group->element(i), b) : relate(a, group->element(i));
  return combine(scores);
}

float qfr_GroupRelator::combine(const kbs_FloatArr& scores) const {
  // Squaring would turn a -1 for missing into 1. The maximum needs no case of its own, as a
  // negative score loses to any present one.
  krt_require(!negSimHandling || simType == qfr_GS_AVG || simType == qfr_GS_MAX);
  switch (simType) {
    case qfr_GS_AVG:
      return negSimHandling ? averageOfPresent(scores) : average(scores);
    case qfr_GS_RMS:
      return rootMeanSquare(scores);
    case qfr_GS_RMC:
      return rootMeanCube(scores);
    case qfr_GS_MAX:
      return maximum(scores);
    case qfr_GS_MED:
      return scores.quantile(0.5f);
  }
  krt_fatal();
}

void qfr_GroupRelator::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("sim type = ", simType, qfr_groupSimTypeNames);
  if (version >= 101) {
    io("neg sim handling = ", negSimHandling);
  } else {
    // Version 100 has this number in place of the flag, and negSimHandling stays as it was.
    int32_t unused = 0;
    io("sub dim =", unused);
  }
  io("sub relator = ", subRelator);
}
