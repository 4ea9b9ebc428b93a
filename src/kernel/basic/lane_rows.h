// Rows of equal length, laid out for their products with one vector after the other: 32 rows stand
// side by side, element by element, so that each has a lane of its own in wide registers.
#pragma once

#include "kernel/basic/tmpl_arr.h"

class kbs_LaneRows {
 public:
  void setSize(int32_t rows, int32_t length);
  int32_t rows() const { return rows_; }
  int32_t length() const { return length_; }
  void setRow(int32_t i, const float* elements);

  // out[i] = the dot product of row i with x, the same bits as kbs_dotProductFloat.
  void multiply(const float* x, float* out) const;

 private:
  int32_t rows_ = 0;
  int32_t length_ = 0;
  // Element 0 of rows 0 to 31, then their element 1, and so on; then rows 32 to 63.
  krt_TmplArr<float> lanes_;
};
