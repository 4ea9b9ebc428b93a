#include "detector/face_queue.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "detector/rotation.h"
#include "image/byte_image.h"

// Trackers do this for every frame, so four chains of multiplications run side by side.
static uint64_t hashOf(const uint8_t* pixels, int64_t count) {
  uint64_t lanes[4] = {1, 2, 3, 4};
  const auto add = [&lanes](int lane, const uint8_t* from, int64_t bytes) {
    uint64_t word = 0;
    std::memcpy(&word, from, size_t(bytes));
    lanes[lane] = std::rotl((lanes[lane] ^ word) * 0x9E3779B97F4A7C15, 32);
  };
  int64_t i = 0;
  for (; i + 32 <= count; i += 32)
    for (int lane = 0; lane < 4; ++lane) add(lane, pixels + i + 8 * lane, 8);
  for (; i < count; i += 8) add(0, pixels + i, std::min<int64_t>(8, count - i));
  return lanes[0] ^ std::rotl(lanes[1], 16) ^ std::rotl(lanes[2], 32) ^ std::rotl(lanes[3], 48);
}

// Of all pixels of the grey picture; 0 without one.
static uint64_t pictureHash(const kbs_ObjectSet& items) {
  if (!items.contains(kpi_MAIN_BYTE_IMAGE)) return 0;
  const auto* picture = kbs_maybe<kim_ByteImage>(items.element(kpi_MAIN_BYTE_IMAGE));
  if (!picture) return 0;
  return hashOf(picture->data(), picture->size()) ^ uint64_t(picture->width());
}

void qde_FaceQueue::takeSnapshot(const kpi_CommonDCR& record) {
  snapshot_ = record.items();
  pictureHash_ = pictureHash(snapshot_);
  startInOrder(0);
}

void qde_FaceQueue::keepOnlyFor(const kpi_CommonDCR& record) {
  // The snapshot is compared as well: the record may hold a copy, and the original be overwritten.
  if (!isEmpty() &&
      (pictureHash(record.items()) != pictureHash_ || pictureHash(snapshot_) != pictureHash_))
    startInOrder(0);
}

void qde_FaceQueue::start(const kbs_IntArr& order) {
  order_ = order;
  next_ = 0;
}

void qde_FaceQueue::startInOrder(int32_t count) {
  order_.setSize(count);
  order_.setIndexSequence(kbs_ASCENDING);
  next_ = 0;
}

void qde_FaceQueue::startStrongestFirst(const qde_DetInfoArr& detections) {
  start(detections.sortByAct(kbs_DESCENDING));
  if (!isEmpty() && detections[order_[0]].act < 0) order_.resize(1);
}

void qde_FaceQueue::startStrongestFirst(const kbs_FloatArr& activities) {
  start(kbs_FloatArr().sortIndexed(activities, kbs_DESCENDING));
  if (!isEmpty() && activities[order_[0]] < 0) order_.resize(1);
}

void qde_FaceQueue::writeFace(kpi_CommonDCR& record, const kgp_SpatialGraph& graph,
                              const kts_FloatRect& box, float activity) const {
  record.items() = snapshot_;
  record.setConfidence(float((double(activity) + 1) * 0.5));
  record.make<kts_FloatRect>(kpi_FACADE_BOUNDING_BOX) = box;
  record.setApproved(activity > 0);
  record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH) = graph;
  record.make<kgp_SpatialGraph>(kpi_FACADE_GRAPH) = graph;
  record.items().remove(kpi_POSE_INFO);  // of another face; not every finder writes a new one
}

kbs_FloatArr& qde_writePose(kpi_CommonDCR& record, const kts_Float3DVec& angles) {
  return record.make<kbs_FloatArr>(kpi_POSE_INFO) = qde_toFloatVec(angles);
}
