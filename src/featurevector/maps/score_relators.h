// Relators that pass their scores through a trained map or a normaliser.
#pragma once

#include "cue/relator.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"
#include "tensor/float_vec.h"

// Makes one score of two cues' similarity vector. Templates are compared without the map.
class qfs_ScalarMapRelator : public kbs_ObjectImpl<qfs_ScalarMapRelator, kvc_Relator> {
 public:
  kbs_ObjectRef scalarMap;  // its -1 to 1 becomes 0 to 1; without one the score is the sum

  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;

  void fields(kbs_FieldIo& io);

 private:
  kbs_Scratch<kts_FloatVec> similarities_;
};

class qfs_RelatorSimNormerArrRelator
    : public kbs_ObjectImpl<qfs_RelatorSimNormerArrRelator, kvc_ArrRelator> {
 public:
  kbs_ObjectRef relator;    // a kvc_Relator; without one the cues compare themselves
  kbs_ObjectRef simNormer;  // a qfs_SimNormer; may be empty

  void relateArr(const kvc_Cue& probe, const kbs_ObjectCollection& cues,
                 kbs_FloatArr& scores) const override;

  void fields(kbs_FieldIo& io);
};
