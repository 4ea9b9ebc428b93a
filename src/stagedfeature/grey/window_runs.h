// A set of windows, packed for vector code. A window is named by the index of its corner in the
// integral images, so a run of neighbouring windows finds its entries with one load.
#pragma once

#include <bit>
#include <span>

#include "kernel/basic/tmpl_arr.h"

class qlf_WindowRuns {
 public:
  struct Run {
    int32_t first;   // After `add` and `regroup` this window is alive.
    uint32_t alive;  // Bit i stands for window first + i.
  };

  // Becomes empty. From now on a run spans `lanes` windows, and at most `room` runs are added.
  void reset(int32_t lanes, int32_t room) {
    runs_.setSize(room);
    lanes_ = lanes;
    rewind();
  }
  void assign(const qlf_WindowRuns& other) {
    reset(other.lanes_, other.size_);
    std::copy_n(other.runs().data(), other.runs().size(), runs_.data());
    size_ = other.size_;
    reached_ = other.reached_;
  }

  int32_t lanes() const { return lanes_; }
  bool isEmpty() const { return size_ == 0; }
  std::span<Run> runs() { return {runs_.data(), size_t(size_)}; }
  std::span<const Run> runs() const { return {runs_.data(), size_t(size_)}; }

  // Adds up to `lanes` neighbours that lie beyond all windows of the set. The last run takes over
  // those that it reaches, so runs never overlap and few lanes are idle.
  void add(int32_t first, uint32_t alive) {
    if (first < reached_) {
      const int32_t taken = reached_ - first;
      const uint32_t withinReach = alive & ((1u << taken) - 1);
      runs_[size_ - 1].alive |= withinReach << lanes_ >> taken;
      alive ^= withinReach;
    }
    if (alive == 0) return;
    const int32_t idle = std::countr_zero(alive);
    runs_[size_++] = {first + idle, alive >> idle};
    reached_ = first + idle + lanes_;
  }

  // Packs the set again after bits of its runs were cleared.
  void regroup() {
    const std::span<const Run> old = runs();
    rewind();
    for (const Run run : old) add(run.first, run.alive);
  }

  template <class Visit>
  void forEach(const Visit& visit) const {
    for (const Run run : runs())
      for (uint32_t rest = run.alive; rest != 0; rest &= rest - 1)
        visit(run.first + std::countr_zero(rest));
  }

  template <class Test>
  void keepIf(const Test& test) {
    for (Run& run : runs())
      for (int32_t lane = 0; lane < lanes_; ++lane)
        if (!test(run.first + lane)) run.alive &= ~(1u << lane);
    regroup();
  }

 private:
  void rewind() { size_ = reached_ = 0; }

  krt_TmplArr<Run> runs_;
  int32_t size_ = 0;
  int32_t lanes_ = 0;
  int32_t reached_ = 0;  // the first window beyond the last run
};

// The same kind of set as one bit for each window, to be filled in any order.
class qlf_WindowMarks {
 public:
  void reset(int32_t windows) {
    words_.setSize(windows / wordBits + 1);
    words_.fill(0);
  }
  void insert(int32_t window) { words_[window / wordBits] |= 1u << window % wordBits; }
  bool contains(int32_t window) const { return words_[window / wordBits] >> window % wordBits & 1; }

  void addTo(qlf_WindowRuns& runs) const {
    const int32_t lanes = runs.lanes();
    for (int32_t i = 0; i < words_.size(); ++i) {
      int32_t first = i * wordBits;
      for (uint32_t rest = words_[i]; rest != 0; rest >>= lanes, first += lanes)
        runs.add(first, rest & ((1u << lanes) - 1));
    }
  }

 private:
  static constexpr int32_t wordBits = 32;
  krt_TmplArr<uint32_t> words_;
};
