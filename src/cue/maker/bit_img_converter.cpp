/*
 * Cuts the face out of the picture at a frame made from the reference graph, and stores it as a
 * bit image. After the gate and the face check, normaliseFace prepares the image and the frame in
 * work_; inProcess then binarises the one and may clone the other into the cue. bendFrameTo works
 * on the frame that normaliseFace has just copied from the reference graph, so it can't be called
 * on its own.
 */
#include "cue/maker/bit_img_converter.h"

#include "cue/bits/bit_img_cue.h"
#include "image/face_side.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/visible_face.h"

KBS_CLASS(qfh_BitImgConverter, kpi_Module);

void qfh_BitImgConverter::inProcess() {
  kpi_runOptionalModule(lmRef, record_);
  if (!gate.admit(record_)) return;
  if (!kpi_hasVisibleFace(record_)) return kpi_leaveFaceOut(record_);
  // A face that yields no rectangle also loses the cue already in the record, so that none from an
  // earlier run stays behind.
  if (!normaliseFace(record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE),
                     record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH)))
    return record_.items().remove(kpi_MAIN_VISUAL_CUE);

  const auto cue = krt_new<qfh_BitImgCue>();
  cue->binarize(work_->face.image, filterRadius);
  if (storeGraph) cue->refGraph.setClone(work_->face.frame);
  kpi_storeTemplate(record_, record_.imageId(), cue);
}

// Gives the frame the shape of the face. The landmarks are aligned with the frame first, so that it
// keeps its place and its size.
void qfh_BitImgConverter::bendFrameTo(const kgp_SpatialGraph& landmarks) {
  kgp_SpatialGraph& frame = work_->face.frame;
  kgp_SpatialGraph& aligned = work_->alignedLandmarks;
  // The landmarks are aligned in a copy, because normaliseFace still needs the originals in
  // picture coordinates to align the picture.
  aligned = landmarks;
  aligned.transform2D(kgp_alt2D(landmarks, frame, kts_RIGID_MIRROR), kgp_ALL_NODES);
  qfr_bendFrame(frame, aligned, work_->warp, kge_RBF_THIN_PLATE_SPLINE);
}

bool qfh_BitImgConverter::normaliseFace(const kim_ByteImage& picture,
                                        const kgp_SpatialGraph& landmarks) {
  qfr_NormalisedFace& face = work_->face;
  face.frame.copy(refGraph.as<kgp_Graph>());
  // warpImage overrides warpGraph: the picture is then bent to the graph, so the frame has to keep
  // its reference shape.
  const bool followsFace = warpGraph && !warpImage;
  if (followsFace) bendFrameTo(landmarks);
  // Scaling follows the bending, so that the eye distance holds for the bent shape too.
  qfr_scaleToEyeDistance(face.frame, eyeDistance);

  const auto positionOf = [&](int32_t id) {  // fatal for an id that the graph lacks
    return face.frame.node(face.frame.indexOfId(id)).position;
  };
  const kts_Float3DVec upperLeft = positionOf(ulcId);
  const kts_Float3DVec extent = positionOf(llcId) - upperLeft;
  // NaN fails both comparisons and so is no side. The upper limit is exclusive at the maximum plus
  // 1, so a length that exceeds the maximum by a fraction still passes.
  const auto isSide = [](float length) { return length >= 1 && length < kim_MAX_FACE_SIDE + 1; };
  // Only a frame shaped by the landmarks varies from face to face, so only that one is turned down
  // here. The sides of an unbent frame follow from the settings and go straight to kim_faceSide.
  if (followsFace && !(isSide(extent.x) && isSide(extent.y))) return false;
  const int32_t width = kim_faceSide(extent.x);
  const int32_t height = kim_faceSide(extent.y);
  // Puts the upper left node at the origin of the new image. With corners at (10, 20) and (74,
  // 116) the extent is 64 by 96, and the lower right node moves to (64, 96).
  face.frame.translateAll({-upperLeft.x, -upperLeft.y, 0});
  if (warpImage)
    face.warp(picture, landmarks, width, height);
  else
    face.align(picture, landmarks, width, height);
  return true;
}

void qfh_BitImgConverter::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(102);
  io("lm ref =        ", lmRef);
  io("ref graph =     ", refGraph);
  io("eye distance =  ", eyeDistance);
  io("warp image =    ", warpImage);
  io("warp graph =    ", warpGraph);
  io("ulc id =        ", ulcId);
  io("llc id =        ", llcId);
  io("filter radius = ", filterRadius);
  io("store graph = ", storeGraph);
  if (version >= 101) io("min eye distance = ", gate.minEyeDistance);
  if (version >= 102) io("min confidence = ", gate.minConfidence);
}
