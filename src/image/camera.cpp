#include "image/camera.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kim_Camera, kbs_Object);

// 320 x 240 pixels with the principal point in the middle.
kim_Camera::kim_Camera() {
  constexpr double focalLength = 623.1588567887775;
  auto& m = projectionMatrix.m;
  m[0][0] = focalLength;
  m[0][2] = -160;
  m[1][1] = -focalLength;
  m[1][2] = -120;
  m[2][2] = -1;
}

bool kim_Camera::operator==(const kim_Camera& camera) const {
  return projectionMatrix == camera.projectionMatrix && kts_near(baseWidth, camera.baseWidth) &&
         kts_near(vergenceAngle, camera.vergenceAngle);
}

// Text: "kim_Camera 1.00 projection matrix:" and the fields, a line each.
void kim_Camera::fields(kbs_FieldIo& io) {
  io.inlineVersion(100);
  io.label("projection matrix:");
  io.lineEnd();
  io.value(projectionMatrix);
  io.lineEnd();
  io("base width = ", baseWidth);
  io("vergence angle = ", vergenceAngle);
}
