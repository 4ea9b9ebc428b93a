// The pose of a head from three of its landmarks, seen without perspective. A pose is a scale times
// a rotation; it maps offsets on the reference face to offsets in the picture.
#pragma once

#include <array>
#include <span>

#include "tensor/float3d_mat.h"

struct kpi_Landmark {
  kts_Float3DVec reference;
  kts_Float2DVec seen;
};

struct kpi_TrianglePoses {
  std::array<kts_Float3DMat, 2> poses;  // a triangle looks the same when its depth is mirrored
  float scale;
};

// A triangle that gives no scale gives poses with NaN.
kpi_TrianglePoses kpi_trianglePoses(const kpi_Landmark& a, const kpi_Landmark& b,
                                    const kpi_Landmark& c);

// The root mean square distance between where the landmarks are seen and where the pose puts them
// when the anchor stays in place. The largest float without landmarks.
float kpi_poseResidual(const kts_Float3DMat& pose, const kpi_Landmark& anchor,
                       std::span<const kpi_Landmark> landmarks);

// The weighted mean of poses, taken over their scales and their Euler angles.
class kpi_PoseMean {
 public:
  void add(const kts_Float3DMat& pose, float scale, float weight);
  bool isEmpty() const { return weightSum_ == 0; }
  kts_Float3DMat pose() const;  // must not be empty

 private:
  kts_Float3DVec meanAngles() const;

  float scaleSum_ = 0;
  kts_Float3DVec angleSums_;  // radians about the x, y and z axes
  float weightSum_ = 0;
};
