/*
 * Keeps a patch size beside a tree of nodes, and turns a cascade into such a tree when one is
 * copied in.
 */
#include "rectfeature/feature/local_tree_feature.h"

#include "kernel/runtime/object_class.h"
#include "rectfeature/feature/local_cascade_feature.h"

KBS_CLASS(krf_LocalTreeFeature, krf_Feature);

kbs_Object& krf_LocalTreeFeature::copy(const kbs_Object& other) {
  const auto* cascade = kbs_maybe<krf_LocalCascadeFeature>(&other);
  if (!cascade) return kbs_ObjectImpl::copy(other);
  patchWidth_ = cascade->patchWidth();
  patchHeight_ = cascade->patchHeight();
  root_.assignChain(cascade->stages());
  return *this;
}

krf_Feature& krf_LocalTreeFeature::assign(const krf_Feature& other) {
  // Goes through the copy above, so a cascade is converted here too.
  copy(other);
  return *this;
}

void krf_LocalTreeFeature::clear() {
  patchWidth_ = patchHeight_ = 0;
  // Without a feature the root scores 1 for any window.
  root_.clear();
}

void krf_LocalTreeFeature::fields(kbs_FieldIo& io) {
  io.version(100);
  io("patch width =  ", patchWidth_);
  io("patch height = ", patchHeight_);
  io("root = ", root_);
}
