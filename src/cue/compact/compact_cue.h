// A template of a feature vector in a few bits per value. Its memory form:
//
//   0 length in bytes   1 0x15010           2 0              3 format id
//   4 fermi center      5 fermi factor      both * 2^16, signed
//   6 inv norm * 2^32, unsigned             7 size           8 bits          9 check word
//   10... the packed codes
#pragma once

#include "cue/cue.h"
#include "kernel/basic/number_arrs.h"

class kvc_FloatCue;

class kvc_CompactCue : public kbs_ObjectImpl<kvc_CompactCue, kvc_Cue> {
 public:
  int32_t format = 0;
  float fermiCenter = 0;
  float fermiFactor = 20;
  int32_t size = 0;   // number of codes
  int32_t bits = 16;  // of each, 2 to 16
  float invNorm = 1;  // a value is its code, shifted to the top of 16 bits, times this
  kbs_ShortArr data;  // the packed codes (tensor/packed_codes.h)

  void set(const kvc_FloatCue& source, int32_t codeBits);  // at most 4096 values

  // About the dot product of the vectors. Another format or size is fatal.
  float rawSimilarity(const kvc_CompactCue& other) const;
  float similarity(const kvc_Cue& other) const override;

  int32_t formatId() const override { return format; }
  int32_t memSize() const override;
  int32_t memWrite(uint32_t* buffer, int32_t maxWords) const override;
  int32_t memRead(const uint32_t* buffer, int32_t words) override;

  void clear() override { data.clear(); }
  void fields(kbs_FieldIo& io);
};
