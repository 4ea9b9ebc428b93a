// The centre-surround bits of a grey image: a bit is set where the inner box around a sample has a
// greater mean than the outer box. Samples outside the image count as 0.
//
// The bits are packed down the columns: bit b of word row q is row 32 * q + b.
#pragma once

#include <functional>

#include "bitfeature/scan/bit_param.h"
#include "image/int_image.h"
#include "tensor/rect.h"

class qbf_BitImage {
 public:
  // Asked once for each row, from the top down.
  using RowSource = std::function<const uint8_t*(int32_t y)>;

  // The border is added on all sides and has no bit set; fatal when it is negative or higher than
  // 31. `param` must have room in that size.
  void build(const kts_Int2DVec& size, const RowSource& rows, const qbf_BitParam& param,
             const kts_Int2DVec& border);

  // With the border.
  int32_t width() const { return words_.width(); }
  int32_t height() const { return height_; }

  // words[x] gets rows y to y + 31 of column x, for x from `begin` to `end` - 1. Rows below the
  // image are 0.
  void loadColumnWords(int32_t y, int32_t begin, int32_t end, uint32_t* words) const;

 private:
  void setSize(const kts_Int2DVec& size, const kts_Int2DVec& border);

  kim_IntImage words_;
  int32_t height_ = 0;
  kim_IntImage ring_;
};
