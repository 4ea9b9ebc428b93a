/*
 * Follows one face of several for a multi-face tracker. After start has lent the detector and
 * placed the graph, update moves the graph by the flow and turns to the revisor when the face is
 * lost or the last confirmation is too old, while merge offers a detection made elsewhere. The
 * shared State keeps the current confidence apart from the confirmed one, from which each flow
 * result is scaled. The base class makes each operation fatal unless it is overridden.
 */
#include "facerec/tracker/track.h"

#include "facerec/tracker/flow.h"
#include "facerec/tracker/pose_filter.h"
#include "facerec/tracker/revisor.h"
#include "facerec/tracker/version_line.h"
#include "graph/graph_pair.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qtr_Track, kbs_Object);
KBS_CLASS(qtr_StdTrack, qtr_Track);

bool qtr_Track::operator==(const kbs_Object& other) const {
  return other.isKindOf(qtr_Track::descriptor());
}

const kgp_SpatialGraph& qtr_Track::graph() const { krt_fatal(); }
float qtr_Track::conf() const { krt_fatal(); }
int32_t qtr_Track::id() const { krt_fatal(); }
qde_TrackInfo qtr_Track::trackInfo() const { krt_fatal(); }
void qtr_Track::setQuality(float) { krt_fatal(); }
void qtr_Track::setSmoothness(float) { krt_fatal(); }
void qtr_Track::start(qde_Detector*, const kim_Image&, const kgp_SpatialGraph&, float, double,
                      int32_t) {
  krt_fatal();
}
float qtr_Track::update(const kim_Image&, double) { krt_fatal(); }
void qtr_Track::merge(const kim_Image&, const kgp_SpatialGraph&, float, double) { krt_fatal(); }

void qtr_StdTrack::setSmoothness(float value) {
  smoothness = value;
  if (auto* held = filter.asOptional<qtr_Filter>()) held->setSmoothness(value);
}

bool qtr_StdTrack::differsFrom(const kgp_SpatialGraph& candidate) const {
  return kgp_similarity(candidate, graph()) < graphSimThr.at(smoothness);
}

void qtr_StdTrack::moveTo(const kim_Image& image, const kgp_SpatialGraph& graph) {
  state_->face.graph = graph;
  // The flow is used without a check for an empty reference, so a track needs one, unlike the
  // filter, which may be absent.
  flow.as<qtr_Flow>().init(image, state_->face.graph);
}

void qtr_StdTrack::confirm(float conf, double time) {
  // Sets both confidences, so the product formed in update starts from this value.
  state_->confirmedConf = state_->face.conf = conf;
  state_->confirmedTime = time;
}

void qtr_StdTrack::start(qde_Detector* detector, const kim_Image& image,
                         const kgp_SpatialGraph& graph, float conf, double time, int32_t id) {
  revisor.as<qtr_Revisor>().setDetector(detector);
  // Without a detector the track does not count as started, and update is then fatal.
  state_->started = detector != nullptr;
  state_->face.id = id;
  confirm(conf, time);
  moveTo(image, graph);
}

void qtr_StdTrack::revise(const kim_Image& image, double time) {
  kgp_SpatialGraph revised;
  // The time is renewed even when the revisor fails. The face is then lost, so update revises
  // again in the next frame regardless of the interval.
  confirm(revisor.as<qtr_Revisor>().revise(image, graph(), revised), time);
  // The confidence is tested first, because a failed revision may leave the revised graph empty.
  if (conf() > 0 && differsFrom(revised)) moveTo(image, revised);
}

float qtr_StdTrack::update(const kim_Image& image, double time) {
  krt_require(state_->started);
  qde_TrackInfo& face = state_->face;
  if (face.conf > 0)
    face.conf = flow.as<qtr_Flow>().track(image, face.graph) * state_->confirmedConf;
  // The negated comparison also treats a confidence that is not a number as lost.
  if (!(face.conf > 0) || time - state_->confirmedTime > revisionInterval.at(quality))
    revise(image, time);
  if (auto* held = filter.asOptional<qtr_Filter>())
    qtr_smoothGraph(*held, face.conf, time, graphSimThr.at(smoothness), face.graph);
  return face.conf;
}

void qtr_StdTrack::merge(const kim_Image& image, const kgp_SpatialGraph& graph, float conf,
                         double time) {
  // A detection close to a followed face is dropped whole: neither its confidence nor its time is
  // taken over, so the revision interval runs on.
  if (state_->face.conf > 0 && !differsFrom(graph)) return;
  confirm(conf, time);
  moveTo(image, graph);
  // Drops the smoothing history, so the filter does not pull the graph back towards its old place.
  if (auto* held = filter.asOptional<qtr_Filter>()) held->reset();
}

void qtr_StdTrack::fields(kbs_FieldIo& io) {
  qtr_versionOnceRepeated(io, descriptor(), 101);
  io("revisor =           ", revisor);
  io("flow =              ", flow);
  io("filter =            ", filter);
  io("graph sim thr =     ", graphSimThr);
  io("revision interval = ", revisionInterval);
  io("quality =           ", quality);
  io("smoothness =        ", smoothness);
  // Hands the smoothness just read to the filter, which was read before it.
  if (io.reading()) setSmoothness(smoothness);
}
