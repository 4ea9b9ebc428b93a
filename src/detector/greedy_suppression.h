// Greedy non-maximum suppression and grouping, in place. In each round the strongest window that
// is left absorbs those that overlap it, until none is left.
//
// The callers keep the windows; these functions know them only by their places. `swap(i, j)`
// exchanges two windows, and `absorbs(leader, other)` tells whether `other` goes to the leader. It
// must answer false, and change nothing, unless `reach(leader)` and `reach(other)` touch.
//
// The plain loops define the results, down to the order that the swaps leave, which decides later
// ties. They are quadratic, so a long list takes the same steps with a qde_WindowIndex, which only
// skips the places where nothing would happen.
#pragma once

#include <cstdint>
#include <limits>

#include "detector/window_index.h"
#include "kernel/basic/int_arr.h"

// Below this many windows the plain loops are quick, even when every window is a leader.
inline constexpr int32_t qde_LONG_WINDOW_LIST = 512;

// The first of the strongest among the places from `begin` to `end` - 1. NaN never wins.
template <class Activity>
int32_t qde_strongestPlace(int32_t begin, int32_t end, const Activity& activity) {
  int32_t strongest = begin;
  float best = std::numeric_limits<float>::lowest();
  for (int32_t i = begin; i < end; ++i) {
    if (activity(i) > best) {
      best = activity(i);
      strongest = i;
    }
  }
  return strongest;
}

template <class Activity, class Swap, class Absorbs>
int32_t qde_suppressPlainly(int32_t count, const Activity& activity, const Swap& swap,
                            const Absorbs& absorbs) {
  for (int32_t kept = 0; count - kept > 1; ++kept) {
    swap(kept, qde_strongestPlace(kept, count, activity));
    for (int32_t other = count - 1; other > kept; --other)
      if (absorbs(kept, other)) swap(other, --count);
  }
  return count;
}

// Moves the leaders to the front, strongest first, and returns their number.
template <class Activity, class Reach, class Swap, class Absorbs>
int32_t qde_suppressGreedily(int32_t count, const Activity& activity, const Reach& reach,
                             const Swap& swap, const Absorbs& absorbs) {
  if (count < qde_LONG_WINDOW_LIST) return qde_suppressPlainly(count, activity, swap, absorbs);
  qde_WindowIndex index(count, activity, reach);
  const auto retire = [&](int32_t from, int32_t to) {
    swap(from, to);
    index.retire(from, to);
  };
  for (int32_t kept = 0; count - kept > 1; ++kept) {
    retire(index.strongestPlace(kept), kept);
    const std::vector<int32_t>& near = index.placesNear(reach(kept));
    for (auto other = near.rbegin(); other != near.rend(); ++other)
      if (absorbs(kept, *other)) retire(*other, --count);
  }
  return count;
}

template <class Activity, class Swap, class Absorbs>
void qde_groupPlainly(int32_t count, const Activity& activity, const Swap& swap,
                      const Absorbs& absorbs, kbs_IntArr& groupSizes) {
  groupSizes.setSize(0);
  for (int32_t next = 0; next < count;) {
    const int32_t leader = next++;
    swap(leader, qde_strongestPlace(leader, count, activity));
    for (int32_t other = next; other < count; ++other)
      if (absorbs(leader, other)) swap(other, next++);
    groupSizes.append(next - leader);
  }
}

// Lines the windows up group after group: a leader, then all that it absorbs.
template <class Activity, class Reach, class Swap, class Absorbs>
void qde_groupGreedily(int32_t count, const Activity& activity, const Reach& reach,
                       const Swap& swap, const Absorbs& absorbs, kbs_IntArr& groupSizes) {
  if (count < qde_LONG_WINDOW_LIST)
    return qde_groupPlainly(count, activity, swap, absorbs, groupSizes);
  qde_WindowIndex index(count, activity, reach);
  const auto retire = [&](int32_t from, int32_t to) {
    swap(from, to);
    index.retire(from, to);
  };
  groupSizes.setSize(0);
  for (int32_t next = 0; next < count;) {
    const int32_t leader = next++;
    retire(index.strongestPlace(leader), leader);
    for (const int32_t other : index.placesNear(reach(leader)))
      if (absorbs(leader, other)) retire(other, next++);
    groupSizes.append(next - leader);
  }
}
