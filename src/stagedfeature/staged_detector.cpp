#include "stagedfeature/staged_detector.h"

#include <algorithm>
#include <cmath>

#include "kernel/runtime/convert.h"

const kgp_SpatialGraph& qsf_StagedDetector::refGraph() const {
  return referenceGraph.as<kgp_SpatialGraph>();
}

bool qsf_StagedDetector::graphOf(const qde_DetInfo& info, kgp_SpatialGraph& graph) {
  qde_placeRefGraph(refGraph(), patchWidth(), patchHeight(), info, graph);
  return true;
}

int32_t qsf_StagedDetector::wholeSensitivity(float value) {
  return std::isnan(value) ? 0 : krt_roundToInt32(std::clamp(value, -1e6f, 1e6f));
}
