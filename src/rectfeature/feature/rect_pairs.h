// Features that compare the mean grey values of pairs of rectangles. A pair votes with its weight
// when its first rectangle is brighter, against it when that is darker, and not at all for equal
// means. What is made of the votes is up to the classes in dbf_features.h.
#pragma once

#include "kernel/basic/float_arr.h"
#include "kernel/basic/scratch.h"
#include "rectfeature/feature/feature.h"
#include "rectfeature/feature/placed_pairs.h"

class krf_RectPairFeature : public krf_Feature {
 public:
  krf_Feature& assign(const krf_Feature& other) final;
  int32_t patchWidth() const final { return patchWidth_; }
  int32_t patchHeight() const final { return patchHeight_; }
  void draw(kim_FloatImage& out) const final;  // each pixel's sum of weights

  // All of these are fatal when a rectangle's corner lies outside the image.
  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                 int32_t mirrorMode) const final;
  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale) const final;
  float evaluatePatch(const kim_IntImage& patchIntegral, float scale) const final;
  void evaluateRow(const kim_IntImage& integral, const krf_WindowRow& row,
                   float* scores) const final;

  // Places the rectangles, unless they are placed for these very arguments. Evaluation calls it.
  void prepareOffsets(int32_t imageWidth, float scale, int32_t mirrorMode) const;

 protected:
  using Pairs = std::span<const krf_PlacedPair>;

  // `window` is what the corners count from. In a row, window + xs[i] is.
  virtual float score(Pairs pairs, const uint32_t* window) const = 0;
  virtual void scoreRow(Pairs pairs, const uint32_t* window, std::span<const int32_t> xs,
                        float* scores) const = 0;

  int32_t pairCount() const { return weights_.size(); }
  void pairFields(kbs_FieldIo& io);

 private:
  struct Rect;

  struct Placement {
    krt_TmplArr<krf_PlacedPair> pairs;  // Their offsets count from the smallest one.
    int64_t smallestOffset = 0;
    int64_t largestOffset = 0;

    Pairs all() const { return {pairs.data(), size_t(pairs.size())}; }
    const uint32_t* window(const kim_IntImage& integral, int64_t cornerIndex) const;
  };

  struct Cache {
    Placement placement;
    int32_t imageWidth = -1;
    float scale = 0;
    int32_t mirrorMode = 0;
  };

  Rect storedRect(int32_t index) const;  // Pair i has the rectangles 2i and 2i + 1.
  template <class CornersOf, class AreaOf>
  void place(int32_t rowLength, CornersOf cornersOf, AreaOf areaOf, Placement& out) const;

  int32_t patchWidth_ = 0;
  int32_t patchHeight_ = 0;
  kbs_IntArr rects_;  // x0, y0, x1, y1 of each; it holds the pixels with x0 < x <= x1, y0 < y <= y1
  kbs_FloatArr weights_;
  kbs_FloatArr rawWeights_;  // only carried along
  kbs_Scratch<Cache> cache_;
};
