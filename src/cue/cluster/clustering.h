// Grouping templates, and scoring groups. Clusters are numbered from 0, one label a template in
// the order of the cues; a negative label means none.
#pragma once

#include "kernel/runtime/object_impl.h"

class kbs_IntArr;
class kbs_ObjectArr;
class kvc_Cue;
class kvc_Relator;

// Labels for `count` new clusters of these cues: the numbers after the highest label, and after
// INT32_MAX those from 0 on that no cue has.
kbs_IntArr kvc_newLabels(const kbs_IntArr& labels, int32_t cues, int32_t count);

class kvc_Clusterer : public kbs_ObjectImpl<kvc_Clusterer, kbs_Object> {
 public:
  // `labels` may view memory of the application: it is written in place and never resized.
  virtual int32_t createClusters(const kbs_ObjectArr& cues, const kvc_Relator& relator,
                                 kbs_IntArr& labels, float threshold, int32_t maxClusterSize) = 0;
  virtual int32_t assignClusters(const kbs_ObjectArr& cues, const kvc_Relator& relator,
                                 kbs_IntArr& labels, float threshold) = 0;
  virtual int32_t createClusterSubSet(const kbs_ObjectArr& cues, const kvc_Relator& relator,
                                      int32_t count, kbs_IntArr& indices) = 0;

  bool operator==(const kbs_Object& other) const override;
};

class kvc_ClusterRelator : public kbs_ObjectImpl<kvc_ClusterRelator, kbs_Object> {
 public:
  virtual float compareClusters(const kvc_Relator& relator, const kbs_ObjectArr& a,
                                const kbs_ObjectArr& b) = 0;
  virtual float compareToCluster(const kvc_Relator& relator, const kvc_Cue& probe,
                                 const kbs_ObjectArr& cluster) = 0;

  bool operator==(const kbs_Object& other) const override;
};
