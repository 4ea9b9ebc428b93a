/*
 * Lets a grey feature judge windows of one image and weighs its opinions by how far it got.
 * prepare builds the integral images once, and judge then merely moves the corner pointers, so
 * many windows share that work. After a change to the image, prepare must run again, or the sums
 * and pointers belong to the old picture.
 */
#include "stagedfeature/feature/window_judge.h"

#include <algorithm>
#include <cmath>

#include "image/integral.h"
#include "kernel/basic/object_collection.h"

void qlf_WindowJudge::prepare(int32_t windowWidth, int32_t windowHeight) {
  krt_require(windowWidth >= 1 && windowHeight >= 1);
  kim_integralImages(image, sums_, squares_);
  patch_.width = windowWidth;
  patch_.height = windowHeight;
  patch_.imgWidth = image.width();
  patch_.imgHeight = image.height();
  patch_.intWidth = sums_.width();
}

const qlf_Patch& qlf_WindowJudge::windowAt(int32_t x, int32_t y) {
  patch_.x = x;
  patch_.y = y;
  patch_.pixelCorner = image.row(y) + x;
  patch_.linearCorner = kim_words(sums_, y) + x;
  patch_.squaredCorner = kim_words(squares_, y) + x;
  return patch_;
}

const qlf_Opinion& qlf_WindowJudge::judge(const qlf_Feature& feature, int32_t x, int32_t y) {
  // One opinion object serves all calls, so the previous window's result has to go first.
  opinion_.reset();
  feature.evaluate(windowAt(x, y), opinion_);
  return opinion_;
}

double qlf_StageWeights::weakened(const qlf_Opinion& opinion, int64_t missed) const {
  // With a base of 0.5, three missed stages turn a confidence of 0.8 into 0.1.
  return std::pow(stageBase_, double(missed)) * opinion.confidence;
}

float qlf_StageWeights::weakenedIfRejected(const qlf_Opinion& opinion) const {
  if (opinion.status != qsf_Verdict::rejected) return opinion.confidence;
  // A negative count from a tree is raised to 0, since a base below 1 with a negative exponent
  // would strengthen the confidence.
  return float(weakened(opinion, std::max<int64_t>(missedStages(opinion), 0)));
}

bool qlf_fitsInto(const qlf_Feature& feature, int32_t width, int32_t height) {
  const qsf_Footprint footprint = feature.footprint();
  return footprint.width <= width && footprint.height <= height;
}

const qlf_Feature& qlf_featureAt(const kbs_ObjectRef& collection, int32_t position) {
  const auto& features = collection.as<kbs_ObjectCollection>();
  krt_require(position >= 0 && position < features.size());
  return features.elementAs<qlf_Feature>(features.idAt(position));
}
