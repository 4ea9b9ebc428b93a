/*
 * Hands out the sites of a face model by index, either from a stored list or as pairs made from
 * another model. A site comes as a copy of its figures that still shares the maps, so mirroring it
 * leaves the model's own figures alone.
 */
#include "featurevector/cuemodel/cue_models.h"

#include "featurevector/creator/feature_vector_creator.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qfv_CueModel, kbs_Object);
KBS_CLASS(qfv_CueInfoList, qfv_CueModel);
KBS_CLASS(qfv_SymCueModel, qfv_CueModel);

bool qfv_CueModel::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

qfv_CueInfo qfv_CueModel::cueInfo(int32_t i) const {
  qfv_CueInfo site;
  cueInfo(i, site);
  return site;
}

int32_t qfv_CueModel::totalValueCount() const {
  int64_t total = 0;
  // Summed in 64 bits, so that a total beyond int32_t is noticed instead of wrapping.
  for (int32_t i = 0; i < size(); ++i) total += valueCount(i);
  krt_require(total <= INT32_MAX);
  return int32_t(total);
}

qfv_CueInfo qfv_CueInfoList::sharedCueInfo(int32_t i) const {
  qfv_CueInfo site;
  site.share(list.elementAs<qfv_CueInfo>(i));
  return site;
}

void qfv_CueInfoList::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("list = ", list);
}

int32_t qfv_SymCueModel::size() const {
  return qfr_checkedCount(baseModel.as<qfv_CueModel>().size(), 2);
}

qfv_CueInfo qfv_SymCueModel::sharedCueInfo(int32_t i) const {
  // Even indices give a base site and odd ones its mirror image: index 5 is base site 2, mirrored.
  qfv_CueInfo site = baseModel.as<qfv_CueModel>().sharedCueInfo(i >> 1);
  if (i & 1) site.mirror();
  return site;
}

void qfv_SymCueModel::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("base model = ", baseModel);
}

kgp_SpatialGraph qfv_cueGraph(const qfv_CueModel& model) {
  kgp_SpatialGraph graph;
  for (int32_t i = 0; i < model.size(); ++i) {
    kgp_SpatialNode* node = graph.appendNode();
    node->id = -1;
    node->position = model.sharedCueInfo(i).pos;
  }
  return graph;
}
