// Compares fused cues or their templates part by part, each with a relator of its own. The score is
// the weighted mean of the parts' scores, of which negative ones count as missing; or a trained map
// of all weighted scores.
#pragma once

#include "cue/relator.h"
#include "kernel/basic/object_arr.h"
#include "kernel/basic/scratch.h"
#include "tensor/float_vec.h"

class qfr_FusedRelator : public kbs_ObjectImpl<qfr_FusedRelator, kvc_Relator> {
 public:
  kbs_ObjectArr relatorArr;  // a kvc_Relator for each part
  kbs_FloatArr weightArr;    // and a weight
  kbs_ObjectRef scalarMap;   // a kts_ScalarMap, or none

  // Of cues, only the parts that both have and that have a relator and a weight are compared.
  // Templates must have one part for each weight.
  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;
  float relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                  int32_t bWords) const override;
  // The weighted scores of the parts.
  void similarityVector(const kvc_Cue& a, const kvc_Cue& b, kbs_FloatArr& out) const override;

  void resolveRefs() override { relatorArr.resolveRefs(); }
  void clear() override;  // the scalar map stays
  void fields(kbs_FieldIo& io);

 private:
  class CueParts;
  class TemplateParts;

  template <class Parts>
  void weightedScores(Parts& parts, kbs_FloatArr& out) const;
  template <class Parts>
  float fuse(Parts&& parts) const;

  kbs_Scratch<kts_FloatVec> similarities_;
};
