/*
 * Copies, clears and stores a tree together with its patch data, and can also build one from a
 * cascade.
 */
#include "rectfeature/feature/tree_feature.h"

#include "kernel/runtime/object_class.h"
#include "rectfeature/feature/cascade_feature.h"

KBS_CLASS(krf_TreeFeature, krf_StoredPatch);

kbs_Object& krf_TreeFeature::copy(const kbs_Object& other) {
  const auto* cascade = kbs_maybe<krf_CascadeFeature>(&other);
  if (!cascade) return kbs_ObjectImpl::copy(other);
  // This takes over the patch data alone. The stages have another form than root_, so assignChain
  // has to turn them into nodes.
  krf_StoredPatch::operator=(*cascade);
  root_.assignChain(cascade->stages());
  return *this;
}

void krf_TreeFeature::clear() {
  clearReferencePoints();
  patchWidth_ = patchHeight_ = 0;
  root_.clear();
}

void krf_TreeFeature::fields(kbs_FieldIo& io) {
  io.version(100);
  io("ref cluster = ", refCluster_);
  io("ref id arr =  ", refIds_);
  io("patch width =  ", patchWidth_);
  io("patch height = ", patchHeight_);
  io("preferred scan param = ", scanParam_);
  io("root = ", root_);
}
