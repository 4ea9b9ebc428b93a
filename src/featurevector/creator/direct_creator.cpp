/*
 * Turns the grey levels of a normalised face into a feature vector. The reference graph sets the
 * frame, the picture is aligned or warped into it, and the pixels are copied out row by row or as
 * two halves. Subtracting the mean, scaling to unit length and applying the map follow in that
 * order.
 */
#include "featurevector/creator/direct_creator.h"

#include <algorithm>

#include "kernel/runtime/object_class.h"
#include "tensor/float_vec.h"
#include "tensor/vec_utils.h"

KBS_CLASS(qfr_DirectFeatureVectorCreator, qfr_FeatureVectorCreator);

static void copyHalves(const kim_ByteImage& image, float* out) {
  // An odd width would leave one column outside both halves.
  krt_require(image.width() % 2 == 0);
  const int32_t half = image.width() / 2;
  float* left = out;
  float* right = out + image.size() / 2;
  for (int32_t y = 0; y < image.height(); ++y) {
    const uint8_t* middle = image.row(y) + half;
    left = std::copy(middle - half, middle, left);
    // Mirrors the right half, so both run from the outer edge to the middle: a row 1 2 3 4 adds 1
    // 2 to the left part and 4 3 to the right.
    right = std::reverse_copy(middle, middle + half, right);
  }
}

float qfr_DirectFeatureVectorCreator::create(const kim_Image& image, const kgp_SpatialGraph& graph,
                                             kts_FloatVec& out) {
  const auto& picture = kbs_as<kim_ByteImage>(image);
  // Must come before the picture is sampled, since both ways below map it onto this frame.
  face_->setFrame(refGraph.as<kgp_SpatialGraph>(), eyeDistance, imageWidth);
  if (normalizeLandmarks)
    face_->warp(picture, graph, imageWidth, imageWidth);
  else
    face_->align(picture, graph, imageWidth, imageWidth);

  out.setSize(face_->image.size());
  if (separateSymmetricHalves)
    copyHalves(face_->image, out.data());
  else
    std::copy_n(face_->image.data(), out.size(), out.data());

  // Done before the scaling, so that the length is that of the differences from the mean.
  kts_subtractMean(out);
  if (normalizeVector) out.normalize();
  qfr_applyVectorMap(vectorMap, out);
  return 1;
}

void qfr_DirectFeatureVectorCreator::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("ref graph =           ", refGraph);
  io("eye distance =        ", eyeDistance);
  io("image width =         ", imageWidth);
  io("normalize landmarks = ", normalizeLandmarks);
  if (version >= 101) io("separate symmetric halves = ", separateSymmetricHalves);
  io("normalize vector = ", normalizeVector);
  io("vector map =      ", vectorMap);
}
