/*
 * Ranks landmark scores and cuts the ranking to the nodes worth keeping, or condenses the scores
 * into one confidence. Both selections share a descending sort, so they keep a prefix of it. Its
 * entries are node indices, which also pick the matching points.
 */
#include "detector/best_half.h"

#include <algorithm>
#include <numeric>

static kbs_IntArr ranked(const kbs_FloatArr& scores) {
  kbs_FloatArr sorted;
  return sorted.sortIndexed(scores, kbs_DESCENDING);
}

kbs_IntArr qde_bestHalf(const kbs_FloatArr& scores) {
  kbs_IntArr ranking = ranked(scores);
  // Half rounds down: of 5 scores at least 2 stay, whatever their sign.
  int32_t kept = scores.size() / 2;
  while (kept < scores.size() && scores[ranking[kept]] >= 0) ++kept;
  ranking.resize(kept);
  return ranking;
}

kbs_IntArr qde_bestHalfAboveZero(const kbs_FloatArr& scores) {
  kbs_IntArr ranking = ranked(scores);
  ranking.resize(std::max(scores.countGreater(0), scores.size() / 2));
  return ranking;
}

kge_Cluster2D qde_selectPoints(const kge_Cluster2D& points, const kbs_IntArr& indices) {
  kge_Cluster2D selected;
  selected.setSize(indices.size());
  for (int32_t i = 0; i < indices.size(); ++i) selected[i] = points[indices[i]];
  return selected;
}

float qde_foundNodesConfidence(const kbs_FloatArr& scores) {
  kbs_IntArr nodeOrder;
  nodeOrder.setSize(scores.size());
  std::iota(nodeOrder.begin(), nodeOrder.end(), 0);
  return qde_foundNodesConfidence(scores, nodeOrder);
}

float qde_foundNodesConfidence(const kbs_FloatArr& scores, const kbs_IntArr& ranking) {
  int32_t found = 0;
  float sum = 0;
  for (const int32_t node : ranking) {
    // The negated test also skips NaN.
    if (!(scores[node] >= 0)) continue;
    ++found;
    sum += scores[node];
  }
  if (found == 0) return 0;
  const float mean = sum / float(found);
  // Scores 0.5, 0.7 and -1 give found 2, mean 0.6 and (2 - 0.4) / 3, about 0.53.
  return float((found - (1.0 - mean)) / scores.size());
}
