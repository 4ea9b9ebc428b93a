// Two complete binary trees, each in an array: node 1 is the root, the children of node i are 2i
// and 2i + 1, and the second half of the array holds the leaves. A node combines its children.
//
// The tournament tree has a leaf for each place. A node holds the stronger of its children, the
// left one in a tie, so the root is the first of the strongest.
//
// The tree of bounding boxes has a leaf for each window, in the order of a k-d tree. A search skips
// every node whose box it doesn't touch. Unlike a grid it has no cell size, so windows of any size
// and at any distance may be mixed.
//
// A retired window leaves both trees: its leaves get a value that counts for nothing.
#include "detector/window_index.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

constexpr float weakest = -FLT_MAX;  // NaN and -infinity count as this too.
constexpr qde_Reach nowhere = {INFINITY, INFINITY, -INFINITY, -INFINITY};

qde_Reach boundingBox(const qde_Reach& a, const qde_Reach& b) {
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom)};
}

bool touch(const qde_Reach& a, const qde_Reach& b) {
  return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}

template <class Value, class Combine>
void fillAboveLeaves(std::vector<Value>& tree, const Combine& combine) {
  for (size_t node = tree.size() / 2 - 1; node > 0; --node)
    tree[node] = combine(tree[2 * node], tree[2 * node + 1]);
}

// Goes up only as far as something changes.
template <class Value, class Combine>
void setLeaf(std::vector<Value>& tree, size_t leaf, const Value& value, const Combine& combine) {
  tree[leaf] = value;
  for (size_t node = leaf / 2; node > 0; node /= 2) {
    const Value combined = combine(tree[2 * node], tree[2 * node + 1]);
    if (combined == tree[node]) return;
    tree[node] = combined;
  }
}

}  // namespace

qde_WindowIndex::Entrant qde_WindowIndex::winner(const Entrant& first, const Entrant& second) {
  return second.activity > first.activity ? second : first;
}

// Splits the windows across the longer side of their bounding box, where the tree splits its
// leaves. The order affects only the speed, so a handful of windows is left as it is.
void qde_WindowIndex::sortSpatially(Window* begin, Window* end) {
  constexpr size_t handful = 16;
  const size_t count = size_t(end - begin);
  if (count <= handful) return;
  qde_Reach corners = nowhere;
  for (const Window* window = begin; window != end; ++window) {
    const qde_Reach& reach = window->reach;
    corners = boundingBox(corners, {reach.left, reach.top, reach.left, reach.top});
  }
  const bool wide = corners.right - corners.left > corners.bottom - corners.top;
  const auto side = wide ? &qde_Reach::left : &qde_Reach::top;
  Window* const middle = begin + std::bit_ceil(count) / 2;
  std::nth_element(begin, middle, end,
                   [&](const Window& a, const Window& b) { return a.reach.*side < b.reach.*side; });
  sortSpatially(begin, middle);
  sortSpatially(middle, end);
}

void qde_WindowIndex::build(std::vector<Window>& windows) {
  sortSpatially(windows.data(), windows.data() + windows.size());
  leaves_ = std::bit_ceil(windows.size());
  winners_.assign(2 * leaves_, {weakest, 0});
  bounds_.assign(2 * leaves_, nowhere);
  slotAt_.resize(windows.size());
  placeOf_.resize(windows.size());
  for (size_t slot = 0; slot < windows.size(); ++slot) {
    const auto& [reach, activity, place] = windows[slot];
    winners_[leaves_ + place] = {activity > weakest ? activity : weakest, place};
    bounds_[leaves_ + slot] = reach;
    slotAt_[place] = int32_t(slot);
    placeOf_[slot] = place;
  }
  fillAboveLeaves(winners_, winner);
  fillAboveLeaves(bounds_, boundingBox);
}

int32_t qde_WindowIndex::strongestPlace(int32_t first) const {
  return winners_[1].activity > weakest ? winners_[1].place : first;
}

const std::vector<int32_t>& qde_WindowIndex::placesNear(const qde_Reach& reach) {
  near_.clear();
  collect(1, reach);
  std::sort(near_.begin(), near_.end());
  return near_;
}

void qde_WindowIndex::collect(size_t node, const qde_Reach& reach) {
  if (!touch(bounds_[node], reach)) return;
  if (node >= leaves_) return near_.push_back(placeOf_[node - leaves_]);
  collect(2 * node, reach);
  collect(2 * node + 1, reach);
}

void qde_WindowIndex::retire(int32_t from, int32_t to) {
  setLeaf(bounds_, leaves_ + slotAt_[from], nowhere, boundingBox);
  slotAt_[from] = slotAt_[to];
  placeOf_[slotAt_[from]] = from;
  setLeaf(winners_, leaves_ + from, {winners_[leaves_ + to].activity, from}, winner);
  setLeaf(winners_, leaves_ + to, {weakest, to}, winner);
}
