/*
 * Landmarks pair the picture with a reference graph, and that pairing decides how pixels are
 * sampled into a patch. The patch then becomes a normalised pixel vector, which the optional
 * vector map replaces in place. Reading fields also accepts the older layout, which held a bare
 * matrix in place of a map.
 */
#include "featurevector/maps/image_projector.h"

#include <algorithm>

#include "graph/graph_pair.h"
#include "image/face_side.h"
#include "kernel/runtime/object_class.h"
#include "tensor/float_alt.h"
#include "tensor/vec_utils.h"

KBS_CLASS(qfs_ImageProjector, kbs_Object);

void qfs_ImageProjector::project(const kim_ByteImage& image, const kgp_SpatialGraph& landmarks,
                                 kts_FloatVec& out) const {
  for (const int32_t side : {width, height}) krt_require(side >= 0 && side <= kim_MAX_FACE_SIDE);
  kim_ByteImage patch;
  // The two calls take the graphs in opposite order, so swapping one pair would reverse that warp.
  if (normalizeLandmarks)
    patch.sampleMap(image, kgp_rbfMap2D(graph, landmarks, kts_RIGID_MIRROR, kge_RBF_LINEAR), width,
                    height);
  else
    patch.sampleAffine(image, kgp_alt2D(landmarks, graph, kts_RIGID_MIRROR), width, height);
  qfs_pixelVector(out, patch);
  // Input and output are the same vector here, so the map must cope with that.
  if (vectorMap) vectorMap.as<kts_VectorMap>().map(out, out);
}

void qfs_ImageProjector::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(102);
  if (version <= 100) {
    kts_FloatAlt alt;
    io("alt =", alt);
    vectorMap.setClone(alt);
  }
  io("width =  ", width);
  io("height = ", height);
  io("graph =  ", graph);
  if (version >= 101) io("vector map = ", vectorMap);
  if (version >= 102) io("normalize landmarks = ", normalizeLandmarks);
}

void qfs_pixelVector(kts_FloatVec& out, const kim_ByteImage& image) {
  out.setSize(image.width() * image.height());
  if (out.size() == 0) return;
  // One copy starting at row 0 takes in the whole picture, which relies on the rows lying end to
  // end without padding.
  std::copy_n(image.row(0), out.size(), out.begin());
  kts_subtractMean(out);
  out.normalize();
}
