// A plain feature vector. Its similarity is the logistic of the dot product.
#pragma once

#include "cue/cue.h"
#include "tensor/float_vec.h"

class kvc_FloatCue : public kbs_ObjectImpl<kvc_FloatCue, kvc_Cue> {
 public:
  int32_t format = 0;  // the format id; only cues of the same one are compared
  float fermiCenter = 0;
  float fermiFactor = 20;
  kts_FloatVec vec;

  int32_t formatId() const override { return format; }
  // Vectors of different lengths are compared up to the shorter length.
  float similarity(const kvc_Cue& other) const override;
  void similarityVector(const kvc_Cue& other, kbs_FloatArr& out) const override;  // the products

  void clear() override { vec.clear(); }
  void fields(kbs_FieldIo& io);
};
