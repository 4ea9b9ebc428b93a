#include "cue/cluster/std_cluster_relator.h"

#include "cue/cluster/compare_clusters.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfr_StdClusterRelator, kvc_ClusterRelator);

float qfr_StdClusterRelator::compareClusters(const kvc_Relator& relator, const kbs_ObjectArr& a,
                                             const kbs_ObjectArr& b) {
  const kvc_CueList first(a), second(b);
  const kvc_CueScorer scorer(relator, first.external() && second.external());
  return qfr_compareClusters(first, second, compareClustersPairsCap, compareClustersNorm, scorer);
}

float qfr_StdClusterRelator::compareToCluster(const kvc_Relator& relator, const kvc_Cue& probe,
                                              const kbs_ObjectArr& clusterCues) {
  const kvc_CueList cluster(clusterCues);
  const bool external = cluster.external() && probe.isKindOf(kvc_ExtCue::descriptor());
  return qfr_compareToCluster(probe, cluster, compareToClusterNorm,
                              kvc_CueScorer(relator, external));
}

void qfr_StdClusterRelator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("compare clusters pairs cap = ", compareClustersPairsCap);
  io("compare clusters norm =      ", compareClustersNorm, qfr_simNormNames);
  io("compare to cluster norm =    ", compareToClusterNorm, qfr_simNormNames);
}
