/*
 * Follows a single face by combining four helpers at different rates. In each frame the flow moves
 * the stored graph, the revisor corrects it when its interval has passed or the flow failed, and
 * the detector takes over when it is due or the face is still lost. The optional filter then
 * smooths the result. All steps share one Face, whose confidence tells the next step whether the
 * face is held: above 0 means tracked.
 */
#include "facerec/tracker/std_tracker.h"

#include "facerec/tracker/detections.h"
#include "facerec/tracker/flow.h"
#include "facerec/tracker/pose_filter.h"
#include "facerec/tracker/revisor.h"
#include "facerec/tracker/version_line.h"
#include "graph/graph_pair.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qtr_StdTracker, qtr_DetectingTracker);

bool qtr_StdTracker::differsFrom(const kgp_SpatialGraph& candidate) const {
  // With a threshold range of 0.6 to 1 and smoothness 0.5 the limit is 0.8: a similarity of 0.7
  // counts as different, 0.9 does not.
  return kgp_similarity(candidate, face_->graph) < graphSimThr.at(smoothness);
}

// False when there is no flow, or it has lost the face.
bool qtr_StdTracker::follow(const kim_Image& image) {
  if (!flow) return false;
  face_->conf = flow.as<qtr_Flow>().track(image, face_->graph);
  return isTracking();
}

void qtr_StdTracker::revise(const kim_Image& image, kgp_SpatialGraph& candidate) {
  // Set before the early return, so an attempt without a result also restarts the interval.
  face_->revisionTime = now();
  if (!revisor || face_->graph.nodeCount() == 0) {
    // Marks the face as lost, which makes trackFrame run the detector in the same frame.
    face_->conf = -1;
    return;
  }
  auto& held = revisor.as<qtr_Revisor>();
  // The detector is lent anew before each revision that needs it.
  if (held.needsDetector()) held.setDetector(&faceDetector());
  face_->conf = held.revise(image, face_->graph, candidate);
  if (differsFrom(candidate)) face_->graph = candidate;
}

// Returns the confidence of the strongest face. Without one it is 0, and the graph stays.
float qtr_StdTracker::detect(const kim_Image& image, kgp_SpatialGraph& graph) {
  // The revisor may share this detector and leave narrowed ranges on it, so it is configured again
  // before each search.
  configureDetector();
  const qde_DetInfoArr& detections = detectInRegion(image);
  float conf = 0;
  if (qtr_holdsFaces(detections))
    qtr_placeLandmarks(faceDetector(), qtr_strongest(detections), image, graph, conf);
  return conf;
}

void qtr_StdTracker::redetect(const kim_Image& image, kgp_SpatialGraph& candidate) {
  // Must be read before the confidence is overwritten below. A face that was lost takes the
  // candidate without a comparison.
  const bool wasLost = !isTracking();
  resetFilter();
  face_->conf = detect(image, candidate);
  if (wasLost || differsFrom(candidate)) {
    face_->graph = candidate;
    face_->revisionTime = now();
  }
}

int32_t qtr_StdTracker::trackFrame(const kim_Image& image, double, qde_TrackInfoArr& out) {
  const bool detectionDue = !isTracking() || isDetectionDue();
  // Without a flow, follow returns false, so each frame that begins with a tracked face is
  // revised.
  const bool flowFailed = isTracking() && !follow(image);
  // With an interval range of 0.2 to 1 and quality 0.5, a revision is due after more than 0.6
  // seconds.
  const bool revisionDue = flowFailed || now() - face_->revisionTime > revisionInterval.at(quality);

  kgp_SpatialGraph candidate;
  if (revisionDue) revise(image, candidate);
  // Tests the confidence again, because the flow or the revision may have lost the face since
  // detectionDue was computed.
  if (detectionDue || !isTracking()) redetect(image, candidate);
  // Restarts the flow before the filter runs, so it begins from the unsmoothed graph.
  if ((revisionDue || detectionDue) && isTracking() && flow)
    flow.as<qtr_Flow>().init(image, face_->graph);
  if (auto* held = filter.asOptional<qtr_Filter>())
    qtr_smoothGraph(*held, face_->conf, now(), graphSimThr.at(smoothness), face_->graph);

  if (!isTracking()) {
    face_->conf = 0;
    out.setSize(0);
    return 0;
  }
  out.setSize(1);
  out[0].graph = face_->graph;
  out[0].id = 0;
  out[0].conf = face_->conf;
  return 1;
}

void qtr_StdTracker::resetFilter() {
  if (auto* held = filter.asOptional<qtr_Filter>()) held->reset();
}

void qtr_StdTracker::reset() {
  qtr_DetectingTracker::reset();
  // The graph itself is not cleared, so a later revision can still start from it.
  face_->revisionTime = qtr_LONG_AGO;
  face_->conf = -1;
  resetFilter();
}

void qtr_StdTracker::passSmoothnessOn() {
  if (auto* held = filter.asOptional<qtr_Filter>()) held->setSmoothness(smoothness);
}

bool qtr_StdTracker::setSmoothness(float value) {
  qtr_DetectingTracker::setSmoothness(value);
  passSmoothnessOn();
  return true;
}

void qtr_StdTracker::fields(kbs_FieldIo& io) {
  qtr_version(io, descriptor(), 100);
  io("detector =            ", detector);
  io("revisor =             ", revisor);
  io("flow =                ", flow);
  io("filter =              ", filter);
  io("graph sim thr =       ", graphSimThr);
  io("detection interval =  ", detectionInterval);
  io("revision interval =   ", revisionInterval);
  io.optional("region =              ", region);
  settingFields(io, 22);
  // Reading fills the members directly, without setSmoothness, so the filter has to be told here.
  if (io.reading()) passSmoothnessOn();
}
