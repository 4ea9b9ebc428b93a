/*
 * Copies the column words of chosen windows, column by column, into a reused buffer, as a batch
 * whose stride is its own count; the next gather overwrites it.
 */
#include "bitfeature/feature/windows.h"

qbf_Windows qbf_WindowBuffer::gather(const qbf_Windows& from, std::span<const int32_t> chosen,
                                     int32_t columns) {
  // The extra words let a whole vector be loaded at the end of the last column.
  const size_t needed = chosen.size() * size_t(columns) + qbf_MAX_LANES;
  if (words_.size() < needed) words_.resize(needed);
  uint32_t* to = words_.data();
  for (int32_t c = 0; c < columns; ++c) {
    const uint32_t* column = from.words + int64_t(c) * from.columnStride;
    for (const int32_t window : chosen) *to++ = column[window];
  }
  const int32_t count = int32_t(chosen.size());
  return {words_.data(), count, count};
}
