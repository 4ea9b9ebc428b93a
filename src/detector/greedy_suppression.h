// Thins overlapping windows in place: the strongest one that is left stays and removes those that
// overlap it, until none is left. The windows that stay end up in front, strongest first.
#pragma once

#include <cstdint>
#include <limits>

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

// The callers keep the windows; this function knows them only by their places. `swap(i, j)`
// exchanges two windows, and `absorbs(kept, other)` tells whether `other` has to go. Returns the
// number of windows that stay.
template <class Activity, class Swap, class Absorbs>
int32_t qde_suppressGreedily(int32_t count, const Activity& activity, const Swap& swap,
                             const Absorbs& absorbs) {
  for (int32_t kept = 0; count - kept > 1; ++kept) {
    swap(kept, qde_strongestPlace(kept, count, activity));
    for (int32_t other = count - 1; other > kept; --other)
      if (absorbs(kept, other)) swap(other, --count);
  }
  return count;
}
