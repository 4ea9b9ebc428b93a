// For modules that work on landmarks and may be set to process records that aren't approved.
#pragma once

#include "graph/spatial_graph.h"
#include "pipeline/common_dcr.h"

// True for a picture in which a finder found nothing. A module lets it pass. Such a finder leaves
// no landmarks or, where it could not even guess, landmarks that all lie in one point.
inline bool kpi_hasNoFace(const kpi_CommonDCR& record, int32_t graphId = kpi_MAIN_SPATIAL_GRAPH) {
  if (record.approved()) return false;
  const auto* graph = record.find<kgp_SpatialGraph>(graphId);
  if (!graph) return true;
  const kts_FloatRect box = graph->boundingBox(kgp_ALL_NODES);
  return graph->nodeCount() > 1 && box.width() == 0 && box.height() == 0;
}
