/*
 * Connects the relator interface to the shared functions for clustering and comparing. Creating
 * and assigning clusters use the stored settings and score pairs with the relator that the caller
 * passes in. The comparisons get no such relator, so there the cues score each other. Labels are
 * changed in place.
 */
#include "cue/cluster/advanced_sow_grow_relator.h"

#include "cue/cluster/compare_clusters.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfr_AdvancedSowGrowRelator, kvc_Relator);

int32_t qfr_AdvancedSowGrowRelator::createClusters(const kbs_ObjectArr& cues,
                                                   const kvc_Relator& relator, kbs_IntArr& labels,
                                                   float threshold, int32_t maxClusterSize) const {
  // With IGNORE no image stamps are requested, so templates of one picture may share a cluster
  // like any others. A negative or NaN threshold selects settings.simThr.
  return qfr_createClusters(settings, qfr_ImageStamps::IGNORE, cues, relator, labels, threshold,
                            maxClusterSize);
}

int32_t qfr_AdvancedSowGrowRelator::assignClusters(const kbs_ObjectArr& cues,
                                                   const kvc_Relator& relator, kbs_IntArr& labels,
                                                   float threshold) const {
  return qfr_assignClusters(settings, qfr_ImageStamps::IGNORE, cues, relator, labels, threshold);
}

// The comparison templates call their score as score(a, b), which a member function does not allow
// directly.
static float similarity(const kvc_Cue& a, const kvc_Cue& b) { return a.similarity(b); }

float qfr_AdvancedSowGrowRelator::compareClusters(const kbs_ObjectArr& a,
                                                  const kbs_ObjectArr& b) const {
  // With a cap of 10000, groups of 99 and 100 cues have all 9900 pairs scored, while two groups of
  // 100 reach the cap and are sampled.
  return qfr_compareClusters(kvc_CueList(a), kvc_CueList(b), compareClustersPairsCap,
                             compareClustersNorm, similarity);
}

float qfr_AdvancedSowGrowRelator::compareToCluster(const kvc_Cue& probe,
                                                   const kbs_ObjectArr& cluster) const {
  return qfr_compareToCluster(probe, kvc_CueList(cluster), compareToClusterNorm, similarity);
}

void qfr_AdvancedSowGrowRelator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("sim thr =                    ", settings.simThr);
  io("max sim thr =                ", settings.maxSimThr);
  io("fuse thr =                   ", settings.fuseThr);
  io("create clusters pairs cap =  ", settings.createClustersPairsCap);
  io("assign clusters pairs cap =  ", settings.assignClustersPairsCap);
  io("compare clusters pairs cap = ", compareClustersPairsCap);
  io("compare clusters norm =      ", compareClustersNorm, qfr_simNormNames);
  io("compare to cluster norm =    ", compareToClusterNorm, qfr_simNormNames);
}
