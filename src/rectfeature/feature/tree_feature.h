// A decision tree (node_feature.h) that a window scan can run.
#pragma once

#include "rectfeature/feature/node_feature.h"
#include "rectfeature/feature/stored_patch.h"

class krf_TreeFeature : public kbs_ObjectImpl<krf_TreeFeature, krf_StoredPatch> {
 public:
  const krf_NodeFeature& root() const { return root_; }

  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                 int32_t mirrorMode) const override {
    return root_.evaluate(integral, x, y, scale, mirrorMode);
  }
  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale) const override {
    return root_.evaluate(integral, x, y, scale);
  }
  float evaluatePatch(const kim_IntImage& patchIntegral, float scale) const override {
    return root_.evaluatePatch(patchIntegral, scale);
  }

  // Also from a krf_CascadeFeature, whose stages become a chain of upper nodes.
  kbs_Object& copy(const kbs_Object& other) override;
  void clear() override;  // keeps the scan parameters
  void fields(kbs_FieldIo& io);

 private:
  krf_NodeFeature root_;
};
