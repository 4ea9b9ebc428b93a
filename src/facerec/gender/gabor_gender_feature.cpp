/*
 * Rearranges the Gabor magnitudes of a face as a grey picture and lets a patch feature judge it.
 * The first evaluation sets up the grid, the bank of kernels and the mosaic, and later ones use
 * them again. Each evaluation warps the face onto the enlarged reference graph, overwrites the
 * blocks of the mosaic and hands it over.
 */
#include "facerec/gender/gabor_gender_feature.h"

#include "facerec/gender/patch_judge.h"
#include "featurevector/creator/face_normalisation.h"
#include "image/face_side.h"
#include "kernel/basic/exact_field.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qgc_GaborGenderFeature, kbs_Object);

static constexpr int32_t workSize = 128;

void qgc_GaborGenderFeature::requireMosaic() const {
  // A block wider than the work image would make the grid's spacing 0. The blocks take up as many
  // rows as columns, so a patch lower than it is wide couldn't hold them.
  krt_require(levels >= 1 && orientations == levels && patchWidth > 0 && patchWidth % levels == 0 &&
              patchWidth / levels <= workSize && patchHeight >= patchWidth);
  krt_require(kim_faceSide(patchHeight) > 0 && levels * orientations <= kgc_MAX_KERNELS);
}

void qgc_GaborGenderFeature::init() {
  requireMosaic();
  work_->mosaic.setSize(patchWidth, patchHeight);
  work_->mosaic.fill(0);
  const int32_t side = patchWidth / levels;
  // With a patch width of 32 and 8 levels a block has 4 x 4 pixels. The grid points are then 32
  // pixels apart and begin at 16, which puts them at 16, 48, 80 and 112 in the work image.
  const int32_t spacing = workSize / side;
  work_->grid.initGrid(float(spacing / 2), float(spacing / 2), side, side, float(spacing));
  work_->jets.bank.init(levels, orientations, 1.4, 0.8333, 4.63, 6);
  work_->blockSide = side;
}

// The reference face fills the work image as it fills the patch.
kgp_SpatialGraph qgc_GaborGenderFeature::frame() const {
  kgp_SpatialGraph frame = refGraph;
  qfr_centerFrame(frame, 0, 0);
  qfr_scaleFrame(frame, workSize / float(patchWidth));
  frame.translateAll({workSize / 2, workSize / 2, 0});
  return frame;
}

void qgc_GaborGenderFeature::fillMosaic(const kbs_FloatArr& magnitudes) {
  const int32_t side = work_->blockSide;
  const int32_t blocks = work_->jets.bank.levels;
  // The magnitudes come point by point, then by level, then by orientation, and the loops must
  // keep this nesting. With a block side of 4, point 6 is column 2, row 1 of each block; for level
  // 1 and orientation 2 it lands at x = 10, y = 5. Magnitudes above 1 are capped at 255.
  const float* next = magnitudes.data();
  for (int32_t point = 0; point < side * side; ++point)
    for (int32_t level = 0; level < blocks; ++level)
      for (int32_t orientation = 0; orientation < blocks; ++orientation)
        work_->mosaic(orientation * side + point % side, level * side + point / side) =
            uint8_t(std::min(255, krt_toInt32(255 * *next++)));
}

float qgc_GaborGenderFeature::evaluate(const kim_ByteImage& image, const kgp_SpatialGraph& graph) {
  if (work_->blockSide == 0) init();
  fillMosaic(work_->jets.magnitudes(image, graph, frame(), workSize, work_->grid));
  const kim_ByteImage& mosaic = work_->mosaic;
  return qgc_judgePatch(featureArr, mosaic.data(), mosaic.width(),
                        {mosaic.width(), mosaic.height()});
}

void qgc_GaborGenderFeature::fields(kbs_FieldIo& io) {
  io.bareVersion(101);
  io("feature arr = ", featureArr);
  io("patch width = ", patchWidth);
  io("patch height = ", patchHeight);
  io("ref graph = ", refGraph);
  kbs_exactField(io, "levels = ", levels);
  kbs_exactField(io, "orientations = ", orientations);
  if (io.reading()) {
    requireMosaic();
    work_.reset();  // The mosaic is much larger than the model, so the first evaluation makes it.
  }
}
