// The stages of a cascade: features, each with a threshold that its response must reach. The first
// stage that fails ends the evaluation; a window that passes all scores half its mean margin.
#pragma once

#include "detector/staged_score.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_arr.h"
#include "rectfeature/feature/feature.h"

class krf_Stages {
 public:
  int32_t count() const { return features_.size(); }
  const krf_Feature& feature(int32_t stage) const {
    return static_cast<const krf_Feature&>(*features_[stage].object);  // checked when it was read
  }
  float threshold(int32_t stage) const { return thresholds_[stage]; }

  void append(const krf_Feature& feature, float threshold);  // holds a clone
  void clear();

  // Without a mirror mode the stages are asked in the plain form. No stages score 1.
  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                 std::optional<int32_t> mirrorMode) const;
  void evaluateRow(const kim_IntImage& integral, const krf_WindowRow& row, float* scores) const;

  // The drawings of all stages in a grid.
  void draw(int32_t patchWidth, int32_t patchHeight, kim_FloatImage& out) const;

  // Reading is fatal unless every stage has a feature and a threshold.
  void fields(kbs_FieldIo& io, const char* featuresLabel, const char* thresholdsLabel);

 private:
  void updateScale();

  kbs_ObjectArr features_;
  kbs_FloatArr thresholds_;
  qde_MultiplyByInverse toScore_ = {0};
};
