#include "cue/cluster/similarity_graph.h"

// Enters each template into the lists of its later neighbours. That is done for a few lists at a
// time, since writing to thousands of places in turn would miss the caches at every step.
void qfr_SimilarityGraph::findEarlier() {
  const int32_t size = later_.size();
  krt_TmplArr<int32_t> ends(size);
  int64_t total = 0;
  for (const Row& row : later_) {
    for (const Neighbour* edge = row.begin; edge != row.end; ++edge) ++ends[edge->position];
    total += row.end - row.begin;
  }
  krt_require(total <= INT32_MAX);
  earlier_.setSize(int32_t(total));
  starts_.setSize(size + 1);
  for (int32_t i = 0; i < size; ++i) {
    starts_[i + 1] = starts_[i] + ends[i];
    ends[i] = starts_[i];
  }

  constexpr int32_t together = 64;
  krt_TmplArr<Row> left = later_;
  for (int32_t first = 0; first < size; first += together) {
    const int32_t last = std::min(size, first + together);
    for (int32_t i = 0; i < last; ++i)
      for (Row& row = left[i]; row.begin != row.end && row.begin->position < last; ++row.begin)
        earlier_[ends[row.begin->position]++] = {i, row.begin->score};
  }
}
