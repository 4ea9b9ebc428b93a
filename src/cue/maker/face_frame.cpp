/*
 * Sizes a work image by the patch nodes of the scaled reference graph and has the face object fill
 * it. Frame and image share one coordinate system at the end, so the returned centres can be used
 * on face.image directly.
 */
#include "cue/maker/face_frame.h"

#include "cue/bits/patch_mask.h"
#include "image/face_side.h"

kge_Cluster2D qfh_PatchFrame::normalise(const kpi_CommonDCR& record,
                                        qfr_NormalisedFace& face) const {
  krt_require(patchWidth >= 0 && patchWidth <= kim_MAX_FACE_SIDE);
  const kbs_Flags patchNodes = qfh_patchMask(patchBit);
  const auto& picture = record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  const auto& landmarks = record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  face.frame.copy(refGraph.as<kgp_Graph>());
  qfr_scaleToEyeDistance(face.frame, eyeDistance);

  const float half = float(patchWidth >> 1);
  kts_FloatRect box = face.frame.boundingBox(patchNodes);
  box.enlarge(half);
  const int32_t width = kim_faceSide(box.width());
  const int32_t height = kim_faceSide(box.height());
  face.frame.translateAll({-box.vecMin.x, -box.vecMin.y, 0});

  if (warpImage) {
    face.warp(picture, landmarks, width, height);
  } else {
    face.frame.translateAll({half, half, 0});  // a margin for the patches to move in
    // With a patchWidth of 9 the shift is 4 and each side grows by 9, which leaves 4 pixels of
    // margin before the box and 5 after it.
    face.transferLandmarks(picture, landmarks, width + patchWidth, height + patchWidth,
                           kge_RBF_THIN_PLATE_SPLINE);
  }
  return face.frame.cluster2D(patchNodes);
}
