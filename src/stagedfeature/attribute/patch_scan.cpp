/*
 * Warps a face into a grey patch and averages a feature's verdicts over small shifts of its
 * window. cutPatch has to run before meanConfidence, since the patch passes between them in the
 * scratch `windows_`, which is written to even though the methods are const.
 */
#include "stagedfeature/attribute/patch_scan.h"

#include "detector/image_trafo.h"
#include "image/face_side.h"
#include "image/segm_lc_byte_image.h"

bool qlf_PatchScan::canCutPatch(const kgp_SpatialGraph& graph) const {
  return patchTrafo.as<qde_ImageTrafo>().canPlace(graph);
}

void qlf_PatchScan::cutPatch(const kim_Image& image, const kgp_SpatialGraph& graph) const {
  // The sum is formed in double, so a large border cannot overflow an int32_t before kim_faceSide
  // sees it.
  const int32_t width = kim_faceSide(patchSize.width + 2.0 * border);
  const int32_t height = kim_faceSide(patchSize.height + 2.0 * border);
  krt_require(border >= 0 && patchSize.width >= 1 && patchSize.height >= 1);
  kim_ByteImage& patch = windows_->image;
  patch.setSize(width, height);
  patchTrafo.as<qde_ImageTrafo>().transform(kim_greyPlane(image), graph, patch);
  // The transform gets the patch by reference and may resize it; a larger one is accepted.
  krt_require(patch.width() >= width && patch.height() >= height);
  windows_->prepare(patchSize.width, patchSize.height);
}

void qlf_PatchScan::requireRoomFor(const qlf_Feature& feature) const {
  const kim_ByteImage& patch = windows_->image;
  krt_require(qlf_fitsInto(feature, patch.width() - 2 * border, patch.height() - 2 * border));
}

float qlf_PatchScan::meanConfidence(const qlf_Feature& feature, const qlf_Feature* opponent) const {
  requireRoomFor(feature);
  if (opponent) {
    requireRoomFor(*opponent);
    // One set of weights, built from `feature`, serves both, so their stage counts must agree.
    krt_require(opponent->activeStages() == feature.activeStages());
  }
  const qlf_StageWeights weights(feature, stageBase);
  // A border of 2 gives the offsets 0 to 4 on each axis, so 25 windows are averaged.
  const int32_t offsets = 2 * border + 1;
  float sum = 0;
  for (int32_t y = 0; y < offsets; ++y)
    for (int32_t x = 0; x < offsets; ++x) {
      sum += weights.weakenedIfRejected(windows_->judge(feature, x, y));
      if (opponent) sum -= weights.weakenedIfRejected(windows_->judge(*opponent, x, y));
    }
  return sum / float(offsets * offsets);
}
