// Judging many windows at once, one in each lane. Every lane does its float operations in
// the order of the plain loop.
//
// A cascade goes stage by stage over a list of the windows that are still undecided, and the list
// is packed after each stage. So the lanes stay full however few windows survive, and no branch
// depends on a single window's fate.
#pragma once

#include <algorithm>
#include <utility>

#include "kernel/runtime/round_lanes.h"
#include "kernel/runtime/wide.h"
#include "patchfeature/feature/turnable_feature.h"

// The vector whose lane i holds laneValue(i).
template <class Vector, class LaneValue>
KRT_INLINE Vector qpf_fromLanes(const LaneValue& laneValue) {
  return [&]<size_t... lane>(std::index_sequence<lane...>) KRT_INLINE_LAMBDA {
    return Vector{laneValue(lane)...};
  }
  (std::make_index_sequence<sizeof(Vector) / sizeof(uint32_t)>());
}

// The low 16 bits of krt_roundToInt32, with their sign.
template <class L>
KRT_INLINE typename L::Ints qpf_roundedToWords(const typename L::Floats& values) {
  typename L::Ints rounded;
  krt_roundLanes(values, rounded);
  return typename L::Ints(typename L::Bits(rounded) << 16) >> 16;
}

// The entries of a table; bins beyond its ends take the first or the last.
template <class Vector, class Entry, class Ints>
KRT_INLINE Vector qpf_lookUp(const Entry* table, int32_t tableSize, Ints bins) {
  const Ints last = Ints{} + (tableSize - 1);
  bins = bins > last ? last : bins;
  bins = bins < 0 ? Ints{} : bins;
  return qpf_fromLanes<Vector>([&](size_t lane)
                                   KRT_INLINE_LAMBDA { return table[uint32_t(bins[lane])]; });
}

// One register full of windows. Where they are neighbours, each corner of a rectangle is one load.
template <class L, class Sums, bool neighbours>
struct qpf_WindowGroup {
  using Bits = typename L::Bits;

  const uint32_t* windows[neighbours ? 1 : L::count];
  typename L::Floats invDevs;
  Sums sums;     // of the activations so far
  Sums margins;  // of the stages so far

  KRT_INLINE Bits rectSums(ptrdiff_t upperLeft, ptrdiff_t upperRight, ptrdiff_t lowerLeft,
                           ptrdiff_t lowerRight) const {
    if constexpr (neighbours) {
      const uint32_t* window = windows[0];
      return krt_load<Bits>(window + upperLeft) - krt_load<Bits>(window + upperRight) -
             krt_load<Bits>(window + lowerLeft) + krt_load<Bits>(window + lowerRight);
    } else {
      return qpf_fromLanes<Bits>([&](size_t lane) KRT_INLINE_LAMBDA {
        const uint32_t* window = windows[lane];
        return window[upperLeft] - window[upperRight] - window[lowerLeft] + window[lowerRight];
      });
    }
  }
};

// The undecided windows of a part of a list. Sums is the vector type in which the cascade adds.
template <class L, class Sums>
class qpf_Survivors {
 public:
  static constexpr int32_t capacity = 1024;

  KRT_INLINE qpf_Survivors(const qpf_WindowList& list, int32_t first, float* activities)
      : list_(list), activities_(activities) {
    int32_t count = 0;
    for (int32_t i = 0, end = std::min(capacity, list.count - first); i < end; ++i) {
      indices_[count] = first + i;
      count += list.invDevs[first + i] != 0;
    }
    count_ = count;
    std::fill_n(sums_, count + L::count, 0u);
    std::fill_n(margins_, count + L::count, 0u);
  }

  bool any() const { return count_ > 0; }

  // judge(qpf_WindowGroup&) adds the stage to the group's sums and returns the lanes that fail it.
  template <class Judge>
  KRT_INLINE void runStage(int32_t stage, const Judge& judge) {
    // Spare lanes judge the last window again, so that they read nothing else.
    krt_store(indices_ + count_, typename L::Ints{} + indices_[count_ - 1]);
    for (int32_t first = 0; first < count_; first += L::count) {
      if (areNeighbours(first))
        judgeGroup<true>(first, judge);
      else
        judgeGroup<false>(first, judge);
    }
    dropFailed(qpf_rejectedAt(stage));
  }

  // The windows that are left get activityOf(their margins).
  template <class Margin, class ActivityOf>
  KRT_INLINE void accept(const ActivityOf& activityOf) {
    for (int32_t i = 0; i < count_; ++i)
      activities_[indices_[i]] = activityOf(krt_load<Margin>(margins_ + i));
  }

 private:
  // Whether a register full of windows follow each other both in the list and in the picture.
  KRT_INLINE bool areNeighbours(int32_t first) const {
    const int32_t last = first + L::count - 1;
    if (last >= count_ || indices_[last] - indices_[first] != last - first) return false;
    const int32_t* corners = list_.corners + indices_[first];
    int32_t gaps = 0;
    for (int32_t lane = 0; lane < L::count; ++lane) gaps |= corners[lane] - corners[0] - lane;
    return gaps == 0;
  }

  template <bool neighbours, class Judge>
  KRT_INLINE void judgeGroup(int32_t first, const Judge& judge) {
    using Floats = typename L::Floats;
    const int32_t* indices = indices_ + first;
    qpf_WindowGroup<L, Sums, neighbours> group;
    for (size_t lane = 0; lane < std::size(group.windows); ++lane)
      group.windows[lane] = list_.integral + list_.corners[indices[lane]];
    const auto invDevOf = [&](size_t lane)
                              KRT_INLINE_LAMBDA { return list_.invDevs[indices[lane]]; };
    group.invDevs =
        neighbours ? krt_load<Floats>(list_.invDevs + indices[0]) : qpf_fromLanes<Floats>(invDevOf);
    group.sums = krt_load<Sums>(sums_ + first);
    group.margins = krt_load<Sums>(margins_ + first);
    krt_store(failed_ + first, judge(group));
    krt_store(sums_ + first, group.sums);
    krt_store(margins_ + first, group.margins);
  }

  // Every window gets the rejection; those that go on get another activity later.
  KRT_INLINE void dropFailed(float rejection) {
    int32_t kept = 0;
    for (int32_t i = 0, end = count_; i < end; ++i) {
      activities_[indices_[i]] = rejection;
      indices_[kept] = indices_[i];
      sums_[kept] = sums_[i];
      margins_[kept] = margins_[i];
      kept += failed_[i] + 1;
    }
    count_ = kept;
  }

  const qpf_WindowList list_;
  float* activities_;
  int32_t count_;
  int32_t indices_[capacity + L::count];
  uint32_t sums_[capacity + L::count];
  uint32_t margins_[capacity + L::count];
  int32_t failed_[capacity + L::count];  // -1 or 0
};

// Calls cascade(L, qpf_Survivors&) for the parts of the list that have windows to be judged. Sum is
// the type in which the cascade adds.
template <class Sum, class Cascade>
void qpf_judgeInLanes(const qpf_WindowList& list, float* activities, const Cascade& cascade) {
  krt_wide<krt_SSE42, krt_AVX2>([=]<class L>(L lanes) KRT_INLINE_LAMBDA {
    using Survivors = qpf_Survivors<L, krt_Vector<Sum, L::count>>;
    for (int64_t first = 0; first < list.count; first += Survivors::capacity) {
      Survivors windows(list, int32_t(first), activities);
      if (windows.any()) cascade(lanes, windows);
    }
  });
}
