// The clusterers of model files.
#pragma once

#include "cue/cluster/cluster_subset.h"
#include "cue/cluster/clustering.h"
#include "cue/cluster/sow_grow.h"

template <class Self, qfr_ImageStamps stamps>
class qfr_SowGrowClustererImpl : public kbs_ObjectImpl<Self, kvc_Clusterer> {
 public:
  qfr_SowGrowSettings settings;

  int32_t createClusters(const kbs_ObjectArr& cues, const kvc_Relator& relator, kbs_IntArr& labels,
                         float threshold, int32_t maxClusterSize) override {
    return qfr_createClusters(settings, stamps, cues, relator, labels, threshold, maxClusterSize);
  }
  int32_t assignClusters(const kbs_ObjectArr& cues, const kvc_Relator& relator, kbs_IntArr& labels,
                         float threshold) override {
    return qfr_assignClusters(settings, stamps, cues, relator, labels, threshold);
  }
  int32_t createClusterSubSet(const kbs_ObjectArr& cues, const kvc_Relator& relator, int32_t count,
                              kbs_IntArr& indices) override {
    return qfr_selectSubSet(cues, relator, count, indices);
  }
};

class qfr_SowGrowClusterer
    : public qfr_SowGrowClustererImpl<qfr_SowGrowClusterer, qfr_ImageStamps::IGNORE> {
 public:
  void fields(kbs_FieldIo& io);
};

// Keeps templates from the same picture apart, as far as their relator knows the picture.
class qfr_SowGrowStampClusterer
    : public qfr_SowGrowClustererImpl<qfr_SowGrowStampClusterer, qfr_ImageStamps::SEPARATE> {
 public:
  void fields(kbs_FieldIo& io);
};
