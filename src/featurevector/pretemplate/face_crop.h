// Where the picture of a pre-template is cut from.
#pragma once

#include "image/byte_image.h"
#include "image/face_side.h"
#include "tensor/float3d_alt.h"

inline constexpr float qpt_SAMPLING_DISTANCE = 3;                // of all warps of a pre-template
inline constexpr int32_t qpt_MAX_CROP_SIDE = kim_MAX_FACE_SIDE;  // of a coded picture

struct qpt_FaceCrop {
  kts_Float3DAlt map;   // from the image to the crop
  kts_Float2DVec size;  // in pixels of the crop

  // A crop along the image's axes. `scale` is the image's pixels for one of the crop.
  static qpt_FaceCrop around(const kts_Float3DVec& centre, float scale, const kts_Float2DVec& size);

  // Both are rounded, and fatal outside 0 to kim_MAX_FACE_SIDE.
  int32_t width() const;
  int32_t height() const;
  void cut(const kim_ByteImage& source, kim_ByteImage& out) const;
};

// The size that an axis-aligned crop needs for a face box when the face has this pose.
kts_Float2DVec qpt_rolledSize(const kts_Float3DMat& pose, float boxWidth, float boxHeight);
