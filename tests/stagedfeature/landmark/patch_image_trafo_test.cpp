/*
 * Renders small grey and chroma pictures with known landmarks, sends them through
 * qlf_PatchImageTrafo and checks where the landmarks and their pixels end up. The expected places
 * come from inPatch(), which is the graph of reference() scaled and shifted by hand with the
 * numbers in trafoFor(). Faces are made by mapping inPatch() into a larger picture, so a correct
 * transform has to undo that map. Other cases cover the exchange of left and right, calls that
 * must end fatally, and the binary layouts of earlier versions.
 */
#include "stagedfeature/landmark/patch_image_trafo.h"

#include <gtest/gtest.h>

#include "detector/rotation.h"
#include "image/uv_byte_image.h"
#include "kernel/basic/int_assoc.h"
#include "stagedfeature/planted_pattern.h"
#include "support/expect_fatal.h"

namespace {

using namespace planted;

kgp_SpatialGraph reference() { return graphOf({{-2, -1}, {2, -1}, {0, 2}, {0, 0}}); }
// The nodes of reference() after trafoFor(). Nodes 0 and 1 lie 4 apart and must come to lie 24
// apart, so the scale is 6. The origin goes to the middle of the patch plus the offset, (20 + 1,
// 24 - 2) = (21, 22). Node 0 is then (21 - 12, 22 - 6) = (9, 16). A change to trafoFor() or
// reference() needs new numbers here.
kgp_SpatialGraph inPatch() { return graphOf({{9, 16}, {33, 16}, {21, 34}, {21, 22}}); }

qlf_PatchImageTrafo trafoFor(bool fullWarp) {
  return {reference(), fullWarp, 40, 48, {0, 1, 24}, {1, -2}};
}

// Each landmark lies in a square of a grey level of its own.
uint8_t levelOf(int32_t node) { return uint8_t(50 * (node + 1)); }
// Positions are cut to whole pixels, and each landmark must lie at least the radius away from the
// border of the 300 x 300 picture. Where squares overlap, the later node wins.
kim_ByteImage pictureOf(const kgp_SpatialGraph& face, int32_t radius) {
  kim_ByteImage picture(300, 300);
  for (int32_t i = 0; i < face.nodeCount(); ++i)
    for (int32_t dy = -radius; dy <= radius; ++dy)
      for (int32_t dx = -radius; dx <= radius; ++dx)
        picture(int32_t(face.node(i).position.x) + dx, int32_t(face.node(i).position.y) + dy) =
            levelOf(i);
  return picture;
}

uint8_t levelAt(const kim_ByteImage& patch, int32_t node) {
  return patch(int32_t(inPatch().node(node).position.x), int32_t(inPatch().node(node).position.y));
}

TEST(PatchImageTrafo, PutsTheLandmarksOnTheirPlacesInThePatch) {
  const struct {
    bool fullWarp, depthFit;
    // The scale is how many picture pixels one patch pixel covers.
    float scale;
  } cases[] = {{false, false, 1}, {false, true, 4}, {true, false, 1.5f}, {true, true, 4}};
  for (const auto& [fullWarp, depthFit, scale] : cases) {
    SCOPED_TRACE(std::to_string(fullWarp) + " " + std::to_string(scale));
    // As 0.8 and 0.6 square to a sum of 1, the map is a pure turn times the scale. mapped() also
    // sets the face's rotation to the unit matrix, so the roll checked below is just the turn that
    // the transform takes back, about -0.64.
    kgp_SpatialGraph face =
        mapped(inPatch(), {{120, 20}, {0.8f * scale, -0.6f * scale, 0.6f * scale, 0.8f * scale}});
    // Node 3 is the mean of the other three, and an affine map would keep it so. Moving it means
    // that no affine map can bring all four landmarks to their places, which leaves this to the
    // full warp.
    if (fullWarp) face.node(3).position.x += 3 * scale;
    qlf_PatchImageTrafo trafo = trafoFor(fullWarp);
    trafo.depthFit = depthFit;
    kim_ByteImage patch;
    kgp_SpatialGraph moved;
    // The squares grow with the scale, so that in the patch each is still about 7 pixels wide and
    // the pixel read by levelAt() lies well inside it.
    trafo.transform(pictureOf(face, int32_t(3 * scale)), face, patch, &moved);
    ASSERT_EQ(std::pair(patch.width(), patch.height()), std::pair(40, 48));
    EXPECT_LT(largestDistance(moved, inPatch()), 0.05f);
    EXPECT_NEAR(moved.rollAngle(), -std::atan2(0.6, 0.8), 0.1);
    for (int32_t node = 0; node < 4; ++node) EXPECT_NEAR(levelAt(patch, node), levelOf(node), 1);
  }
}

TEST(PatchImageTrafo, TheDepthFitTakesTwoLandmarksForAFrontalFace) {
  qlf_PatchImageTrafo trafo = trafoFor(false);
  kim_ByteImage patch;
  kgp_SpatialGraph moved;
  // The landmarks are 50 apart on a slope and must end level and 24 apart.
  trafo.transform(flatPicture(99, 99), graphOf({{20, 30}, {60, 60}}), patch, &moved);
  EXPECT_LT(largestDistance(moved, graphOf({{9, 16}, {33, 16}})), 0.05f);
  EXPECT_FATAL(trafo.transform(flatPicture(99, 99), graphOf({{20, 30}}), patch));

  // Two landmarks in one place have no pose. Only the depth fit needs one.
  const kgp_SpatialGraph onePlace = graphOf({{20, 30}, {20, 30}});
  EXPECT_FALSE(trafo.canPlace(onePlace));
  trafo.depthFit = false;
  EXPECT_TRUE(trafo.canPlace(onePlace));
  // Passes if the call returns; the patch itself is not looked at.
  trafo.transform(flatPicture(99, 99), onePlace, patch);
}

TEST(PatchImageTrafo, MirrorsAFaceWithANegativePan) {
  qlf_PatchImageTrafo trafo = trafoFor(false);
  trafo.depthFit = false;
  trafo.enforcePositivePan = true;
  kbs_IntAssoc names;
  names.add("LeftEye", 0);
  names.add("RightEye", 1);
  trafo.nodeIdMap.setClone(names);
  // Sends the trafo through its own text form, so the checks below also need the flag and the map
  // to survive writing and reading.
  readFrom(written(trafo), trafo);

  kgp_SpatialGraph face = inPatch(), moved;
  kim_ByteImage patch;
  for (const float pan : {0.0f, 20.0f, -20.0f}) {
    face.principalMat = qde_rotationFromAngles({0, pan, 0}, qde_TILT_FIRST);
    trafo.transform(pictureOf(face, 3), face, patch, &moved);
    // At a pan of -20 the patch is mirrored: the place of node 0 shows the grey of node 1. A pan
    // of 0 does not count as negative. Node 2 lies on the axis between the eyes and keeps its
    // place.
    EXPECT_EQ(levelAt(patch, 0), levelOf(pan < 0 ? 1 : 0));
    EXPECT_EQ(levelAt(patch, 2), levelOf(2));
    EXPECT_EQ(moved.node(0).id, pan < 0 ? 1 : 0);
  }

  // Exchanged ids would turn a face of two landmarks upside down.
  const kgp_SpatialGraph eyes = graphOf({{9, 16}, {33, 16}});
  kgp_SpatialGraph turned = eyes;
  // The loop ended with a pan of -20, the one that had the face of four landmarks mirrored.
  turned.principalMat = face.principalMat;
  trafo.transform(pictureOf(face, 3), turned, patch, &moved);
  EXPECT_LT(largestDistance(moved, eyes), 0.05f);
  EXPECT_EQ(moved.node(0).id, 0);

  // The exchange goes by id, so it works although the graph has no right eye to swap with.
  kgp_SpatialGraph leftEye = graphOf({{9, 16}});
  trafo.exchangeSides(leftEye);
  EXPECT_EQ(leftEye.node(0).id, 1);

  // The face still has a pan of -20, so the transform needs the map, which now has one id left for
  // two names.
  trafo.nodeIdMap.as<kbs_IntArr>().resize(1);
  EXPECT_FATAL(trafo.transform(patch, face, patch));
}

TEST(PatchImageTrafo, TakesChromaOnlyForAnAffineWarpAndKeepsTheTargetsSize) {
  qlf_PatchImageTrafo trafo = trafoFor(false);
  // A negative size leaves the target as large as it was, here 7 x 9.
  trafo.width = trafo.height = -1;
  kim_UVByteImage chroma(50, 50), patch(7, 9);
  chroma.fill({10, 20});
  trafo.transform(chroma, inPatch(), patch);
  EXPECT_EQ(std::tuple(patch.width(), patch.height(), patch(3, 3).v), std::tuple(7, 9, 20));
  EXPECT_FALSE(trafo.canTransform(chroma.classId(), patch.classId()));
  EXPECT_FATAL(trafo.transform(flatPicture(50, 50), inPatch(), patch));
  EXPECT_FATAL(trafoFor(true).transform(chroma, inPatch(), patch));
  // No landmark has the id 77, so the distance that sets the scale cannot be measured.
  trafo.refDistance.id2 = 77;
  EXPECT_FATAL(trafo.transform(chroma, inPatch(), patch));
}

// Writes each layout by hand. Version 102 brought the depth fit flag, and version 100 has a bare
// distance in place of the record with two ids. The result must equal the current model, so a
// missing flag has to get its default and a bare 24 has to mean the landmarks 0 and 1.
TEST(PatchImageTrafo, ReadsItsOlderBinaryForms) {
  for (const int32_t version : {100, 101, 102}) {
    const qlf_PatchImageTrafo model = trafoFor(true);
    ksm_MemOutStream out(ksm_BINARY);
    // The qualified call writes the base class part alone, without the current layout of the
    // derived class.
    model.kbs_Object::write(out);
    out.writeI32(version);
    model.refGraph.write(out);
    if (version == 102) out.writeBool(model.depthFit);
    out.writeBool(model.fullWarp);
    out.writeI32(model.width);
    out.writeI32(model.height);
    // The cast to void gives both branches of the conditional the same type.
    version == 100 ? out.writeFloat(24) : void(model.refDistance.write(out));
    model.offset.write(out);
    out.writeBool(false);
    qlf_PatchImageTrafo trafo;
    readFrom({reinterpret_cast<const char*>(out.data()), size_t(out.size())}, trafo, ksm_BINARY);
    EXPECT_EQ(written(trafo), written(model)) << version;
  }
}

}  // namespace
