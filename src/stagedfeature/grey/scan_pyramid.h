// What the grey scan looks at: the region at the current scale, within a border, and its two
// integral images. To save memory, these cover only a section of the rows, which slides down.
#pragma once

#include "image/integral.h"
#include "image/scale_pyramid.h"
#include "stagedfeature/feature/patch.h"
#include "stagedfeature/feature/patch_size.h"

struct qlf_GreyScanParam {
  qlf_PatchSize patchSize;
  float minVariance = 0;  // With pre channels, windows up to this variance are skipped.
  float scaleStep = 0;    // from one scale to the next; above 1
  int32_t borderWidth = 0;
  int32_t borderHeight = 0;   // at most 31
  float borderSoftening = 0;  // 0: mid grey; otherwise the share of contrast that each ring keeps
  bool useBorderInEffMaxScale = false;  // whether the largest windows may reach into the border
  int32_t sectionHeight = 0;            // rows that the integral images hold; 0: the scan decides
};

class qlf_ScanPyramid {
 public:
  // Builds the first scale of a region that lies within the image.
  void prepareImage(const qlf_GreyScanParam& param, const kim_ByteImage& image,
                    const kts_IntRect& region, float minScale);
  // The scale from which on the region has no room for a window.
  float effectiveMaxScale() const { return effectiveMaxScale_; }
  void setScale(float scale);  // larger than the one before
  float scale() const { return scale_; }
  const kim_ByteImage& scaledImage() const { return scaled_; }

  // Builds the integral images of the first `rows` rows at this scale, or of all if it has fewer.
  void startSection(int32_t rows);
  // Makes them cover `rows` rows from `top` on, or as many as the image has left. The section must
  // be that high, and must not have ended above `top`.
  void slideSection(int32_t top, int32_t rows);
  int32_t sectionEnd() const { return sectionFirstRow_ + linear_.height() - 1; }

  // The window at a place within the section. Its image ends with the section.
  qlf_Patch windowAt(int32_t x, int32_t y) const;

 private:
  void buildScaledImage();

  qlf_GreyScanParam param_;
  kim_ScalePyramid octaves_;
  kim_ByteImage scaled_;
  kim_IntImage linear_;
  kim_IntImage squared_;
  int32_t sectionFirstRow_ = 0;
  float scale_ = 0;
  float effectiveMaxScale_ = 0;
};
