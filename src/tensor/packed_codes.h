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

// Unpacks the numbers block by block, each moved to the top of a short, or, if they have no more
// than 8 bits, of a byte. Beyond the words they are 0.
template <class Value>
class kts_PackedBlocks {
 public:
  static constexpr int32_t blockSize = 256;

  kts_PackedBlocks(const void* words, int64_t wordCount, int32_t bits);
  const Value* next(int32_t n);  // up to blockSize; fewer only in the last block

 private:
  void (*unpack_)(const kts_PackedWord* words, int32_t groups, Value* out);
  int32_t bits_;
  const kts_PackedWord* words_;
  const kts_PackedWord* end_;
  Value values_[blockSize];
};

int64_t kts_sumBytes(const int8_t* a, const int8_t* b, int32_t n);  // of the products, exact
