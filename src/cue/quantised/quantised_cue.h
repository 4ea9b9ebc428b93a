// The face template of the quantised template maker: a few bits per feature, packed into 32-bit
// words from the lowest bit on, no code across two words. Only a qqc_Relator compares them.
//
// The memory form:
//   0 length in bytes   1 0x423002     2 0          3 format id     4 size   5 bits   6 pack size
//   7 inv norm          8 image stamp  9 data words    10 check word   11... the data words
#pragma once

#include "cue/cue.h"
#include "kernel/basic/int_arr.h"

class qqc_Cue : public kbs_ObjectImpl<qqc_Cue, kvc_Cue> {
 public:
  static constexpr int32_t headerWords = 11;

  int32_t size = 0;      // number of codes
  int32_t bits = 0;      // of each
  int32_t packSize = 0;  // codes in a word
  kbs_IntArr data;
  int32_t format = 0;
  float invNorm = 1;
  uint32_t imageStamp = 0;  // of the picture that the template was made from; 0: none

  void setSize(int32_t codes);  // makes room for so many codes, all 0; needs packSize
  const uint32_t* words() const { return reinterpret_cast<const uint32_t*>(data.data()); }

  int32_t formatId() const override { return format; }
  int32_t memSize() const override;
  int32_t memWrite(uint32_t* buffer, int32_t maxWords) const override;
  int32_t memRead(const uint32_t* buffer, int32_t words) override;

  void fields(kbs_FieldIo& io);
};
