#include "detector/face_queue.h"

#include <map>

#include "detector/rotation.h"
#include "image/image.h"

// Modules don't write over these, but the application may before it fetches the next face.
static bool isSetByApplication(int32_t id) {
  return id == kpi_IMAGE_ID || id == kpi_IMAGE_TAG || id == kpi_ACQUISITION_TIME ||
         id == kpi_USER_DATA;
}

// Later modules may write over the items, so they are copied. Images are shared instead: while
// somebody else holds one, modules and new pictures are given another to write into. Ids that share
// an object share its copy.
static void copyItems(kbs_ObjectSet& items) {
  std::map<const kbs_Object*, krt_TmplPtr<kbs_Object>> copies;
  for (int32_t i = 0; i < items.size(); ++i) {
    krt_TmplPtr<kbs_Object>& item = items.ref(items.idAt(i)).object;
    if (!item || isSetByApplication(items.idAt(i))) continue;
    if (auto* image = kbs_maybe<kim_Image>(item.get())) {
      *image->isShared = true;
      continue;
    }
    krt_TmplPtr<kbs_Object>& copy = copies[item.get()];
    if (!copy) copy = item->clone();
    item = copy;
  }
}

// Gives the record a picture of its own in place of one that the faces of an earlier search show.
static void separatePicture(kpi_CommonDCR& record) {
  for (const int32_t id : {kpi_MAIN_BYTE_IMAGE, kpi_MAIN_UV_IMAGE}) {
    auto* image = kbs_maybe<kim_Image>(record.findObject(id));
    if (!image || !*image->isShared) continue;
    if (int64_t(image->count) > record.idCount(*image))
      record.replace(*image, image->clone());
    else
      *image->isShared = false;
  }
}

void qde_FaceQueue::takeSnapshot(kpi_CommonDCR& record) {
  snapshot_.clear();
  // The application may put in the next picture before it fetches the first face. That picture is
  // written into the images of the snapshot, so no earlier face may show them.
  separatePicture(record);
  snapshot_ = record.items();
  clear();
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
                              const kts_FloatRect& box, float activity) {
  record.items() = snapshot_;
  if (isEmpty())
    snapshot_.clear();  // Modules can then write into the images at hand.
  else
    copyItems(record.items());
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
