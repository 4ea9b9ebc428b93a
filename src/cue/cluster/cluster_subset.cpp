/*
 * Chooses members greedily: scoring all pairs finds the first, and each later choice needs just
 * one new score for each remaining candidate. `order` and `scores` are kept parallel, with the
 * chosen members in front and the candidates behind them.
 */
#include "cue/cluster/cluster_subset.h"

#include <cfloat>

#include "cue/cue_scorer.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_arr.h"

// The index from `from` on whose score is closest to the mean; `from` if no distance is finite.
static int32_t mostTypical(const kbs_FloatArr& scores, int32_t from) {
  // The sum runs over the whole array, which works only because the entries before `from` are 0.
  // Scores of 0, 0.5, 0.7 and 0.9 with `from` 1 give 2.1 / 3 = 0.7, so index 2 is chosen.
  const float mean = scores.sum() / float(scores.size() - from);
  int32_t best = from;
  float least = FLT_MAX;
  for (int32_t p = from; p < scores.size(); ++p) {
    const float distance = (scores[p] - mean) * (scores[p] - mean);
    if (distance < least) {
      least = distance;
      best = p;
    }
  }
  return best;
}

int32_t qfr_selectSubSet(const kbs_ObjectArr& cueArr, const kvc_Relator& relator, int32_t count,
                         kbs_IntArr& indices) {
  const kvc_CueList cues(cueArr);
  const int32_t size = cues.size();
  // An empty cluster always ends here, so the code below can rely on a first element.
  if (count >= size || count < 1) {
    indices.setSize(count < 1 ? 0 : size);
    indices.setIndexSequence(kbs_ASCENDING);
    return indices.size();
  }

  const kvc_CueScorer score(relator, cues.external());
  kbs_FloatArr scores(size);
  for (int32_t i = 0; i < size; ++i)
    for (int32_t j = i + 1; j < size; ++j) {
      const float s = score(cues[i], cues[j]);
      scores[i] += s * s;
      scores[j] += s * s;
    }
  // The chosen ones stand first; their scores are 0, so that they don't count in the mean.
  kbs_IntArr order(size);
  order.setIndexSequence(kbs_ASCENDING);
  std::swap(order[0], order[scores.maxIndex()]);
  if (count > 1) {
    scores[0] = 0;
    for (int32_t p = 1; p < size; ++p) scores[p] = score(cues[order[0]], cues[order[p]]);
  }
  for (int32_t chosen = 1; chosen < count; ++chosen) {
    const int32_t next = mostTypical(scores, chosen);
    // The candidate at `chosen` makes room by moving to `next`, and its score must move with it.
    scores[next] = scores[chosen];
    scores[chosen] = 0;
    std::swap(order[next], order[chosen]);
    for (int32_t p = chosen + 1; p < size; ++p) {
      const float s = score(cues[order[chosen]], cues[order[p]]);
      if (s > scores[p]) scores[p] = s;
    }
  }
  indices.subArray(order, 0, count);
  return count;
}
