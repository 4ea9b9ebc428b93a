// How trackers and revisors read a detector's list.
#pragma once

#include <algorithm>

#include "detector/detector.h"

// A detector that finds no face may still list its best guess, with a negative activity.
inline bool qtr_holdsFaces(const qde_DetInfoArr& detections) {
  return detections.size() > 0 && !(detections[0].act < 0);
}

// The first of the strongest. The list must not be empty.
inline const qde_DetInfo& qtr_strongest(const qde_DetInfoArr& detections) {
  return *std::max_element(detections.begin(), detections.end(),
                           [](auto& a, auto& b) { return a.act < b.act; });
}

// As the detector's graphOf, but with two things that a landmark detector in it doesn't know: the
// face keeps its roll, and a rejected window its negative activity as confidence.
void qtr_placeLandmarks(qde_Detector& detector, const qde_DetInfo& face, const kim_Image& image,
                        kgp_SpatialGraph& graph, float& conf);
