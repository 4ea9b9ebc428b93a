// A decision tree (node_feature.h) for the surroundings of one landmark. It is never scanned over a
// whole image nor mirrored, so it knows no more of its patch than the size.
#pragma once

#include "rectfeature/feature/node_feature.h"

class krf_LocalTreeFeature : public kbs_ObjectImpl<krf_LocalTreeFeature, krf_Feature> {
 public:
  const krf_NodeFeature& root() const { return root_; }

  int32_t patchWidth() const override { return patchWidth_; }
  int32_t patchHeight() const override { return patchHeight_; }

  using krf_Feature::evaluate;
  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale) const override {
    return root_.evaluate(integral, x, y, scale);
  }
  float evaluatePatch(const kim_IntImage& patchIntegral, float scale) const override {
    return root_.evaluatePatch(patchIntegral, scale);
  }

  // Both also take a krf_LocalCascadeFeature, whose stages become a chain of upper nodes.
  kbs_Object& copy(const kbs_Object& other) override;
  krf_Feature& assign(const krf_Feature& other) override;
  void clear() override;
  void fields(kbs_FieldIo& io);

 private:
  int32_t patchWidth_ = 0;
  int32_t patchHeight_ = 0;
  krf_NodeFeature root_;
};
