// Signed numbers of 2 to 16 bits, packed into 16-bit words: number i takes the bits from bits * i
// on, counted from the lowest bit of the first word.
#pragma once

#include <cstdint>

class kbs_FloatArr;
class kbs_ShortArr;

// The words may lie in a template, which is an array of 32-bit words.
using kts_PackedWord [[gnu::may_alias]] = uint16_t;

// Packs each value as a number in proportion to it, the largest magnitude as the largest number.
// Returns the factor back: from a number, moved to the top of 16 bits, to the value. An array
// without a value other than 0 gives zeros and the factor 0. Another number of bits is fatal.
float kts_packValues(const kbs_FloatArr& values, int32_t bits, kbs_ShortArr& words);

// Unpacks the numbers block by block. Beyond the words they are 0.
class kts_PackedBlocks {
 public:
  static constexpr int32_t blockSize = 64;

  kts_PackedBlocks(const void* words, int64_t wordCount, int32_t bits);  // 2 to 16 bits
  const int16_t* next();  // the next blockSize numbers

 private:
  using Unpack = void (*)(const kts_PackedWord* words, int16_t* out);

  Unpack unpack_;
  int32_t step_;
  const kts_PackedWord* words_;
  const kts_PackedWord* end_;
  int16_t values_[blockSize];
};
