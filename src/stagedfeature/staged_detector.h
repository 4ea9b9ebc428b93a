// What the grey and the colour face detectors share: how hits become detections, and how landmarks
// are put on them.
#pragma once

#include "detector/detector.h"
#include "detector/merge_hits.h"
#include "kernel/basic/object_ref.h"

class qsf_StagedDetector : public qde_Detector {
 public:
  qde_MergeParam mergeParam;
  kbs_ObjectRef referenceGraph;  // a kgp_SpatialGraph, in pixels of the window
  kbs_ObjectRef panMap;          // both optional: angle maps of the detector's family
  kbs_ObjectRef tiltMap;

  using qde_Detector::refGraph;
  const kgp_SpatialGraph& refGraph() const override;
  using qde_Detector::graphOf;
  bool graphOf(const qde_DetInfo& info, kgp_SpatialGraph& graph) override;

 protected:
  static constexpr float smallestScale = 0.2f;

  // Makes the detector derive its channels and limits anew before the next picture.
  virtual void unprepare() = 0;

  static int32_t wholeSensitivity(float value);  // rounded and limited; NaN counts as 0

  template <class Map>
  void mapAngles(qde_DetInfo& face) const {
    if (const auto* map = panMap.asOptional<Map>()) face.pan = map->map(face.pan);
    if (const auto* map = tiltMap.asOptional<Map>()) face.tilt = map->map(face.tilt);
  }
};
