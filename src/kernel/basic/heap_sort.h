// The one sort of the library. It isn't stable: the order in which it leaves equal values is part
// of its behaviour, since selections of the best n depend on it.
#pragma once

#include <cstdint>

// `above(a, b)` is a strict comparison: a > b sorts ascending, b > a descending. The array
// `indices`, when given, makes every move with the values.
template <class Value, class Above, class Index = int32_t>
  requires requires(const Above& above, const Value& v) { above(v, v); }
void kbs_heapSort(Value* values, int32_t n, const Above& above, Index* indices = nullptr) {
  if (n < 2) return;
  Value held;
  Index heldIndex{};
  const auto hold = [&](int32_t i) {
    held = values[i];
    if (indices) heldIndex = indices[i];
  };
  const auto move = [&](int64_t from, int64_t to) {
    values[to] = values[from];
    if (indices) indices[to] = indices[from];
  };
  const auto sift = [&](int64_t hole, int64_t size) {
    for (int64_t child = 2 * hole + 1; child < size; child = 2 * hole + 1) {
      if (child + 1 < size && above(values[child + 1], values[child])) ++child;
      if (!above(values[child], held)) break;
      move(child, hole);
      hole = child;
    }
    values[hole] = held;
    if (indices) indices[hole] = heldIndex;
  };
  for (int32_t i = (n - 1) / 2; i >= 0; --i) {
    hold(i);
    sift(i, n);
  }
  for (int32_t last = n - 1; last >= 1; --last) {
    hold(last);
    move(0, last);
    sift(0, last);
  }
}

enum kbs_SortOrder : int32_t { kbs_ASCENDING = 0, kbs_DESCENDING = 1 };

// Any other order leaves the values alone.
template <class Value, class Index = int32_t>
void kbs_heapSort(Value* values, int32_t n, kbs_SortOrder order, Index* indices = nullptr) {
  if (order == kbs_ASCENDING)
    kbs_heapSort(
        values, n, [](const Value& a, const Value& b) { return a > b; }, indices);
  if (order == kbs_DESCENDING)
    kbs_heapSort(
        values, n, [](const Value& a, const Value& b) { return b > a; }, indices);
}
