// A feature vector reduced to one bit for each element. It has no memory form of its own: it gets
// into a template as a part of a qfh_BitVecArrCue.
#pragma once

#include "cue/cue.h"
#include "kernel/basic/int_arr.h"

class qfh_BitCue : public kbs_ObjectImpl<qfh_BitCue, kvc_Cue> {
 public:
  qfh_BitCue() = default;
  explicit qfh_BitCue(const kbs_Object& other) { copy(other); }

  int32_t size = 0;   // number of bits
  kbs_IntArr bitArr;  // 32 in a word, from the lowest bit on

  // Also from a float array: a bit is set for each positive element.
  kbs_Object& copy(const kbs_Object& other) override;

  // The fraction of equal bits, as far as the shorter cue reaches (qfh_bitSimilarity).
  float similarity(const kvc_Cue& other) const override;

  void clear() override;
  void fields(kbs_FieldIo& io);

 private:
  void binarize(const kbs_FloatArr& values);
};
