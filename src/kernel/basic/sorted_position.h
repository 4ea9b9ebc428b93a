// The position of a key among n sorted entries.
#pragma once

#include <cstdint>

// `compare(i)` tells how entry i stands to the key: below 0 before it, 0 equal, above 0 behind it.
// Gives the last equal entry, or the place where the key belongs (0 to n).
template <class Compare>
int32_t kbs_sortedPosition(int32_t n, const Compare& compare) {
  int32_t low = 0;  // entries below it are not behind the key
  int32_t high = n;
  while (low < high) {
    const int32_t middle = low + (high - low) / 2;
    if (compare(middle) <= 0)
      low = middle + 1;
    else
      high = middle;
  }
  return low > 0 && compare(low - 1) == 0 ? low - 1 : low;
}
