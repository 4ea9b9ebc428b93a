/*
 * Brings the picture into a square work image for the jets, and checks that a bank is a full grid
 * of levels and directions.
 */
#include "featurevector/creator/jet_creator.h"

void qfr_JetCreator::normalise(const kim_Image& image, const kgp_SpatialGraph& graph,
                               qfr_NormalisedFace& face) const {
  const auto& picture = kbs_as<kim_ByteImage>(image);
  face.setFrame(refGraph.as<kgp_SpatialGraph>(), eyeDistance, workWidth);
  face.transferLandmarks(picture, graph, workWidth, workWidth);
  if (backgroundSuppression) face.suppressBackground();
  if (histEqualization) face.equalize();
}

void qfr_JetCreator::requireParametricBank() const {
  krt_require(gaborParam.parametric);
  // Code that steps through a jet level by level, one run of directions after another, depends on
  // this.
  krt_require(qfr_checkedCount(gaborParam.levels, gaborParam.directions) == jetSize());
}
