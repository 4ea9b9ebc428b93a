#include "cue/cluster/cluster_growth.h"

#include <cfloat>

#include "cue/cluster/first_largest.h"

namespace {

// The clusters that a template may not join, because one of its rivals (picture_groups.h) is in
// them. Only templates with others from their picture have a row.
class BarredClusters {
 public:
  BarredClusters(const qfr_PictureGroups& pictures, const kbs_IntArr& labels)
      : rows_(labels.size()) {
    int32_t clusters = 0, count = 0;
    for (const int32_t label : labels) clusters = std::max(clusters, label + 1);
    for (int32_t i = 0; i < labels.size(); ++i)
      rows_[i] = labels[i] == -1 && pictures.hasOthers(i) ? count++ : -1;
    width_ = (int64_t(clusters) + 31) / 32;
    krt_require(count * width_ <= INT32_MAX);
    bits_.setSize(int32_t(count * width_));
  }
  bool has(int32_t i, int32_t label) const {
    return rows_[i] >= 0 && (bits_[rows_[i] * width_ + label / 32] >> (label % 32) & 1) != 0;
  }
  void add(int32_t i, int32_t label) {
    bits_[rows_[i] * width_ + label / 32] |= uint32_t(1) << (label % 32);
  }

 private:
  krt_TmplArr<int32_t> rows_;
  int64_t width_ = 0;
  krt_TmplArr<uint32_t> bits_;
};

class Growth {
 public:
  Growth(const qfr_SimilarityGraph& graph, const qfr_PictureGroups& pictures, float threshold,
         kbs_IntArr& labels)
      : graph_(graph),
        pictures_(pictures),
        threshold_(threshold),
        labels_(labels),
        barred_(pictures, labels),
        size_(labels.size()),
        order_(size_),
        places_(size_),
        scores_(size_),
        best_(size_) {}

  void run() {
    lineUp();
    for (int32_t u = 0; u < size_; ++u) {
      if (labels_[u] != -1) continue;
      pictures_.forEachRival(u, graph_, [&](int32_t rival) {
        if (labels_[rival] != -1) barred_.add(u, labels_[rival]);
      });
      seekBest(u);
    }
    while (grown_ < size_) {
      const int32_t place = grown_ + qfr_firstLargest(&scores_[grown_], size_ - grown_);
      if (place == size_ || !(scores_[place] > threshold_)) break;
      take(place);
    }
  }

 private:
  // Moves the labelled templates to the front. On equal scores the earlier template wins, so the
  // order in which this leaves the others affects the result.
  void lineUp() {
    for (int32_t i = 0; i < size_; ++i) order_[i] = i;
    for (int32_t i = 0; i < size_; ++i)
      if (labels_[i] != -1) std::swap(order_[grown_++], order_[i]);
    for (int32_t place = 0; place < size_; ++place) places_[order_[place]] = place;
  }

  void seekBest(int32_t u) {
    int32_t best = -1;
    float score = -FLT_MAX;
    for (const auto& neighbour : graph_[u]) {
      const int32_t label = labels_[neighbour.position];
      if (label == -1 || !(neighbour.score > score) || barred_.has(u, label)) continue;
      best = neighbour.position;
      score = neighbour.score;
    }
    best_[u] = best;
    scores_[places_[u]] = score;
  }

  void take(int32_t place) {
    const int32_t u = order_[place], first = order_[grown_];
    const int32_t label = labels_[best_[u]];
    labels_[u] = label;
    std::swap(order_[place], order_[grown_]);
    std::swap(scores_[place], scores_[grown_]);
    places_[first] = place;
    places_[u] = grown_++;

    for (const auto& neighbour : graph_[u]) {
      const int32_t y = neighbour.position;
      float& score = scores_[places_[y]];
      if (neighbour.score > score && !barred_.has(y, label)) {
        score = neighbour.score;
        best_[y] = u;
      }
    }
    pictures_.forEachRival(u, graph_, [&](int32_t rival) {
      if (labels_[rival] != -1) return;
      barred_.add(rival, label);
      if (best_[rival] != -1 && labels_[best_[rival]] == label) seekBest(rival);
    });
  }

  const qfr_SimilarityGraph& graph_;
  const qfr_PictureGroups& pictures_;
  const float threshold_;
  kbs_IntArr& labels_;
  BarredClusters barred_;
  const int32_t size_;
  int32_t grown_ = 0;  // how many have a label
  krt_TmplArr<int32_t> order_;
  krt_TmplArr<int32_t> places_;  // of each template in the order
  krt_TmplArr<float> scores_;    // by place: how alike the template is to its best neighbour
  krt_TmplArr<int32_t> best_;    // that neighbour
};

}  // namespace

void qfr_growClusters(const qfr_SimilarityGraph& graph, const qfr_PictureGroups& pictures,
                      float threshold, kbs_IntArr& labels) {
  Growth(graph, pictures, threshold, labels).run();
}
