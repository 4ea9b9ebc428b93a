#include "cue/cluster/similarity_graph.h"

// Enters each template into the lists of its later neighbours. Where these are long, that is done
// for a few at a time, since writing to thousands of places in turn would miss the caches at every
// step.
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

  if (total == 0) return;
  // So many that going through all rows again costs no more than the neighbours do.
  const int64_t together = std::max<int64_t>(64, int64_t(size) * size / total);
  krt_TmplArr<Row> left = later_;
  for (int64_t first = 0; first < size; first += together) {
    const int32_t last = int32_t(std::min<int64_t>(size, first + together));
    for (int32_t i = 0; i < last; ++i)
      for (Row& row = left[i]; row.begin != row.end && row.begin->position < last; ++row.begin)
        earlier_[ends[row.begin->position]++] = {i, row.begin->score};
  }
}
