// The two classifiers on pairs of rectangles (rect_pairs.h).
#pragma once

#include "rectfeature/feature/rect_pairs.h"

// Scores the sum of all votes.
class krf_DbfSet : public kbs_ObjectImpl<krf_DbfSet, krf_RectPairFeature> {
 public:
  void fields(kbs_FieldIo& io);

 private:
  float score(Pairs pairs, const uint32_t* window) const override;
  void scoreRow(Pairs pairs, const uint32_t* window, std::span<const int32_t> xs,
                float* scores) const override;
};

// Adds the votes one by one and stops as soon as the sum leaves a pair's band: above it the score
// is more than 0.5, below it less than -0.5. A sum that never leaves counts half.
class krf_DbfCentipede : public kbs_ObjectImpl<krf_DbfCentipede, krf_RectPairFeature> {
 public:
  void fields(kbs_FieldIo& io);

 private:
  float score(Pairs pairs, const uint32_t* window) const override;
  void scoreRow(Pairs pairs, const uint32_t* window, std::span<const int32_t> xs,
                float* scores) const override;

  kbs_FloatArr upperThresholds_;
  kbs_FloatArr lowerThresholds_;
};
