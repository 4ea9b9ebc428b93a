// Which templates of a set are alike: for each its neighbours, in the order of their positions, with
// the scores.
#pragma once

#include <span>

#include "kernel/basic/tmpl_arr.h"

class qfr_SimilarityGraph {
 public:
  struct Neighbour {
    int32_t position;
    float score;
  };

  // `neighbours(i, out)` writes those behind template i, at most as many as there are, and returns
  // the end. It is called once for each i, in order.
  template <class Neighbours>
  qfr_SimilarityGraph(int32_t size, const Neighbours& neighbours) {
    krt_TmplArr<krt_TmplArr<Neighbour>> later(size);
    krt_TmplArr<Neighbour> row(size);
    for (int32_t i = 0; i < size; ++i) {
      const Neighbour* end = neighbours(i, row.data());
      later[i].setSize(int32_t(end - row.data()));
      std::copy_n(row.data(), later[i].size(), later[i].data());
    }
    join(later);
  }

  int32_t size() const { return starts_.size() - 1; }
  std::span<const Neighbour> operator[](int32_t i) const {
    return {edges_.data() + starts_[i], edges_.data() + starts_[i + 1]};
  }

 private:
  void join(krt_TmplArr<krt_TmplArr<Neighbour>>& later);

  krt_TmplArr<int32_t> starts_;
  krt_TmplArr<Neighbour> edges_;
};
