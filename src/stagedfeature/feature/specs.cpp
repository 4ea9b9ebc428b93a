/*
 * Compares, turns and streams head poses. Roll is treated as a position on a circle, so its
 * comparisons reduce angles first; tilt and pan are compared directly.
 */
#include "stagedfeature/feature/specs.h"

#include <algorithm>

#include "detector/angles.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_Specs, qsf_PoseSpecs);
KBS_CLASS(qlf_Specs, qsf_PoseSpecs);

float qsf_PoseSpecs::rollOverlap(float start, float width) const {
  const float otherStart = qde_reduceAngle(start);
  const float ownStart = qde_reduceAngle(roll - rollDev);
  // A full circle covers the whole own range. Without this line, [0, 360] against 0 +- 20 would be
  // cut at 0 and give 20 instead of 40.
  if (width >= 360) return 2 * rollDev;
  const auto overlapFrom = [&](float from) {
    return std::min(ownStart + 2 * rollDev, from + width) - std::max(ownStart, from);
  };
  // The ranges may meet only after a full turn: 170 +- 20 spans 150 to 190, and [-175, -155]
  // reaches it as [185, 205], which shares 5 degrees.
  return std::max(
      {overlapFrom(otherStart), overlapFrom(otherStart - 360), overlapFrom(otherStart + 360)});
}

bool qsf_PoseSpecs::matches(float otherTilt, float otherPan, float otherRoll,
                            float tolerance) const {
  return std::fabs(otherTilt - tilt) <= tiltDev + tolerance &&
         std::fabs(otherPan - pan) <= panDev + tolerance &&
         std::fabs(qde_reduceAngle(otherRoll - roll)) <= rollDev + tolerance;
}

void qsf_PoseSpecs::rotateRoll(float angle) { roll = qde_reduceAngle(roll + angle); }

void qsf_PoseSpecs::mirrorHorizontal() {
  roll = -roll;
  pan = -pan;
}

// Equals a mirroring from left to right and a half turn, hence the same change of pan. The sign of
// 180 follows the roll to stay within +-180: 30 becomes 150, and -30 becomes -150.
void qsf_PoseSpecs::mirrorVertical() {
  roll = (roll > 0 ? 180.0f : -180.0f) - roll;
  pan = -pan;
}

void qsf_PoseSpecs::poseFields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("tilt =      ", tilt);
  io("pan =       ", pan);
  io("roll =      ", roll);
  io("tilt dev =  ", tiltDev);
  io("pan dev =   ", panDev);
  io("roll dev =  ", rollDev);
  io("trans dev = ", transDev);
  io("scale dev = ", scaleDev);
}

void qcf_Specs::fields(kbs_FieldIo& io) {
  poseFields(io);
  io.label("color format = ");
  // Names are accepted only when reading text; writing gives the number.
  const bool mayBeNamed = io.reading() && io.isText();
  if (mayBeNamed && io.in().acceptKeyword("qcf_YRGB"))
    colorFormat = qcf_YRGB;
  else if (mayBeNamed && io.in().acceptKeyword("qcf_YUV0"))
    colorFormat = qcf_YUV0;
  else
    io.value(colorFormat);
  io.lineEnd();
}

void qlf_Specs::mirror(float axis) {
  krt_require(axis == 0 || axis == 90);
  axis == 0 ? mirrorHorizontal() : mirrorVertical();
}
