// The dot product of two packed code streams, taken on the packed words: the hot loop of searching
// and clustering compact templates.
#pragma once

#include <cstdint>

#include "kernel/basic/tmpl_arr.h"

// A view of packed codes (tensor/packed_codes.h). The words hold all of them.
struct kvc_PackedCodes {
  const void* words;
  int64_t wordCount;  // 16-bit words
  int32_t size;
  int32_t bits;  // 2 to 16
};

// The sum of (a * b + 2048) >> 12 over the codes, each moved to the top of 16 bits. Both have the
// same size; their widths may differ.
int64_t kvc_packedProduct(const kvc_PackedCodes& a, const kvc_PackedCodes& b);

// The same for one stream and many others. The words have to outlive it.
class kvc_PackedProbe {
 public:
  explicit kvc_PackedProbe(const kvc_PackedCodes& codes);
  int64_t product(const kvc_PackedCodes& other) const;

 private:
  kvc_PackedCodes codes_;
  krt_TmplArr<int16_t> widened_;  // the codes, if they have 8 bits
};

// The scalar reference that tests and benchmarks compare the fast version with.
int64_t kvc_packedProductPlain(const kvc_PackedCodes& a, const kvc_PackedCodes& b);
