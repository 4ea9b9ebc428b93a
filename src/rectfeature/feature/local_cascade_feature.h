// A cascade (stages.h) for the surroundings of one landmark. It is never scanned over a whole image
// nor mirrored, so it knows no more of its patch than the size.
#pragma once

#include "rectfeature/feature/stages.h"

class krf_LocalCascadeFeature : public kbs_ObjectImpl<krf_LocalCascadeFeature, krf_Feature> {
 public:
  const krf_Stages& stages() const { return stages_; }

  krf_Feature& assign(const krf_Feature& other) override;
  int32_t patchWidth() const override { return patchWidth_; }
  int32_t patchHeight() const override { return patchHeight_; }
  void draw(kim_FloatImage& out) const override;

  using krf_Feature::evaluate;
  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale) const override;
  void evaluateRow(const kim_IntImage& integral, const krf_WindowRow& row,
                   float* scores) const override;

  void fields(kbs_FieldIo& io);

 private:
  krf_Stages stages_;
  int32_t patchWidth_ = 0;
  int32_t patchHeight_ = 0;
};
