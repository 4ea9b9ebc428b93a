// What the byte formats of a pre-template are made of. All words are little-endian.
#pragma once

#include <span>

#include "kernel/basic/number_arrs.h"

using qpt_Bytes = std::span<const uint8_t>;

inline qpt_Bytes qpt_bytesOf(const kbs_ByteArr& array) {
  return {array.data(), size_t(array.size())};
}

uint32_t qpt_byteSum(qpt_Bytes bytes);  // wraps around
void qpt_appendWord(kbs_ByteArr& out, uint32_t word);

// An offset word is a value plus 0x80808080, so that small values of either sign have the same
// upper bytes. Its four bytes lie `stride` apart.
void qpt_putOffsetWord(int32_t value, uint8_t* destination, int32_t stride);
int32_t qpt_getOffsetWord(const uint8_t* source, int32_t stride);

// Takes bytes from the front of data that came from outside. Asking for more than is left is fatal.
class qpt_ByteReader {
 public:
  explicit qpt_ByteReader(qpt_Bytes bytes) : rest_(bytes) {}

  qpt_Bytes rest() const { return rest_; }
  qpt_Bytes take(size_t count) {
    krt_require(count <= rest_.size());
    const qpt_Bytes taken = rest_.first(count);
    rest_ = rest_.subspan(count);
    return taken;
  }
  uint8_t byte() { return take(1)[0]; }
  uint32_t word();
  int32_t count();  // a word, which must not be negative
  int32_t offsetWord() { return qpt_getOffsetWord(take(4).data(), 1); }

 private:
  qpt_Bytes rest_;
};
