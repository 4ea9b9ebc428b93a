/*
 * Sorts the stamped templates so that those of one picture lie side by side, and notes the bounds
 * of its group for each.
 */
#include "cue/cluster/picture_groups.h"

#include "kernel/basic/heap_sort.h"

qfr_PictureGroups::qfr_PictureGroups(const krt_TmplArr<uint32_t>& stamps)
    : stamps_(stamps), starts_(stamps.size()), ends_(stamps.size()) {
  for (int32_t i = 0; i < stamps.size(); ++i)
    if (stamps[i] != 0) order_.append(i);
  // Positions break ties because forEachRival steps through group and neighbours together, both
  // ascending.
  kbs_heapSort(order_.data(), order_.size(), [&](int32_t a, int32_t b) {
    return stamps[a] > stamps[b] || (stamps[a] == stamps[b] && a > b);
  });
  for (int32_t start = 0, end = 0; start < order_.size(); start = end) {
    while (end < order_.size() && stamps[order_[end]] == stamps[order_[start]]) ++end;
    for (int32_t p = start; p < end; ++p) {
      starts_[order_[p]] = start;
      ends_[order_[p]] = end;
    }
  }
}
