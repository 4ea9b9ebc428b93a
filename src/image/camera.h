// The camera of a picture.
#pragma once

#include "tensor/double_points.h"

class kim_Camera : public kbs_ObjectImpl<kim_Camera, kbs_Object> {
 public:
  kim_Camera();

  kts_Double3DMat projectionMatrix;  // focal length in pixels and principal point
  double baseWidth = 0.08;           // of a stereo pair
  double vergenceAngle = 0;

  using kbs_Object::operator==;
  bool operator==(const kim_Camera& camera) const;  // up to the last few digits
  void fields(kbs_FieldIo& io);
};
