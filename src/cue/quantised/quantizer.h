// Quantises a feature vector into the codes of a quantised template, with trained thresholds.
#pragma once

#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_ref.h"
#include "tensor/float_vec.h"

class qqc_Cue;

class qqc_Quantizer : public kbs_ObjectImpl<qqc_Quantizer, kbs_Object> {
 public:
  kbs_ObjectRef vecMap;  // optional: a kts_VectorMap applied first
  int32_t qtmExp = 0;    // bits of a code
  kbs_IntArr idxArr;     // for each code the element of the mapped vector that it encodes
  kbs_FloatArr thrArr;   // for each code 2^bits - 1 ascending thresholds

  // Sets the codes and their layout, and nothing else of the cue.
  void quantize(const kts_FloatVec& in, qqc_Cue& out) const;

  bool operator==(const kbs_Object& other) const override;
  void fields(kbs_FieldIo& io);

 private:
  mutable kts_FloatVec mapped_;  // working memory
};
