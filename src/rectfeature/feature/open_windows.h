// The windows of a row that a staged classifier hasn't decided yet, each with its running sum.
// Taking all of them through one stage before the next leaves no branch to mispredict, and a
// stage's data stays in registers.
#pragma once

#include "rectfeature/feature/feature.h"

class krf_OpenWindows {
 public:
  struct Verdict {
    float sum;
    bool staysOpen;
    float score;  // counts only if the window doesn't stay open
  };

  // `scores` has one place for each of the windows.
  krf_OpenWindows(std::span<const int32_t> xs, float initialSum, float* scores)
      : count_(xs.size()), scores_(scores) {
    krt_require(count_ <= krf_WindowRow::maxWindows);
    for (size_t i = 0; i < count_; ++i) {
      xs_[i] = xs[i];
      places_[i] = int32_t(i);
      sums_[i] = initialSum;
    }
  }

  bool empty() const { return count_ == 0; }
  std::span<const int32_t> xs() const { return {xs_, count_}; }

  // judge(i, sum) gives the Verdict on the window at xs()[i].
  template <class Judge>
  void passStage(Judge judge) {
    const size_t count = count_;
    size_t kept = 0;
    for (size_t i = 0; i < count; ++i) {
      const Verdict verdict = judge(i, sums_[i]);
      const int32_t place = places_[i];
      scores_[place] = verdict.score;
      xs_[kept] = xs_[i];
      places_[kept] = place;
      sums_[kept] = verdict.sum;
      kept += verdict.staysOpen;
    }
    count_ = kept;
  }

  // The windows that are still open get scoreOf(sum).
  template <class ScoreOf>
  void finish(ScoreOf scoreOf) {
    for (size_t i = 0; i < count_; ++i) scores_[places_[i]] = scoreOf(sums_[i]);
  }

 private:
  int32_t xs_[krf_WindowRow::maxWindows];
  int32_t places_[krf_WindowRow::maxWindows];
  float sums_[krf_WindowRow::maxWindows];
  size_t count_;
  float* scores_;
};
