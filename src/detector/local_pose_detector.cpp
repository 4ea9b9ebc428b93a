/*
 * Compares the pose of the start graph with the pose that the inner detector is made for, and runs
 * that detector only when tilt and pan are both near enough. For the other side of a symmetric
 * detector it relabels the landmarks instead of mirroring the picture, and undoes this afterwards.
 * When both sides fit, the more confident result wins.
 */
#include "detector/local_pose_detector.h"

#include <cmath>
#include <limits>

#include "detector/rotation.h"
#include "kernel/runtime/nesting.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qde_LocalPoseDetector, qde_LocalDetector);

kts_Float2DVec qde_LocalPoseDetector::refPose() const {
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);
  kts_Float2DVec pose = detector.as<qde_LocalDetector>().refPose();
  // The detector then serves the pan and its negative alike, and their middle is 0.
  if (enforcePanSymmetry) pose.y = 0;
  return pose;
}

// The ids and the pan change sides; the positions stay.
void qde_LocalPoseDetector::swapSides(kgp_SpatialGraph& graph) const {
  const auto& pairs = nodeIdMap.as<kbs_IntArr>();
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    int32_t& id = graph.node(i).id;
    const int32_t place = pairs.indexOf(id);
    // Partners stand at an even place and the odd one after it, so flipping the lowest bit finds
    // the other: 4 and 5 exchange. The test uses the odd place, which leaves out a last id without
    // a partner.
    if ((place | 1) < pairs.size()) id = pairs[place ^ 1];
  }
  kts_Float3DVec angles = qde_anglesFromRotation(graph.principalMat, qde_TILT_FIRST);
  angles.y = -angles.y;
  graph.principalMat = qde_rotationFromAngles(angles, qde_TILT_FIRST);
}

float qde_LocalPoseDetector::locateInImage(const kim_Image& image, const kgp_SpatialGraph& start,
                                           kgp_SpatialGraph& result) {
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);
  auto& inner = detector.as<qde_LocalDetector>();
  const kts_Float3DVec pose = qde_anglesFromRotation(start.principalMat, qde_TILT_FIRST);
  const kts_Float2DVec trained = inner.refPose();
  const bool tiltFits = std::fabs(trained.x - pose.x) <= tiltDev;

  kgp_SpatialGraph best;
  float conf = std::numeric_limits<float>::lowest();
  if (tiltFits && std::fabs(trained.y - pose.y) <= panDev) conf = inner.locate(image, start, best);
  // With a trained pan of 30 and a deviation of 10, a start pan of -35 passes, since the sum is
  // -5.
  if (tiltFits && enforcePanSymmetry && std::fabs(trained.y + pose.y) <= panDev) {
    kgp_SpatialGraph mirrored = start;
    swapSides(mirrored);
    const float mirroredConf = inner.locate(image, mirrored, mirrored);
    // The second exchange gives the found nodes their real ids and the pan its real sign again.
    swapSides(mirrored);
    if (mirroredConf > conf) {
      best = mirrored;
      conf = mirroredConf;
    }
  }
  // The confidence is still the lowest float if neither side fitted, so this also covers a
  // detector that never ran.
  result = conf < 0 ? start : best;
  return conf < 0 ? 0 : conf;
}

void qde_LocalPoseDetector::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("detector =             ", detector);
  io("node id map =          ", nodeIdMap);
  io("enforce pan symmetry = ", enforcePanSymmetry);
  io("tilt dev =             ", tiltDev);
  io("pan dev =              ", panDev);
  // The pairs are computed before setClone replaces the object that `names` points to.
  if (const auto* names = kbs_maybe<kbs_IntAssoc>(nodeIdMap.object.get()); names && io.reading())
    nodeIdMap.setClone(idPairsFromNames(*names));
}
