/*
 * Stores the detector's model, derives the window size from the feature where none is given, and
 * turns face sizes into scales. `setRange` divides by the distance of two reference nodes and
 * hands the result to `setScales`, whose range lasts until the next reading. Reading also accepts
 * older layouts, whose retired entries are read and then dropped or refused.
 */
#include "patchfeature/scan/sat_detector_settings.h"

#include <algorithm>

#include "detector/pose_geometry.h"
#include "kernel/basic/field_io.h"
#include "patchfeature/scan/held_features.h"

namespace {

// Null for an object that is neither a feature nor a collection.
const qpf_Feature* leadingFeature(const kbs_ObjectRef& held) {
  // The first feature speaks for the whole collection, both for the patch size and for roll steps.
  if (qpf_heldCollection(held)) return &qpf_firstFeature(held);
  return kbs_maybe<qpf_Feature>(&held.as<kbs_Object>());
}

// Older versions have settings that are gone. Those that would change the result must be unused.
void readRetiredPreFilter(kbs_FieldIo& io) {
  bool preFilter = false;
  io("pre filter =", preFilter);
  krt_require(!preFilter);
}

// Both values can be dropped, because the versions that have them must also have an empty pre
// feature, which `fields` checks.
void readRetiredPreScan(kbs_FieldIo& io) {
  int32_t stride = 0;
  float activity = 0;
  io("pre scan stride =", stride);
  io("pre scan activity =", activity);
}

kbs_ObjectRef readRetiredFeature(kbs_FieldIo& io, const char* label) {
  kbs_ObjectRef feature;
  io(label, feature);
  return feature;
}

}  // namespace

float qpf_refDistance(const kgp_SpatialGraph& graph, int32_t id1, int32_t id2) {
  const float distance = qde_nodeDistance(graph, id1, id2);
  // The distance becomes a divisor in `setRange`, so zero can't be let through.
  krt_require(distance > 0);
  return distance;
}

int32_t qpf_SatDetectorSettings::windowWidth() const {
  if (patchWidth != -1) return patchWidth;
  const qpf_Feature* leading = leadingFeature(feature);
  return leading ? leading->patchWidth() : 0;
}

int32_t qpf_SatDetectorSettings::windowHeight() const {
  if (patchHeight != -1) return patchHeight;
  const qpf_Feature* leading = leadingFeature(feature);
  return leading ? leading->patchHeight() : 0;
}

bool qpf_SatDetectorSettings::hasRollSteps() const {
  // An empty reference has to be caught here, since `leadingFeature` is fatal on it; this query
  // answers false instead.
  const qpf_Feature* leading = feature ? leadingFeature(feature) : nullptr;
  return leading && leading->hasRollSteps();
}

// With reference nodes 12 pixels apart in the patch, a range of 24 to 120 pixels gives the scales
// 2 to 10.
void qpf_SatDetectorSettings::setRange(float minDistance, float maxDistance) {
  const float distance = qpf_refDistance(refGraph.as<kgp_SpatialGraph>(), refId1, refId2);
  setScales(minDistance / distance, maxDistance / distance);
}

void qpf_SatDetectorSettings::setScales(float lowest, float highest) {
  maxScale = highest;
  // A lowest scale above the highest is pulled down to it: (5, 3) becomes 3 to 3, and (0.5, 4)
  // becomes 1 to 4.
  minScale = std::max(1.0f, std::min(lowest, highest));
}

void qpf_SatDetectorSettings::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(106);
  io("patch width =   ", patchWidth);
  io("patch height =  ", patchHeight);
  io("min def scale = ", minDefScale);
  io("max def scale = ", maxDefScale);
  io("scale step =    ", scaleStep);
  io("overlap thr =   ", overlapThr);
  io("border width =  ", borderWidth);
  io("border height = ", borderHeight);
  io("ref graph = ", refGraph);
  io("ref id 1 =  ", refId1);
  io("ref id 2 =  ", refId2);
  // Each layout has its own mix of retired entries. Version 101 has the pre filter, the pre scan
  // and the pre feature; version 103 has the pre filter and a second feature, which is read and
  // ignored.
  if (version <= 105) readRetiredPreFilter(io);
  if (version <= 101) readRetiredPreScan(io);
  if (version >= 101) io("hit limit = ", hitLimit);
  if (version <= 101) krt_require(!readRetiredFeature(io, "pre feature ="));
  io("feature = ", feature);
  if (version == 103) readRetiredFeature(io, "feature r45 =");
  // Reading an older version leaves these two members as they were before.
  if (version >= 105) {
    io("compact features = ", compactFeatures);
    io("min contrast = ", minContrast);
  }
  // A range set for the previous model would be wrong for another reference graph, so the defaults
  // apply again.
  if (io.reading()) minScale = maxScale = -1;
}
