// The scores between two groups of cues, and between one cue and a group. `score(a, b)` scores two
// cues.
#pragma once

#include "cue/cue_scorer.h"
#include "cue/sim_norm.h"
#include "kernel/basic/random.h"

// Groups with `pairsCap` pairs or more are judged by that many random pairs, the same ones each
// time; -1 takes all pairs.
template <class Score>
float qfr_compareClusters(const kvc_CueList& a, const kvc_CueList& b, int32_t pairsCap,
                          qfr_SimNorm norm, const Score& score) {
  const int64_t pairs = int64_t(a.size()) * b.size();
  if (pairs == 0) return 0;
  qfr_SimNormSum sum;
  if (pairsCap == -1 || pairs < pairsCap) {
    for (int32_t i = 0; i < a.size(); ++i)
      for (int32_t j = 0; j < b.size(); ++j) sum.add(score(a[i], b[j]));
    return sum.value(norm);
  }
  const auto draw = [](uint32_t random, int32_t size) {
    return int32_t(int64_t(size) * random / 2147483647);
  };
  uint32_t seed = 0;
  for (int32_t n = 0; n < pairsCap; ++n) {
    const uint32_t forA = kbs_nextRandom(seed);
    seed = kbs_nextRandom(forA);
    sum.add(score(a[draw(forA, a.size())], b[draw(seed, b.size())]));
  }
  return sum.value(norm);
}

template <class Score>
float qfr_compareToCluster(const kvc_Cue& probe, const kvc_CueList& cluster, qfr_SimNorm norm,
                           const Score& score) {
  qfr_SimNormSum sum;
  for (int32_t i = 0; i < cluster.size(); ++i) sum.add(score(probe, cluster[i]));
  return sum.value(norm);
}
