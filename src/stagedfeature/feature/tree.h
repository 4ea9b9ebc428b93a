// Decision trees of grey features: the activity of earlier features chooses the one that judges the
// patch. A tree has no stages of its own, so it serves classifiers and landmark detectors; a face
// detector, which counts and clips stages, refuses it.
#pragma once

#include "kernel/basic/object_ref.h"
#include "stagedfeature/feature/feature.h"

// An inner node. Each of its three features may be missing.
class qlf_Branch : public kbs_ObjectImpl<qlf_Branch, qlf_Feature> {
 public:
  kbs_ObjectRef eval;  // Its activity is added to that of the verdict.
  float thr = 0;
  kbs_ObjectRef pos;  // goes on when the sum reaches the threshold; without it the patch passes
  kbs_ObjectRef neg;  // goes on otherwise; without it the patch is rejected

  // These are those of `eval`, and fatal without it.
  const qlf_Specs& specs() const override { return eval.as<qlf_Feature>().specs(); }
  int32_t patchWidth() const override { return eval.as<qlf_Feature>().patchWidth(); }
  int32_t patchHeight() const override { return eval.as<qlf_Feature>().patchHeight(); }
  qsf_Footprint footprint() const override;

  float activity(const qlf_Patch& patch) const override;  // at the end of the path that it takes
  using qlf_Feature::evaluate;
  // The confidence starts anew, from the sum. Without `eval` the verdict stays as it is.
  int32_t evaluate(const qlf_Patch& patch, qlf_Opinion& opinion) const override;

  void rotate(float degrees) override;
  void mirror(float axis) override;
  void fields(kbs_FieldIo& io);
};

// Holds the top node, and the pose that the whole tree stands for. Without a root it passes every
// patch and has no patch size.
class qlf_Tree : public kbs_ObjectImpl<qlf_Tree, qlf_Feature> {
 public:
  kbs_ObjectRef root;  // a qlf_Feature, usually a branch
  qlf_Specs poseSpecs;

  int32_t activeStages() const override { return -1; }
  const qlf_Specs& specs() const override { return poseSpecs; }
  void setSpecs(const qlf_Specs& specs) override { poseSpecs = specs; }
  int32_t patchWidth() const override { return root.as<qlf_Feature>().patchWidth(); }
  int32_t patchHeight() const override { return root.as<qlf_Feature>().patchHeight(); }
  qsf_Footprint footprint() const override;

  float activity(const qlf_Patch& patch) const override;
  using qlf_Feature::evaluate;
  int32_t evaluate(const qlf_Patch& patch, qlf_Opinion& opinion) const override;
  int32_t evaluate(const qlf_Patch& patch) const override;

  void rotate(float degrees) override;
  void mirror(float axis) override;
  void fields(kbs_FieldIo& io);
};
