/*
 * Updates the live tracks with each frame, then runs the detector if there is no track, one was
 * lost or a detection is due. Detections are paired with tracks by the similarity of their graphs:
 * pairs are merged, a leftover face may start a track, and a leftover track may be erased.
 * Duplicates are dropped last, before the tracks with confidence are listed. The steps share
 * `tracks_`, whose order by age settles ties and decides which duplicate survives.
 */
#include "facerec/tracker/multi_tracker.h"

#include "detector/box_param.h"
#include "facerec/tracker/detections.h"
#include "facerec/tracker/version_line.h"
#include "graph/graph_pair.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qtr_MultiTracker, qtr_DetectingTracker);

namespace {

struct Pairing {
  int32_t face;
  size_t track;
  float similarity;
};

kge_Cluster2D pointsOf(const kgp_SpatialGraph& graph) {
  kge_Cluster2D points;
  points.setSize(graph.nodeCount());
  for (int32_t i = 0; i < points.size(); ++i) points[i] = graph.node(i).position;
  return points;
}

}  // namespace

float qtr_graphShapeSimilarity(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB) {
  if (graphA.nodeCount() != graphB.nodeCount()) return kgp_similarity(graphA, graphB);
  // Without nodes the mean below would be 0 / 0.
  if (graphA.nodeCount() == 0) return 0;
  const kge_Cluster2D a = pointsOf(graphA), b = pointsOf(graphB);
  float sumOfSquares = 0;
  for (int32_t i = 0; i < a.size(); ++i) sumOfSquares += (a[i] - b[i]) * (a[i] - b[i]);
  const float distance = std::sqrt(sumOfSquares / float(a.size()));
  const float size = std::min(b.spread(), a.spread());
  // With a smaller spread of 40 and a root mean square distance of 10 this gives 40 / 50 = 0.8.
  // The test avoids 0 / 0 when both are 0.
  return size + distance > 0 ? size / (size + distance) : 0;
}

// False when a track is lost.
bool qtr_MultiTracker::updateTracks(const kim_Image& image, double time) {
  bool allFollowed = true;
  // `&=` doesn't short-circuit, so the later tracks still get the frame after one was lost.
  for (LiveTrack& live : tracks_->live) allFollowed &= live.track->update(image, time) > 0;
  return allFollowed;
}

// False when the detector will see them.
bool qtr_MultiTracker::hideTrackedFaces() {
  const auto* box = blindRegion.asOptional<qde_BoxParam>();
  if (!box || !faceDetector().clearObjects()) return false;
  // A track without confidence gets no box, so that the detector can find its face again.
  for (const LiveTrack& live : tracks_->live)
    if (live.track->conf() > 0)
      faceDetector().addObject(kts_IntRect(box->boxOfGraph(live.track->graph())));
  return true;
}

void qtr_MultiTracker::describe(const qde_DetInfoArr& detections, const kim_Image& image,
                                qde_TrackInfoArr& faces) const {
  faces.setSize(detections.size());
  for (int32_t i = 0; i < faces.size(); ++i) {
    // The record is cleared first: the array may hold an earlier frame, and a failed placement may
    // leave fields as they are.
    qde_TrackInfo& face = faces[i] = qde_TrackInfo();
    face.id = -1;
    qtr_placeLandmarks(faceDetector(), detections[i], image, face.graph, face.conf);
  }
}

// The most similar pair goes first; among equals, the earlier face and then the older track. Tells
// for each face whether it found a track.
std::vector<bool> qtr_MultiTracker::mergeIntoTracks(const qde_TrackInfoArr& faces,
                                                    const kim_Image& image, double time) {
  std::vector<LiveTrack>& live = tracks_->live;
  std::vector<Pairing> pairings;
  for (int32_t face = 0; face < faces.size(); ++face) {
    for (size_t track = 0; track < live.size(); ++track) {
      const float similarity = kgp_similarity(faces[face].graph, live[track].track->graph());
      // At a threshold of 0 the second test alone would let pairs with no similarity through.
      if (similarity > 0 && similarity >= matchGraphSimThr)
        pairings.push_back({face, track, similarity});
    }
  }
  // The pairs were collected by face and then by age of the track; only a stable sort keeps that
  // order among equals.
  std::stable_sort(pairings.begin(), pairings.end(),
                   [](auto& a, auto& b) { return a.similarity > b.similarity; });

  std::vector<bool> merged(size_t(faces.size()));
  // The flags still hold the result of the previous detection.
  for (LiveTrack& each : live) each.matched = false;
  for (const auto& [face, track, similarity] : pairings) {
    // Say face 0 and track 0 score 0.9, face 1 and track 0 score 0.8, and face 1 and track 1 score
    // 0.7. The first pair is merged, the second is skipped because its track is taken, and the
    // third is merged.
    if (merged[size_t(face)] || live[track].matched) continue;
    merged[size_t(face)] = live[track].matched = true;
    live[track].track->merge(image, faces[face].graph, faces[face].conf, time);
  }
  return merged;
}

void qtr_MultiTracker::startTrack(const qde_TrackInfo& face, const kim_Image& image, double time) {
  const krt_TmplPtr<kbs_Object> clone = prototype.as<qtr_Track>().clone();
  auto& track = kbs_as<qtr_Track>(*clone);
  int32_t& id = tracks_->nextId;
  track.start(&faceDetector(), image, face.graph, face.conf, time, id);
  // Adding 1 to INT32_MAX would overflow, so the ids begin again at 0 and can recur.
  id = id == INT32_MAX ? 0 : id + 1;
  // Appending keeps the oldest track first, which the tie-breaking and dropDuplicates rely on.
  tracks_->live.push_back({&faceDetector(), &track});
}

void qtr_MultiTracker::detectFaces(const kim_Image& image, double time) {
  configureDetector();
  const bool blind = hideTrackedFaces();
  const qde_DetInfoArr& detections = detectInRegion(image);
  // The boxes are meant for this one detection; the tracks use the same detector.
  faceDetector().clearObjects();

  qde_TrackInfoArr faces;
  // If there are only rejected guesses, `faces` stays empty. Nothing is merged or started, but
  // unmatched tracks are still judged below.
  if (qtr_holdsFaces(detections)) describe(detections, image, faces);
  const std::vector<bool> merged = mergeIntoTracks(faces, image, time);
  // A detector that could see the tracked faces ends each track it didn't confirm. A blind one
  // says nothing about the hidden faces, so there only a negative confidence ends an unmatched
  // track; one of exactly 0 lives on.
  std::erase_if(tracks_->live, [&](const LiveTrack& live) {
    return !live.matched && (!blind || live.track->conf() < 0);
  });
  // A face with no positive confidence may have been merged into a track above, but it can't start
  // one.
  for (int32_t i = 0; i < faces.size(); ++i)
    if (!merged[size_t(i)] && faces[i].conf > 0) startTrack(faces[i], image, time);
}

void qtr_MultiTracker::dropDuplicates() {
  std::vector<LiveTrack>& live = tracks_->live;
  // Erasing happens only behind `older`, so this iterator stays valid, while the end is read anew
  // on each pass.
  for (auto older = live.begin(); older != live.end(); ++older) {
    if (!(older->track->conf() > 0)) continue;  // A lost track must not end one that is listed.
    const auto isSameFace = [&](const LiveTrack& younger) {
      return qtr_graphShapeSimilarity(older->track->graph(), younger.track->graph()) >
             identityGraphSimThr;
    };
    live.erase(std::remove_if(older + 1, live.end(), isSameFace), live.end());
  }
}

int32_t qtr_MultiTracker::trackFrame(const kim_Image& image, double frameTime,
                                     qde_TrackInfoArr& out) {
  const std::vector<LiveTrack>& live = tracks_->live;
  const bool allFollowed = updateTracks(image, frameTime);
  if (live.empty() || !allFollowed || isDetectionDue()) detectFaces(image, frameTime);
  dropDuplicates();

  // dropDuplicates leaves at least the older track of a pair, so an empty list here means that
  // detectFaces has just looked at `image`.
  if (live.empty()) {
    describe(lastDetections(), image, out);
    return 0;
  }
  // If all live tracks lack confidence, the result is 0 with an empty list, without the detector's
  // guesses.
  out.setSize(0);
  for (const LiveTrack& each : live)
    if (each.track->conf() > 0) out.append(each.track->trackInfo());
  return out.size();
}

void qtr_MultiTracker::reset() {
  qtr_DetectingTracker::reset();
  *tracks_ = {};
}

bool qtr_MultiTracker::setSmoothness(float value) {
  qtr_DetectingTracker::setSmoothness(value);
  if (prototype) prototype.as<qtr_Track>().setSmoothness(value);
  return true;
}

bool qtr_MultiTracker::setQuality(float value) {
  qtr_DetectingTracker::setQuality(value);
  if (prototype) prototype.as<qtr_Track>().setQuality(value);
  return true;
}

void qtr_MultiTracker::fields(kbs_FieldIo& io) {
  qtr_version(io, descriptor(), 100);
  io("detector =                    ", detector);
  io("track =                       ", prototype);
  io("match graph sim thr =         ", matchGraphSimThr);
  io("identity graph sim thr =      ", identityGraphSimThr);
  io("detection interval =          ", detectionInterval);
  io.optional("region =                      ", region);
  io("blind region =                ", blindRegion);
  settingFields(io, 30);
  // startTrack hands no settings to the clones, so the prototype must carry this tracker's values
  // in place of those it was read with.
  if (io.reading() && prototype) {
    prototype.as<qtr_Track>().setQuality(quality);
    prototype.as<qtr_Track>().setSmoothness(smoothness);
  }
}
