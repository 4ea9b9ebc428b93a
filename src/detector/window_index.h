// Suppression and grouping ask two things in every round: which window is the strongest of those
// that are left, and which ones lie near it. This index answers both without a pass over the list.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "detector/window_overlap.h"

// The index knows the windows by their places in the caller's list, and must hear of every move.
class qde_WindowIndex {
 public:
  template <class Activity, class Reach>
  qde_WindowIndex(int32_t count, const Activity& activity, const Reach& reach) {
    std::vector<Window> windows;
    windows.reserve(size_t(count));
    for (int32_t place = 0; place < count; ++place)
      windows.push_back({reach(place), activity(place), place});
    build(windows);
  }

  // What qde_strongestPlace answers for the windows that are left, of which `first` is the first.
  int32_t strongestPlace(int32_t first) const;
  // The places of the windows that are left and touch the reach, in ascending order. The answer
  // stays as it is until the next call.
  const std::vector<int32_t>& placesNear(const qde_Reach& reach);

  // The window at `from` changes places with the one at `to`, and is in no answer any more.
  void retire(int32_t from, int32_t to);

 private:
  struct Window {
    qde_Reach reach;
    float activity;
    int32_t place;
  };
  struct Entrant {
    float activity;
    int32_t place;

    bool operator==(const Entrant&) const = default;
  };

  void build(std::vector<Window>& windows);
  static void sortSpatially(Window* begin, Window* end);
  static Entrant winner(const Entrant& first, const Entrant& second);
  void collect(size_t node, const qde_Reach& reach);

  size_t leaves_ = 0;              // of either tree
  std::vector<Entrant> winners_;   // the tournament tree
  std::vector<qde_Reach> bounds_;  // the tree of bounding boxes
  std::vector<int32_t> slotAt_;    // by place: the window's leaf in bounds_
  std::vector<int32_t> placeOf_;   // the inverse of slotAt_
  std::vector<int32_t> near_;
};
