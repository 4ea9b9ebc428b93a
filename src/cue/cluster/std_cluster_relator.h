// Scores two clusters by their members' scores.
#pragma once

#include "cue/cluster/clustering.h"
#include "cue/sim_norm.h"

class qfr_StdClusterRelator : public kbs_ObjectImpl<qfr_StdClusterRelator, kvc_ClusterRelator> {
 public:
  int32_t compareClustersPairsCap = 10000;  // larger pairs of clusters are sampled; -1: never
  qfr_SimNorm compareClustersNorm = qfr_SIM_NORM_RMS;
  qfr_SimNorm compareToClusterNorm = qfr_SIM_NORM_MAX;

  float compareClusters(const kvc_Relator& relator, const kbs_ObjectArr& a,
                        const kbs_ObjectArr& b) override;
  float compareToCluster(const kvc_Relator& relator, const kvc_Cue& probe,
                         const kbs_ObjectArr& cluster) override;

  void fields(kbs_FieldIo& io);
};
