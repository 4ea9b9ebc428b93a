/*
 * Passes pose requests from the most general overload down to the one that needs only landmarks,
 * and implements that one by a linear fit to a reference graph.
 */
#include "detector/pose_estimator.h"

#include <cmath>

#include "detector/pose_geometry.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qde_PoseEstimator, kbs_Object);
KBS_CLASS(qde_LinearPoseEstimator, qde_PoseEstimator);

bool qde_PoseEstimator::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

void qde_PoseEstimator::estimate(const kgp_SpatialGraph&, kts_Float3DMat&) { krt_fatal(); }

void qde_PoseEstimator::estimate(const kim_ByteImage&, const kgp_SpatialGraph& graph,
                                 kts_Float3DMat& rotation) {
  estimate(graph, rotation);
}

void qde_PoseEstimator::estimate(const kim_Image& image, const kgp_SpatialGraph& graph,
                                 kts_Float3DMat& rotation) {
  const kim_ByteImage* grey = kbs_maybe<kim_ByteImage>(&image);
  // Any picture that isn't a kim_ByteImage is dropped here, and the landmarks alone decide.
  grey ? estimate(*grey, graph, rotation) : estimate(graph, rotation);
}

void qde_LinearPoseEstimator::estimate(const kgp_SpatialGraph& graph, kts_Float3DMat& rotation) {
  rotation = qde_rotationBetweenGraphs(refGraph.as<kgp_SpatialGraph>(), graph).mat;
  const double x = rotation.m00, y = rotation.m01, z = rotation.m02;
  // The fit also contains the size of the face. A scaled rotation has rows as long as its scale,
  // so the first row suffices: (0, 1.5, 2) has the length 2.5, and the matrix is multiplied by
  // 0.4. A first row of zeros leaves it unchanged.
  const float scale = float(std::sqrt(x * x + y * y + z * z));
  if (scale > 0) rotation *= 1 / scale;
}

void qde_LinearPoseEstimator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("ref graph = ", refGraph);
}
