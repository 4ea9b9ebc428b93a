// Scores one twin cue against many, with the fusion rule of twin_fusion.h. Having all scores at
// hand, it can normalise them before and after the fusion.
#pragma once

#include "cue/composite/twin_fusion.h"
#include "cue/relator.h"
#include "kernel/basic/object_ref.h"

class qfh_TwinArrRelator : public kbs_ObjectImpl<qfh_TwinArrRelator, kvc_ArrRelator> {
 public:
  // Both relators are given the whole twins, as qfh_TwinCue1Relator and qfh_TwinCue2Relator expect.
  kbs_ObjectRef firstRelator;   // a kvc_Relator or a kvc_ArrRelator
  kbs_ObjectRef firstNormer;    // optional: a qfs_SimNormer for the first scores
  kbs_ObjectRef secondRelator;  // a kvc_Relator; a negative score counts as missing
  kbs_ObjectRef secondNormer;   // optional: a qfs_SimNormer for the results
  qfh_TwinFusion fusion;

  void relateArr(const kvc_Cue& probe, const kbs_ObjectCollection& cues,
                 kbs_FloatArr& scores) const override;

  void fields(kbs_FieldIo& io);

 private:
  void firstScores(const kvc_Cue& probe, const kbs_ObjectCollection& cues,
                   kbs_FloatArr& scores) const;
};
