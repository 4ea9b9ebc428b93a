// Compare two arrays of jets with phases, jet by jet, each with a displacement of its own. Jets
// that score below the threshold count as 0; the result is the mean over all.
#pragma once

#include "cue/disp_sim_relator.h"
#include "kernel/basic/float_arr.h"

class kgc_DispCueArrThrRelator
    : public kbs_ObjectImpl<kgc_DispCueArrThrRelator, kvc_DispSimRelator> {
 public:
  float threshold = 0;

  bool acceptsFirst(const kbs_ClassId& cueClass) const override;
  bool acceptsSecond(const kbs_ClassId& cueClass) const override;
  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;  // over the same bank
  void fields(kbs_FieldIo& io);
};

// Each jet's score is multiplied by its weight first. The sum is still divided by the number of
// jets.
class kgc_DispCueArrThrWgtRelator
    : public kbs_ObjectImpl<kgc_DispCueArrThrWgtRelator, kvc_DispSimRelator> {
 public:
  float threshold = 0;
  kbs_FloatArr nodeWeightArr;  // jets beyond its end weigh 1

  bool acceptsFirst(const kbs_ClassId& cueClass) const override;
  bool acceptsSecond(const kbs_ClassId& cueClass) const override;
  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;
  void fields(kbs_FieldIo& io);
};
