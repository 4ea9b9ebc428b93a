/*
 * Supplies what a detector inherits unless it overrides it, and places reference landmarks on a
 * found window. The defaults lean on one another: the search in any image goes to the grey search,
 * setScaleRange to setRange, and graphOf with an image to the one without.
 */
#include "detector/detector.h"

#include "detector/rotation.h"
#include "image/segm_lc_byte_image.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qde_Detector, kbs_Object);

bool qde_Detector::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

const kgp_SpatialGraph& qde_Detector::refGraph(int32_t) const { return refGraph(); }

int32_t qde_Detector::detectInImage(const kim_Image& image, const kts_IntRect& region,
                                    qde_DetInfoArr& out) {
  return detectInGrey(kim_greyPlane(image), region, out);
}

int32_t qde_Detector::detectInGrey(const kim_ByteImage&, const kts_IntRect&, qde_DetInfoArr&) {
  krt_fatal();
}

void qde_Detector::setRange(float, float) { krt_fatal(); }

bool qde_Detector::setScaleRange(float minDistance, float maxDistance) {
  setRange(minDistance, maxDistance);
  return true;
}

bool qde_Detector::graphOf(const qde_DetInfo& info, const kim_Image&, kgp_SpatialGraph& graph,
                           float* conf) {
  // On failure `conf` stays untouched.
  if (!graphOf(info, graph)) return false;
  if (conf) *conf = info.act;
  return true;
}

void qde_placeRefGraph(const kgp_SpatialGraph& reference, int32_t width, int32_t height,
                       const qde_DetInfo& info, kgp_SpatialGraph& graph) {
  const kts_Float3DMat pose =
      qde_rotationFromAngles({info.tilt, info.pan, info.roll}, qde_TILT_FIRST);
  // The turn uses the window's middle at scale 1, so it comes before scaling and shifting.
  // Unturned, a landmark at (10, 20) with scale 2 and corner (100, 50) lands at (120, 90).
  graph = reference;
  graph.transformAroundCenter(pose, {0.5f * float(width), 0.5f * float(height), 0}, graph,
                              kgp_ALL_NODES);
  graph.scaleAroundCenter(info.uls.z, {}, graph, kgp_ALL_NODES);
  graph.translateAll({info.uls.x, info.uls.y, 0});
  graph.principalMat = pose;
}
