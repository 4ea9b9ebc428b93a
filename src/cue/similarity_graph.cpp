/*
 * Turns lists that name each pair once, at its earlier template, into one array that has it at
 * both ends. Counting comes first, as it fixes where each template's range starts.
 */
#include "cue/similarity_graph.h"

void qfr_SimilarityGraph::join(krt_TmplArr<krt_TmplArr<Neighbour>>& later) {
  const int32_t size = later.size();
  krt_TmplArr<int32_t> counts(size);
  int64_t total = 0;
  for (int32_t i = 0; i < size; ++i) {
    counts[i] += later[i].size();
    for (const Neighbour& edge : later[i]) ++counts[edge.position];
    total += 2 * int64_t(later[i].size());
  }
  krt_require(total <= INT32_MAX);
  edges_.setSize(int32_t(total));
  starts_.setSize(size + 1);
  // Pairs 0-1 and 0-2 among three templates give counts 2, 1, 1 and starts 0, 2, 3, 4.
  for (int32_t i = 0; i < size; ++i) starts_[i + 1] = starts_[i] + counts[i];

  // When the turn comes to a template, all those before it have entered themselves already.
  krt_TmplArr<int32_t> ends = starts_;
  for (int32_t i = 0; i < size; ++i) {
    for (const Neighbour& edge : later[i]) {
      edges_[ends[i]++] = edge;
      edges_[ends[edge.position]++] = {i, edge.score};
    }
    later[i].clearArr();
  }
}
