// The pose of a head that a feature was trained for, and how far a head may be from it.
#pragma once

#include "kernel/runtime/object_impl.h"

class qsf_PoseSpecs : public kbs_Object {
 public:
  float tilt = 0;  // all angles in degrees
  float pan = 0;
  float roll = 0;
  float tiltDev = 0;
  float panDev = 0;
  float rollDev = 0;
  float transDev = 0;  // in pixels
  float scaleDev = 0;

  // The length that [start, start + width] shares with roll +- rollDev around the circle; negative
  // when they are apart. Of two stretches that they share, the longer one counts.
  float rollOverlap(float start, float width) const;
  // Whether a pose is within the deviations, each widened by the tolerance.
  bool matches(float otherTilt, float otherPan, float otherRoll, float tolerance) const;

  void rotateRoll(float angle);
  void mirrorHorizontal();  // left becomes right
  void mirrorVertical();    // top becomes bottom

 protected:
  void poseFields(kbs_FieldIo& io);
};

enum qcf_ColorFormat : int32_t { qcf_YRGB = 0, qcf_YUV0 = 1, qcf_NO_COLOR_FORMAT = 1000 };

class qcf_Specs : public kbs_ObjectImpl<qcf_Specs, qsf_PoseSpecs> {
 public:
  int32_t colorFormat = qcf_NO_COLOR_FORMAT;  // the channels of the integral images

  void fields(kbs_FieldIo& io);
};

class qlf_Specs : public kbs_ObjectImpl<qlf_Specs, qsf_PoseSpecs> {
 public:
  qlf_Specs() { scaleDev = -1; }

  void mirror(float axis);  // 0 is horizontal, 90 vertical, any other axis fatal

  void fields(kbs_FieldIo& io) { poseFields(io); }
};
