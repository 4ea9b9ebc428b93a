// Clusters templates: the best connected ones are sown as seeds, the clusters grow along the
// highest scores; then clusters may be fused, dissolved or split.
#pragma once

#include <cstdint>

class kbs_IntArr;
class kbs_ObjectArr;
class kvc_Relator;

struct qfr_SowGrowSettings {
  float simThr = 0.7f;      // the threshold when the caller gives none (a negative one)
  float maxSimThr = 0.98f;  // templates above it count as copies of one picture
  float fuseThr = 1;        // 1 and above: nothing is fused
  // About how many pairs a run may score; more templates are handled in several runs. -1: no limit.
  int32_t createClustersPairsCap = 25000000;
  int32_t assignClustersPairsCap = 25000000;
};

// Whether templates from the same picture are kept apart.
enum class qfr_ImageStamps { IGNORE, SEPARATE };

// As in kvc_Clusterer.
int32_t qfr_createClusters(const qfr_SowGrowSettings& settings, qfr_ImageStamps stamps,
                           const kbs_ObjectArr& cues, const kvc_Relator& relator,
                           kbs_IntArr& labels, float threshold, int32_t maxClusterSize);
int32_t qfr_assignClusters(const qfr_SowGrowSettings& settings, qfr_ImageStamps stamps,
                           const kbs_ObjectArr& cues, const kvc_Relator& relator,
                           kbs_IntArr& labels, float threshold);
