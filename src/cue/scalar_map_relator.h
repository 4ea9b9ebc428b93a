// Scores two cues with a trained map of their similarity vector, or with another relator, and
// calibrates the result. This holds for `relate` only: relateMem is that of the base class.
#pragma once

#include "cue/relator.h"
#include "kernel/basic/object_ref.h"
#include "tensor/float_vec.h"

class qfr_ScalarMapRelator : public kbs_ObjectImpl<qfr_ScalarMapRelator, kvc_Relator> {
 public:
  kbs_ObjectRef relator;    // a kvc_Relator; empty: the cues compare themselves
  kbs_ObjectRef scalarMap;  // a kts_ScalarMap, or none
  float simOffset = 0;      // the result is (score + offset) * factor
  float simFactor = 1;

  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;

  void fields(kbs_FieldIo& io);

 private:
  mutable kts_FloatVec similarities_;  // a scratch buffer
};
