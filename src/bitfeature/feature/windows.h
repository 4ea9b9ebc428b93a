// Windows of a bit image as features read them. A window is a run of column words, one for each
// column from left to right. Bit 0 is its top row; all 32 rows are real, whatever its height.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// No feature reads more columns than this.
inline constexpr int32_t qbf_MAX_COLUMNS = 257;
// A vector holds up to this many windows, so as many words must be readable behind the last one.
inline constexpr int32_t qbf_MAX_LANES = 16;

// Column c of window i is words[c * columnStride + i]. The neighbouring windows of a row share
// their columns, so their stride is 1.
struct qbf_Windows {
  const uint32_t* words;
  int32_t count;
  int32_t columnStride = 1;
};

// Lays scattered windows side by side, so that they fill the lanes of a vector.
class qbf_WindowBuffer {
 public:
  // The first `columns` columns of the chosen windows; valid until the next call.
  qbf_Windows gather(const qbf_Windows& from, std::span<const int32_t> chosen, int32_t columns);

 private:
  std::vector<uint32_t> words_;
};
