// Which templates of a set are alike: for each its neighbours, in the order of their positions,
// with the scores.
#pragma once

#include "kernel/basic/tmpl_arr.h"

class qfr_SimilarityGraph {
 public:
  struct Neighbour {
    int32_t position;
    float score;
  };

  // Iterates over a template's earlier and later neighbours, which are stored in separate arrays.
  class List {
   public:
    class Iterator {
     public:
      Iterator(const Neighbour* at, const List& list) : at_(at), list_(list) { hop(); }
      const Neighbour& operator*() const { return *at_; }
      const Neighbour* operator->() const { return at_; }
      Iterator& operator++() {
        ++at_;
        hop();
        return *this;
      }
      bool atEnd() const { return at_ == list_.laterEnd_; }
      friend bool operator!=(const Iterator& a, const Iterator& b) { return a.at_ != b.at_; }

     private:
      void hop() {
        if (at_ == list_.earlierEnd_) at_ = list_.later_;
      }
      const Neighbour* at_;
      const List& list_;
    };

    List(const Neighbour* earlier, const Neighbour* earlierEnd, const Neighbour* later,
         const Neighbour* laterEnd)
        : earlier_(earlier), earlierEnd_(earlierEnd), later_(later), laterEnd_(laterEnd) {}
    Iterator begin() const { return {earlier_, *this}; }
    Iterator end() const { return {laterEnd_, *this}; }
    bool empty() const { return earlier_ == earlierEnd_ && later_ == laterEnd_; }

   private:
    const Neighbour* earlier_;
    const Neighbour* earlierEnd_;
    const Neighbour* later_;
    const Neighbour* laterEnd_;
  };

  // `later(i, out)` writes the neighbours with positions above i and returns their end. It is
  // called once for each i, in order.
  template <class Later>
  qfr_SimilarityGraph(int32_t size, const Later& later) : later_(size) {
    constexpr int32_t blockSize = 1 << 20;
    Neighbour* next = nullptr;
    int64_t room = 0;
    for (int32_t i = 0; i < size; ++i) {
      if (room < size - i) {
        blocks_.resize(blocks_.size() + 1);
        krt_TmplArr<Neighbour>& block = blocks_[blocks_.size() - 1];
        block.setSize(std::max(size, blockSize));
        next = block.data();
        room = block.size();
      }
      Neighbour* const end = later(i, next);
      later_[i] = {next, end};
      room -= end - next;
      next = end;
    }
    findEarlier();
  }

  List operator[](int32_t i) const {
    return {earlier_.data() + starts_[i], earlier_.data() + starts_[i + 1], later_[i].begin,
            later_[i].end};
  }

 private:
  struct Row {
    const Neighbour* begin;
    const Neighbour* end;
  };

  void findEarlier();

  // The later neighbours lie in large blocks: one growing array would be copied again and again.
  krt_TmplArr<krt_TmplArr<Neighbour>> blocks_;
  krt_TmplArr<Row> later_;
  krt_TmplArr<Neighbour> earlier_;  // the earlier neighbours, template after template
  krt_TmplArr<int32_t> starts_;     // where each template's neighbours start in earlier_
};
