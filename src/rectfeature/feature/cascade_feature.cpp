#include "rectfeature/feature/cascade_feature.h"

#include "kernel/runtime/object_class.h"
#include "rectfeature/feature/tree_feature.h"

KBS_CLASS(krf_CascadeFeature, krf_StoredPatch);

float krf_CascadeFeature::evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                                   int32_t mirrorMode) const {
  return stages_.evaluate(integral, x, y, scale, mirrorMode);
}

float krf_CascadeFeature::evaluate(const kim_IntImage& integral, int32_t x, int32_t y,
                                   float scale) const {
  return stages_.evaluate(integral, x, y, scale, std::nullopt);
}

void krf_CascadeFeature::evaluateRow(const kim_IntImage& integral, const krf_WindowRow& row,
                                     float* scores) const {
  stages_.evaluateRow(integral, row, scores);
}

void krf_CascadeFeature::draw(kim_FloatImage& out) const {
  stages_.draw(patchWidth_, patchHeight_, out);
}

kbs_Object& krf_CascadeFeature::copy(const kbs_Object& other) {
  const auto* tree = kbs_maybe<krf_TreeFeature>(&other);
  if (!tree) return kbs_ObjectImpl::copy(other);
  convertTree(*tree);
  return *this;
}

void krf_CascadeFeature::convertTree(const krf_TreeFeature& tree) {
  clear();
  krf_StoredPatch::operator=(tree);
  for (const krf_NodeFeature* node = &tree.root(); node && node->feature();
       node = node->upperNode()) {
    stages_.append(*node->feature(), node->threshold);
    slopes_.append(0);
  }
}

void krf_CascadeFeature::clear() {
  stages_.clear();
  slopes_.clearArr();
  clearReferencePoints();
}

void krf_CascadeFeature::fields(kbs_FieldIo& io) {
  const int32_t version = io.version(102);
  stages_.fields(io, "feature arr = ", "thr arr =     ");
  if (version == 101) readTwoReferenceNodes(io);
  if (version >= 102) {
    io("ref cluster = ", refCluster_);
    io("ref id arr =  ", refIds_);
  }
  if (version >= 101) {
    io("patch width =  ", patchWidth_);
    io("patch height = ", patchHeight_);
  }
  if (version >= 102) io("preferred scan param = ", scanParam_);
  io("slp arr = ", slopes_);
}

void krf_CascadeFeature::readTwoReferenceNodes(kbs_FieldIo& io) {
  refCluster_.setSize(2);
  refIds_.setSize(2);
  io("ref node pos 0 =", refCluster_[0]);
  io("ref node pos 1 =", refCluster_[1]);
  io("ref node id 0 =", refIds_[0]);
  io("ref node id 1 =", refIds_[1]);
}
