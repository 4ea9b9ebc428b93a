// The staged classifier that a window scan runs (stages.h).
#pragma once

#include "rectfeature/feature/stages.h"
#include "rectfeature/feature/stored_patch.h"

class krf_TreeFeature;

class krf_CascadeFeature : public kbs_ObjectImpl<krf_CascadeFeature, krf_StoredPatch> {
 public:
  const krf_Stages& stages() const { return stages_; }

  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                 int32_t mirrorMode) const override;
  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale) const override;
  void evaluateRow(const kim_IntImage& integral, const krf_WindowRow& row,
                   float* scores) const override;
  void draw(kim_FloatImage& out) const override;

  // Also from a krf_TreeFeature, whose chain of upper nodes becomes the stages.
  kbs_Object& copy(const kbs_Object& other) override;
  void clear() override;  // keeps the patch size and the scan parameters
  void fields(kbs_FieldIo& io);

 private:
  void convertTree(const krf_TreeFeature& tree);
  void readTwoReferenceNodes(kbs_FieldIo& io);

  krf_Stages stages_;
  kbs_FloatArr slopes_;  // only carried along
};
