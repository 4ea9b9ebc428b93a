// Estimates how far an object that a scan has found is rotated in the plane: it has one feature for
// each angle, and the one that scores best wins. It classifies nothing itself, so evaluating it is
// fatal, and the class table doesn't count it among the scan features.
#pragma once

#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_arr.h"
#include "kernel/basic/string_list.h"
#include "rectfeature/feature/stored_patch.h"

// How far an object is rotated in the image when it is rotated by `angle` in the patch that was
// found in that mirror mode. Both are in radians, from -pi to pi, and clockwise angles are
// positive.
float krf_angleInImage(float angle, int32_t mirrorMode);

class krf_SlantDetector : public kbs_ObjectImpl<krf_SlantDetector, krf_StoredPatch> {
 public:
  // The angle in radians as it is seen in the image, for a window found in that mirror mode. The
  // confidence, if asked for, is by how much the best score beats the mean. A window that isn't
  // inside the image counts as upright, with confidence 0.
  float slant(const kim_IntImage& integral, int32_t x, int32_t y, float scale, int32_t mirrorMode,
              float* confidence) const;

  using krf_Feature::evaluate;
  float evaluate(const kim_IntImage&, int32_t, int32_t, float) const override { krt_fatal(); }

  void clear() override;  // only the reference points and the patch size
  void fields(kbs_FieldIo& io);

 private:
  bool isInside(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                int32_t mirrorMode) const;

  kbs_ObjectArr features_;
  kbs_FloatArr angles_;
  kbs_FloatArr thresholds_;  // These two are only carried along.
  kbs_StringList tags_;
};
