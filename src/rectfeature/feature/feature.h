// Classifiers of rectangular windows that work on an integral image (integral_image.h). A score
// above 0 means that the object is in the window; higher scores rank before lower ones.
//
// A window is its top-left corner and a scale. It covers the patch size times the scale, rounded,
// and the caller sees to it that the column and the row just after it are still in the image.
#pragma once

#include <optional>
#include <span>

#include "geometry/cluster2d.h"
#include "image/int_image.h"
#include "kernel/basic/int_arr.h"

class kim_FloatImage;
class krf_ScanParam;

// The bits of a mirror mode, in the order in which they apply. Mode 0 is the patch as trained.
enum krf_MirrorBit : int32_t { krf_MIRROR_X = 1, krf_MIRROR_Y = 2, krf_SWAP_XY = 4 };

// Windows of one scale whose corners lie in one row of the image.
struct krf_WindowRow {
  static constexpr size_t maxWindows = 128;

  std::span<const int32_t> xs;  // ascending, none negative, at most maxWindows
  int32_t y = 0;
  float scale = 1;
  std::optional<int32_t> mirrorMode;  // Without one the plain form of `evaluate` counts.
};

// Unless it says otherwise, an operation is fatal for a class that doesn't override it.
class krf_Feature : public kbs_ObjectImpl<krf_Feature, kbs_Object> {
 public:
  // Takes over the other feature's data. The default does nothing.
  virtual krf_Feature& assign(const krf_Feature& other);

  // The object's landmarks in the window at scale 1, and the node id of each.
  virtual const kge_Cluster2D& refCluster() const;
  virtual const kbs_IntArr& refIdArr() const;
  virtual int32_t patchWidth() const;
  virtual int32_t patchHeight() const;
  virtual void draw(kim_FloatImage& out) const;  // for inspection

  virtual float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                         int32_t mirrorMode) const;
  virtual float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale) const = 0;
  // For an integral image that is cut to the patch: its rows are patchWidth() long.
  virtual float evaluatePatch(const kim_IntImage& patchIntegral, float scale) const;

  // One score for each window. The default calls `evaluate`; an override gives the same bits.
  virtual void evaluateRow(const kim_IntImage& integral, const krf_WindowRow& row,
                           float* scores) const;
};

// A feature that can be scanned over a whole image, since it knows which scales suit it.
class krf_ScanFeature : public kbs_ObjectImpl<krf_ScanFeature, krf_Feature> {
 public:
  using krf_Feature::assign;
  virtual krf_ScanFeature& assign(const krf_ScanFeature& other);  // The default does nothing.

  virtual const krf_ScanParam& scanParam() const;
};
