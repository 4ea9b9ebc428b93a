/*
 * Assembles and splits words byte by byte, so the result doesn't depend on the byte order or
 * alignment of the machine.
 */
#include "featurevector/pretemplate/coded_bytes.h"

#include <numeric>

namespace {

constexpr uint32_t wordOffset = 0x80808080;

uint32_t wordAt(const uint8_t* source, ptrdiff_t stride) {
  uint32_t word = 0;
  for (int32_t i = 0; i < 4; ++i) word |= uint32_t(source[i * stride]) << (8 * i);
  return word;
}

}  // namespace

uint32_t qpt_byteSum(qpt_Bytes bytes) {
  // The start value sets the type of the sum; a plain 0 would add in int, whose overflow is
  // undefined.
  return std::accumulate(bytes.begin(), bytes.end(), uint32_t(0));
}

void qpt_appendWord(kbs_ByteArr& out, uint32_t word) {
  for (int32_t i = 0; i < 4; ++i) out.append(uint8_t(word >> (8 * i)));
}

void qpt_putOffsetWord(int32_t value, uint8_t* destination, int32_t stride) {
  // 1 is stored as the bytes 81 80 80 80 and -1 as 7f 80 80 80.
  const uint32_t word = uint32_t(value) + wordOffset;
  for (ptrdiff_t i = 0; i < 4; ++i) destination[i * stride] = uint8_t(word >> (8 * i));
}

int32_t qpt_getOffsetWord(const uint8_t* source, int32_t stride) {
  return int32_t(wordAt(source, stride) - wordOffset);
}

uint32_t qpt_ByteReader::word() { return wordAt(take(4).data(), 1); }

int32_t qpt_ByteReader::count() {
  const uint32_t value = word();
  krt_require(value <= INT32_MAX);
  return int32_t(value);
}
