/*
 * Ties the stored settings to the search that scans with them. The `prepared` flag of the search
 * links the two: changing a range clears it, and the next detection then sets up the scanner and
 * lists the features again. Reading does this at once, so a fresh model is ready without a
 * detection.
 */
#include "patchfeature/scan/sat_detector.h"

#include "kernel/runtime/object_class.h"
#include "patchfeature/scan/held_features.h"

KBS_CLASS(qpf_SatDetector, qde_Detector);

const kgp_SpatialGraph& qpf_SatDetector::refGraph() const {
  return settings.refGraph.as<kgp_SpatialGraph>();
}

const kgp_SpatialGraph& qpf_SatDetector::refGraph(int32_t gdx) const {
  return search_.refGraph(settings, gdx);
}

void qpf_SatDetector::setRange(float minDistance, float maxDistance) {
  settings.setRange(minDistance, maxDistance);
  // The scanner has its own copy of the scales, which only `prepare` renews.
  search_.prepared = false;
}

bool qpf_SatDetector::setRollRange(float start, float width) {
  return search_.setRollRange(settings, {start, width});
}

bool qpf_SatDetector::graphOf(const qde_DetInfo& info, const kim_Image&, kgp_SpatialGraph& graph,
                              float* conf) {
  qde_placeRefGraph(refGraph(info.gdx), patchWidth(), patchHeight(), info, graph);
  if (conf) *conf = info.act;
  return true;
}

const kbs_ObjectRef* qpf_SatDetector::featureOf(const kbs_Object* object) {
  const auto* detector = kbs_maybe<qpf_SatDetector>(object);
  return detector ? &detector->settings.feature : nullptr;
}

// The features must be listed before they are compacted, because compacting walks through that
// list.
void qpf_SatDetector::prepare() {
  if (search_.prepared) return;
  search_.setUpScanner(settings);
  qpf_listFeatures(settings.feature, search_.features);
  search_.compactFeatures(settings);
  search_.prepared = true;
}

int32_t qpf_SatDetector::detectInGrey(const kim_ByteImage& image, const kts_IntRect& region,
                                      qde_DetInfoArr& out) {
  prepare();
  return search_.detect(settings, image, region, out);
}

void qpf_SatDetector::fields(kbs_FieldIo& io) {
  settings.fields(io);
  if (io.reading()) {
    // The feature list still belongs to the old model. Reading has also put the scales back to -1,
    // so `prepare` falls back on the default range.
    search_.forgetModel();
    prepare();
  }
}
