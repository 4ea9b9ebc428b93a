// Untrained makers of every kind, and faces to try them on.
#pragma once

#include "cue/id_cue.h"
#include "cue/maker/advanced_converter.h"
#include "cue/maker/bit_img_converter.h"
#include "cue/maker/gabor_converter.h"
#include "cue/maker/high_res_converter.h"
#include "cue/maker/patch_converter.h"
#include "cue/maker/quantised_converter.h"
#include "cue/quantised/quantizer.h"
#include "featurevector/creator/direct_creator.h"
#include "support/faces.h"
#include "support/stream_forms.h"

// This is the number of a bit, not a mask: referenceFace() shifts it to 1 << 3 = 8 for its nodes,
// while patchFrame() hands over the plain 3.
inline constexpr int32_t patchGroup = 3;
inline constexpr int32_t patchCount = 16;
// The two ids tie the nodes at (0, 0) and (64, 64) of referenceFace() to the corners that
// bitImgMaker() asks for.
inline constexpr int32_t upperLeftId = 100;
inline constexpr int32_t lowerRightId = 101;

// Eyes 32 apart, a mouth, the corners of a square of 64 and a grid of 4 x 4 patch nodes.
inline kgp_SpatialGraph referenceFace() {
  kgp_SpatialGraph graph;
  const auto add = [&](int32_t id, uint32_t groups, int32_t x, int32_t y) {
    kgp_SpatialNode& node = *graph.appendNode();
    node.id = id;
    node.groupBitField = groups;
    node.position = {float(x), float(y), 0};
  };
  add(0, 1, 16, 20);
  add(1, 1, 48, 20);
  add(45, 1, 32, 54);
  add(upperLeftId, 1, 0, 0);
  add(lowerRightId, 1, 64, 64);
  // Node i stands in column i % 4 and row i / 4, so i = 6 lies at (38, 26) and the grid runs from
  // 14 to 50 both ways. The patch nodes share the id -1, so their group bit is what tells them
  // from the rest.
  for (int32_t i = 0; i < patchCount; ++i)
    add(-1, 1 << patchGroup, 14 + i % 4 * 12, 14 + i / 4 * 12);
  return graph;
}

// Gives 256 features.
inline qfr_DirectFeatureVectorCreator pixelCreator() {
  qfr_DirectFeatureVectorCreator creator;
  creator.refGraph.setClone(referenceFace());
  // A distance of 8 is a quarter of the 32 in the graph, which brings its square of 64 down to the
  // 16 of imageWidth.
  creator.eyeDistance = 8;
  creator.imageWidth = 16;
  return creator;
}

inline qfr_AdvancedConverter advancedMaker() {
  qfr_AdvancedConverter maker;
  maker.featureVectorCreator.setClone(pixelCreator());
  return maker;
}

// The 256 indices must fit the 256 features of pixelCreator(), since quantize() ends fatally on an
// index past the vector.
inline qqc_Converter quantisedMaker() {
  qqc_Quantizer quantizer;
  quantizer.qtmExp = 4;
  for (int32_t i = 0; i < 256; ++i) {
    quantizer.idxArr.append(i);
    // A code of 4 bits needs 2^4 - 1 = 15 thresholds, here from -0.14 to 0.14. They go in rising,
    // feature by feature, 3840 in all.
    for (int32_t level = -7; level <= 7; ++level) quantizer.thrArr.append(0.02f * float(level));
  }
  qqc_Converter maker;
  maker.featureVectorCreatorRef.setClone(pixelCreator());
  maker.qtzRef.setClone(quantizer);
  maker.cueFormatId = 7;
  return maker;
}

// Gives jets of 8 coefficients.
inline qfr_Converter gaborMaker() {
  qfr_Converter maker;
  maker.refGraph.setClone(referenceFace());
  maker.workWidth = 64;
  readFrom(
      "kgc_GaborParam kgc_GaborParam version = 1.00 levels = 2 directions = 4 maximum = 0.785398 "
      "factor = 0.5 sigma = 3.6 precision = 4 ",
      maker.gaborParam);
  return maker;
}

inline qfh_PatchFrame patchFrame(bool warpImage) {
  // The braces fill the frame by position, so a change in the order of its fields must be followed
  // here.
  return {kbs_ObjectRef(referenceFace()), 32, 16, patchGroup, warpImage};
}

inline qfh_AdvancedConverter patchMaker(bool warpImage = false) {
  qfh_AdvancedConverter maker;
  maker.frame = patchFrame(warpImage);
  return maker;
}

// Unlike patchMaker() this warps by default, so a comparison of the two has to pass warpImage
// itself.
inline qfh_Converter highResMaker(int32_t cueBits, bool warpImage = true) {
  qfh_Converter maker;
  maker.frame = patchFrame(warpImage);
  maker.cueBits = cueBits;
  return maker;
}

inline qfh_BitImgConverter bitImgMaker(float eyeDistance) {
  qfh_BitImgConverter maker;
  maker.refGraph.setClone(referenceFace());
  maker.eyeDistance = eyeDistance;
  maker.ulcId = upperLeftId;
  maker.llcId = lowerRightId;
  maker.filterRadius = 6;
  return maker;
}

inline constexpr int32_t pictureId = 12;

inline kpi_CommonDCR faceRecord(int face = 0) {
  qmx_DCR record;
  putKnownFace(record, knownFaces[face], pictureId);
  return record.dcr();
}

// Runs the maker, which must store a cue of that class under the id of the picture.
template <class Cue>
Cue madeBy(kpi_Module& maker, kpi_CommonDCR record = faceRecord()) {
  kpi_runModule(maker, record);
  const auto& item = record.item<kvc_IdCue>(kpi_MAIN_VISUAL_CUE);
  // ASSERT_EQ would not compile here, because it returns without a value.
  EXPECT_EQ(item.id, pictureId);
  // The cue is copied out, as the record that holds it ends with this call.
  return item.cue.as<Cue>();
}
