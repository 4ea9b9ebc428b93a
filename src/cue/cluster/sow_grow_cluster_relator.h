// A relator that clusters by itself, with all scores of a set at hand at once. Model files cannot
// hold it: it is written, but never read.
#pragma once

#include "cue/relator.h"

class kbs_IntArr;
class kbs_ObjectArr;

class qfr_SowGrowClusterRelator : public kbs_ObjectImpl<qfr_SowGrowClusterRelator, kvc_Relator> {
 public:
  float minSowSimThr = 0.7f;  // this and growSimThr apply when the threshold is negative
  float maxSowSimThr = 0.98f;
  float growSimThr = 0.7f;

  // As in kvc_Clusterer.
  virtual int32_t createClusters(const kbs_ObjectArr& cues, const kvc_Relator& relator,
                                 kbs_IntArr& labels, float threshold, int32_t maxClusterSize) const;
  virtual int32_t assignClusters(const kbs_ObjectArr& cues, const kvc_Relator& relator,
                                 kbs_IntArr& labels, float threshold) const;

  ksm_InStream& read(ksm_InStream&) override { krt_fatal(); }
  void fields(kbs_FieldIo& io);
};
