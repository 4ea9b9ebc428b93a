// What the landmark detectors and the attribute classifiers share: they ask a grey feature about
// windows of a small image, and weigh its verdicts.
#pragma once

#include "image/byte_image.h"
#include "image/int_image.h"
#include "kernel/basic/object_ref.h"
#include "stagedfeature/feature/feature.h"
#include "stagedfeature/feature/patch_size.h"

// Fill the image, prepare, then judge any number of windows.
class qlf_WindowJudge {
 public:
  kim_ByteImage image;

  void prepare(int32_t windowWidth, int32_t windowHeight);  // fatal for a side below 1
  // The window and the feature's footprint must lie inside the image. The verdict stays valid until
  // the next call.
  const qlf_Opinion& judge(const qlf_Feature& feature, int32_t x, int32_t y);

 private:
  kim_IntImage sums_;
  kim_IntImage squares_;
  qlf_Patch patch_;
  qlf_Opinion opinion_;
};

// A confidence counts the less, the earlier the feature stopped: it is multiplied by the stage base
// once for each stage that the window missed.
class qlf_StageWeights {
 public:
  qlf_StageWeights(const qlf_Feature& feature, float stageBase)
      : activeStages_(feature.activeStages()), stageBase_(stageBase) {}

  // May be negative for a tree, which does not count its stages.
  int64_t missedStages(const qlf_Opinion& opinion) const { return activeStages_ - opinion.stage; }
  double weakened(const qlf_Opinion& opinion, int64_t missed) const;
  float weakenedIfRejected(const qlf_Opinion& opinion) const;  // never strengthened

 private:
  int64_t activeStages_;
  double stageBase_;
};

// Whether the feature reads nothing outside a window of that size.
bool qlf_fitsInto(const qlf_Feature& feature, int32_t width, int32_t height);

// Fatal unless the reference holds a collection with a feature at that position.
const qlf_Feature& qlf_featureAt(const kbs_ObjectRef& collection, int32_t position);
