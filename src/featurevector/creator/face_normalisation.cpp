/*
 * Brings faces to a common size and place so that features can be compared between pictures.
 * setFrame prepares the frame from a reference graph, then align, warp or transferLandmarks fills
 * the image; the last also bends the frame to the found landmarks. Background suppression and
 * equalization work on that image within the current frame, so they come after it is filled.
 */
#include "featurevector/creator/face_normalisation.h"

#include "detector/pose_geometry.h"
#include "image/face_side.h"
#include "image/preprocess/hist_equalization.h"
#include "image/preprocess/tone_down.h"

float qfr_eyeDistance(const kgp_SpatialGraph& graph) { return qde_nodeDistance(graph, 0, 1); }

void qfr_scaleFrame(kgp_SpatialGraph& frame, float factor) {
  frame.scaleAroundCenter(factor, frame.center(kgp_ALL_NODES), frame, kgp_ALL_NODES);
}

void qfr_scaleToEyeDistance(kgp_SpatialGraph& frame, float eyeDistance) {
  const float distance = qfr_eyeDistance(frame);
  // Also catches a missing eye, for which the distance is -1.
  krt_require(distance > 0);
  // Eyes 50 apart with 100 wanted give a factor of 2.
  qfr_scaleFrame(frame, eyeDistance / distance);
}

void qfr_centerFrame(kgp_SpatialGraph& frame, int32_t width, int32_t height) {
  // A side of 128 gives 64. The zero also moves the mean depth of the nodes to 0.
  const kts_Float3DVec middle(float(width >> 1), float(height >> 1), 0);
  frame.translateAll(middle - frame.center(kgp_ALL_NODES));
}

void qfr_bendFrame(kgp_SpatialGraph& frame, const kgp_SpatialGraph& landmarks, kge_RBFMap2D& warp,
                   kge_RBFType kernel) {
  kgp_initRbfMap2D(frame, landmarks, warp, kts_RIGID_MIRROR, kernel);
  frame.transform2D(warp, kgp_ALL_NODES);
}

void qfr_NormalisedFace::setFrame(const kgp_SpatialGraph& reference, float eyeDistance,
                                  int32_t side) {
  // Starts from a fresh copy, which discards any bending left by transferLandmarks for an earlier
  // face.
  frame = reference;
  qfr_scaleToEyeDistance(frame, eyeDistance);
  qfr_centerFrame(frame, side, side);
}

kts_Float2DAlt qfr_NormalisedFace::align(const kim_Image& picture,
                                         const kgp_SpatialGraph& landmarks, int32_t width,
                                         int32_t height) {
  // This map leads from the picture to the image, so transferLandmarks can apply it to the
  // landmarks as well.
  const kts_Float2DAlt alignment = kgp_alt2D(landmarks, frame, kts_RIGID_MIRROR);
  image.sampleAffine(picture, alignment, kim_faceSide(width), kim_faceSide(height));
  return alignment;
}

void qfr_NormalisedFace::warp(const kim_Image& picture, const kgp_SpatialGraph& landmarks,
                              int32_t width, int32_t height) {
  // Here the map leads the other way, from the frame to the landmarks, so it tells for a place in
  // the image where to sample the picture.
  kgp_initRbfMap2D(frame, landmarks, warp_, kts_RIGID_MIRROR, kge_RBF_LINEAR);
  image.sampleMap(picture, warp_, kim_faceSide(width), kim_faceSide(height));
}

void qfr_NormalisedFace::transferLandmarks(const kim_Image& picture,
                                           const kgp_SpatialGraph& landmarks, int32_t width,
                                           int32_t height, kge_RBFType kernel) {
  alignedLandmarks_ = landmarks;
  // The landmarks must be carried into image pixels first, because the frame is bent in those
  // coordinates.
  alignedLandmarks_.transform2D(align(picture, landmarks, width, height), kgp_ALL_NODES);
  qfr_bendFrame(frame, alignedLandmarks_, warp_, kernel);
}

void qfr_NormalisedFace::suppressBackground() {
  // After transferLandmarks this is the outline of the bent frame, which follows the face itself.
  kim_ToneDownBckSpp().suppress(image, kts_IntPolygon(frame.boundingPolygon()));
}

void qfr_NormalisedFace::equalize() {
  // The image is both source and target, so the result replaces it.
  kim_HistEqualization().equalizeRect(image, kts_IntRect(frame.boundingBox(kgp_ALL_NODES)), image);
}
