/*
 * Places landmarks through the detector, then puts back a rejected window's confidence and the
 * detected roll.
 */
#include "facerec/tracker/detections.h"

#include "detector/angles.h"
#include "detector/rotation.h"

namespace {

constexpr float negligibleRoll = 0.01f;  // degrees; the rounding errors of the two conversions

void turnHeadTo(float roll, kts_Float3DMat& head) {
  kts_Float3DVec angles = qde_anglesFromRotation(head, qde_TILT_FIRST);
  // Within the threshold the matrix stays untouched, so that it picks up no rounding errors.
  if (std::fabs(qde_reduceAngle(roll - angles.z)) < negligibleRoll) return;
  angles.z = roll;
  head = qde_rotationFromAngles(angles, qde_TILT_FIRST);
}

}  // namespace

void qtr_placeLandmarks(qde_Detector& detector, const qde_DetInfo& face, const kim_Image& image,
                        kgp_SpatialGraph& graph, float& conf) {
  // After a failure neither confidence nor roll is adjusted.
  if (!detector.graphOf(face, image, graph, &conf)) return;
  if (face.act < 0) conf = face.act;
  turnHeadTo(face.roll, graph.principalMat);
}
