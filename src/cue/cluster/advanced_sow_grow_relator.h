// A relator that clusters by itself and scores clusters by the similarities of their cues. Model
// files cannot hold it: it is written, but never read.
#pragma once

#include "cue/cluster/sow_grow.h"
#include "cue/relator.h"
#include "cue/sim_norm.h"

class qfr_AdvancedSowGrowRelator : public kbs_ObjectImpl<qfr_AdvancedSowGrowRelator, kvc_Relator> {
 public:
  // Read by createClusters and assignClusters; the comparisons use the fields below instead.
  qfr_SowGrowSettings settings;
  // Also the number of draws once it is reached, and a pair may be drawn more than once.
  int32_t compareClustersPairsCap = 10000;
  qfr_SimNorm compareClustersNorm = qfr_SIM_NORM_RMS;
  qfr_SimNorm compareToClusterNorm = qfr_SIM_NORM_MAX;

  virtual bool supportsCreateClusters() const { return true; }
  // Labels only cues whose label is negative, and returns the number of new clusters. `labels`
  // needs an entry for each cue. A maxClusterSize of 0 or less sets no limit.
  virtual int32_t createClusters(const kbs_ObjectArr& cues, const kvc_Relator& relator,
                                 kbs_IntArr& labels, float threshold, int32_t maxClusterSize) const;
  virtual bool supportsAssignClusters() const { return true; }
  virtual int32_t assignClusters(const kbs_ObjectArr& cues, const kvc_Relator& relator,
                                 kbs_IntArr& labels, float threshold) const;
  // The one query answered with false, as this class declares no method for it.
  virtual bool supportsClusterSubSet() const { return false; }
  virtual bool supportsCompareClusters() const { return true; }
  virtual float compareClusters(const kbs_ObjectArr& a, const kbs_ObjectArr& b) const;
  virtual bool supportsCompareToCluster() const { return true; }
  // Has no cap: the probe is scored against each member.
  virtual float compareToCluster(const kvc_Cue& probe, const kbs_ObjectArr& cluster) const;

  ksm_InStream& read(ksm_InStream&) override { krt_fatal(); }
  void fields(kbs_FieldIo& io);
};
