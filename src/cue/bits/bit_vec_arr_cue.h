// Bit vectors of equal length, one for each patch of a face, with a weight each. The score is the
// logistic of the weighted fractions of equal bits. The memory form:
//
//   0 length in bytes   1 0x41501d   2 0   3 size   4 sub size   5 block size
//   6 fermi center      7 fermi factor     both * 2^16, unsigned
//   8... the weights * 2^30, signed; then the data words; last the check word
#pragma once

#include "cue/cue.h"
#include "cue/relator.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"

class qfr_SivCue;

class qfh_BitVecArrCue : public kbs_ObjectImpl<qfh_BitVecArrCue, kvc_Cue> {
 public:
  qfh_BitVecArrCue() = default;
  explicit qfh_BitVecArrCue(const kbs_Object& other) { copy(other); }

  int32_t size = 0;       // number of vectors
  int32_t subSize = 0;    // bits of each
  int32_t blockSize = 0;  // words from the start of one to that of the next
  float fermiCenter = 0;
  float fermiFactor = 0;
  kbs_FloatArr wgtArr;
  kbs_IntArr data;

  // Also from a qfr_SivCue that holds bit cues of one length, at least one, and as many weights.
  kbs_Object& copy(const kbs_Object& other) override;

  // With the weights, centre and factor of this cue. Another sub size is fatal.
  float similarity(const kvc_Cue& other) const override;

  int32_t memSize() const override;
  // Centre and factor must lie in [0, 65536) and the weights in [-2, 2).
  int32_t memWrite(uint32_t* buffer, int32_t maxWords) const override;

  void fields(kbs_FieldIo& io);

 private:
  void pack(const qfr_SivCue& source);
};

// The only relator that knows this memory form. Two templates must agree in their first 8 words.
class qfh_BitVecArrCueRelator : public kbs_ObjectImpl<qfh_BitVecArrCueRelator, kvc_Relator> {
 public:
  float relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                  int32_t bWords) const override;

  void fields(kbs_FieldIo& io);
};
