// Templates made from the same picture show different people, unless they are nearly identical.
#pragma once

#include <span>

#include "cue/cluster/similarity_graph.h"

class qfr_PictureGroups {
 public:
  // One stamp a template; those with stamp 0 belong to no group.
  explicit qfr_PictureGroups(const krt_TmplArr<uint32_t>& stamps);

  bool samePicture(int32_t i, int32_t j) const {
    return stamps_[i] != 0 && stamps_[i] == stamps_[j];
  }
  bool hasOthers(int32_t i) const { return group(i).size() > 1; }

  // Visits the "rivals" of i, which must not share a cluster with it, in ascending order: the other
  // templates of its picture, except near-identical copies. Within a picture only such copies are
  // neighbours in the graph.
  template <class Visit>
  void forEachRival(int32_t i, const qfr_SimilarityGraph& graph, const Visit& visit) const {
    const std::span<const int32_t> members = group(i);
    if (members.size() < 2) return;
    const qfr_SimilarityGraph::List neighbours = graph[i];
    auto next = neighbours.begin();
    for (const int32_t j : members) {
      while (!next.atEnd() && next->position < j) ++next;
      const bool copy = !next.atEnd() && next->position == j;
      if (j != i && !copy) visit(j);
    }
  }

 private:
  std::span<const int32_t> group(int32_t i) const {
    return {order_.data() + starts_[i], order_.data() + ends_[i]};
  }

  krt_TmplArr<uint32_t> stamps_;
  krt_TmplArr<int32_t> order_;   // the templates that have a stamp, group after group
  krt_TmplArr<int32_t> starts_;  // where each template's group starts in order_
  krt_TmplArr<int32_t> ends_;
};
