/*
 * Checks cue models, which are lists of sites on the face with position, surface normal and kernel
 * settings, and the creators that turn them into feature vectors. The sites come from siteAt(),
 * modelOf() joins them, and onHalfFace() puts four of them into a creator together with the
 * reference face. The first tests cover the text and binary forms of a site, mirroring, and the
 * view of a turned surface; the later ones run whole creators on pictures. Expected lengths and
 * weights follow from 3 levels times 4 directions, 12 values per site, and from the angle between
 * a normal and the viewing direction.
 */
#include <gtest/gtest.h>

#include "detector/angles.h"
#include "detector/image_trafo.h"
#include "detector/rotation.h"
#include "featurevector/creator/face_normalisation.h"
#include "featurevector/cuemodel/advanced_fvc.h"
#include "featurevector/cuemodel/compact_fvc.h"
#include "featurevector/cuemodel/patch_fvc.h"
#include "featurevector/cuemodel/trafo_patch_fvc.h"
#include "featurevector/face_scene.h"
#include "featurevector/operators/element_maps.h"
#include "featurevector/operators/fourier32_map.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "support/stream_forms.h"
#include "tensor/scalar_map.h"
#include "tensor/vec_utils.h"

namespace {

// The default normal (0, 0, -1) points at the camera. Normals need not have unit length, as
// callers pass values like (-1, 0, -2).
qfv_CueInfo siteAt(const kts_Float3DVec& position, const kts_Float3DVec& normal = {0, 0, -1}) {
  qfv_CueInfo site;
  site.pos = position;
  site.surface = normal;
  site.k = 0.8f;
  site.factor = 0.7f;
  site.sigma = 3;
  site.radius = 8;
  site.levels = 3;
  site.spin = 4;
  return site;
}

qfv_CueInfoList modelOf(std::initializer_list<qfv_CueInfo> sites) {
  qfv_CueInfoList model;
  for (const qfv_CueInfo& site : sites) model.list.appendEmpty().setClone(site);
  return model;
}

// Eye, cheek, side of the nose and corner of the mouth, around the mean of the reference face.
template <class Creator>
Creator onHalfFace() {
  Creator creator;
  creator.refGraph.setClone(referenceFace());
  creator.eyeDistance = 50;
  creator.setCueModel(modelOf({siteAt({-25, -21, 6}), siteAt({-30, 5, 8}, {-1, 0, -2}),
                               siteAt({-9, 6, -5}, {-1, 0, -1}), siteAt({-18, 32, 4})}));
  if constexpr (requires { creator.border; }) creator.border = 25;
  return creator;
}

TEST(CueInfo, IsOneLineOfText) {
  qfv_CueInfo plain, mapped;
  const std::string start =
      "qfv_CueInfo 1.03 score=0.250 pos=( +1.50,-20.00,+300.25) surface=(+0.000,-0.500,-1.000)"
      " k=1.571 factor=0.707";
  const std::string end = " ang=  5.0 axp=1.000 prec=100.0 levels=5 spin=-8";
  expectForm(start + end, plain);
  expectForm(start + " sigma=6.283 radius=16.000" + end +
                 " ivmap= qop_Fourier32ImgVecMap 1.00 f min = 1 f max = 2 normalize = true "
                 " map= qop_ScaleVecMap 1.00 factor = 2 ",
             mapped);
}

TEST(CueInfo, ReadsOlderForms) {
  qfv_CueInfo site;
  readFrom(
      "qfv_CueInfo 1.00 position = ( 1, 2, 3 ) k abs = 1 factor = 0.5 sigma = 2 levels = 3"
      " spin = 4 precision = 50 score = 7",
      site);
  // The coarsest of the 3 levels has wave number 1 * 0.5 * 0.5 = 0.25, and sigma 2 divided by it
  // gives the 8. The root is the distance, in such widths, at which a Gaussian has fallen to 1 /
  // 50.
  EXPECT_FLOAT_EQ(site.kernelRadius(), 8 * std::sqrt(2 * std::log(50.0f)));

  // After the header, the version and eleven floats come the newer three; the maps end the form.
  const std::string newest = written(site, ksm_BINARY);
  const size_t emptyRef = written(kbs_ObjectRef(), ksm_BINARY).size();
  // The older binary forms are cut from the newest one: 1.02 lacks one of the two trailing map
  // references, 1.01 lacks both and also 12 bytes from the middle. Byte 6 carries the version
  // number, which selects how the rest is read. The site must hold defaults in the fields cut out,
  // or the texts would differ.
  std::string v102 = newest.substr(0, newest.size() - emptyRef);
  std::string v101 = newest.substr(0, newest.size() - 2 * emptyRef).erase(10 + 9 * 4, 3 * 4);
  v102[6] = 102;
  v101[6] = 101;
  for (const std::string& form : {v101, v102}) {
    qfv_CueInfo old;
    readFrom(form, old, ksm_BINARY);
    EXPECT_EQ(written(old), written(site));
  }
  // Below a precision of 1 the logarithm is negative and the root does not exist.
  site.prec = 0.5f;
  EXPECT_FATAL(site.kernelRadius());
}

TEST(CueModel, ASymmetricOneFollowsEachSiteByItsMirrorImage) {
  qfv_CueInfo second = siteAt({2, 3, 4}, {1, 0, -1});
  second.ang = 10;
  second.map.setClone(qop_SquVecMap());
  qfv_SymCueModel model, nested;
  model.baseModel.setClone(modelOf({siteAt({1, 0, 0}), second}));
  nested.baseModel.setClone(model);
  EXPECT_EQ(model.totalValueCount(), 4 * 12);
  // Mirroring a symmetric model doubles it again, from 4 sites to 8. Site 7 is the mirror image of
  // site 3, itself the mirror image of the second base site, so two reflections must give back the
  // original.
  EXPECT_EQ(qfv_cueGraph(nested).nodeCount(), 8);
  EXPECT_EQ(written(nested.cueInfo(7)), written(second));

  const qfv_CueInfo mirrored = model.cueInfo(3);
  EXPECT_EQ(mirrored.pos, kts_Float3DVec(-2, 3, 4));
  EXPECT_EQ(mirrored.surface, kts_Float3DVec(-1, 0, -1));
  EXPECT_EQ(mirrored.spin, -4);
  EXPECT_EQ(mirrored.ang, -10);
  // cueInfo() gives out a map object of its own, distinct from the one that sharedCueInfo() refers
  // to.
  EXPECT_NE(mirrored.map.object.get(), model.sharedCueInfo(3).map.object.get());
  EXPECT_FATAL(model.cueInfo(-1));
  EXPECT_FATAL(qfv_SymCueModel().size());
}

TEST(SurfaceJet, SeesTheSameSurfaceWhenItIsTurnedAway) {
  const FaceScene scene(knownFaces[0]);
  kts_Float3DAlt pose;
  pose.initIdentity();
  // Mapping the landmarks onto themselves and using the identity pose takes all movement out of
  // the view, so the surface normal alone decides the width seen.
  const kge_RBFMap2D still =
      kgp_rbfMap2D(scene.landmarks, scene.landmarks, kts_TRANS, kge_RBF_LINEAR);
  const auto widthSeen = [&](const kts_Float3DVec& normal, float limit) {
    return qfv_siteView(siteAt({}, normal), pose, still, limit).toImage.xx;
  };
  const kts_Float3DVec sixtyDegrees(std::sqrt(3.0f), 0, -1);
  // The width seen is the cosine of the turn: cos 60 = 0.5, and with the limit at 30 degrees it
  // stays at cos 30, the root of 0.75. A normal of zero, or one pointing straight away from the
  // camera, leaves the view unturned.
  EXPECT_NEAR(widthSeen(sixtyDegrees, 200), 0.5, 1e-5);
  EXPECT_NEAR(widthSeen(sixtyDegrees, 30), std::sqrt(0.75), 1e-5);
  EXPECT_EQ(widthSeen({0, 0, 0}, 200), 1);
  EXPECT_EQ(widthSeen({0, 0, 1}, 200), 1);

  // Stripes across x, which come twice as close when the surface is turned by 60 degrees.
  kim_ByteImage stripes(100, 100);
  for (int32_t i = 0; i < stripes.size(); ++i)
    stripes.data()[i] = uint8_t(128 + 100 * std::cos(2 * 0.8 * 0.7 * (i % 100)));
  qfv_Gabor tables;
  kts_FloatVec jet;
  qfv_CompactFvc::cueJet(siteAt({50, 50, 0}, sixtyDegrees), stripes, pose, still, tables, jet);
  // The stripes have wave number 1.12. The turn doubles wave numbers as seen in the picture, so
  // the second level, 0.8 * 0.7 = 0.56, fits. Index 1 * 4 + 2 is that level with the direction
  // along x.
  EXPECT_EQ(jet.maxIndex(), 1 * 4 + 2);
}

TEST(AdvancedFvc, RecognisesAFace) {
  auto creator = onHalfFace<qfv_AdvancedFvc>();
  // One site counts 24 values, its own 12 and the 12 of its mirror image.
  EXPECT_EQ(creator.valueCount(0), 24);
  expectRecognition(creator, 0.97f, 0.85f);
}

TEST(AdvancedFvc, FavoursTheSideThatFacesTheCamera) {
  FaceScene scene(knownFaces[0]);
  scene.landmarks = referenceFace();
  const kts_Float3DAlt turn({224, 102, 0}, qde_rotationFromAngles({0, 30, 0}, qde_PAN_FIRST));
  scene.landmarks.transform(turn, scene.landmarks, kgp_ALL_NODES);
  auto creator = onHalfFace<qfv_AdvancedFvc>();
  // The first site faces straight ahead, so it and its mirror image are turned alike and share the
  // weight equally, 0.5 each. subVec() takes the length first and then the start.
  const kts_FloatVec vec = scene.features(creator);
  ASSERT_EQ(vec.size(), 8 * 12);
  EXPECT_NEAR(kts_length(vec.subVec(12, 0)), 0.5, 1e-4);

  // The sides of the nose are turned by 15 and by 75 degrees; a nose that points right shows its
  // left.
  const float better = 1 / (1 + std::exp(std::cos(qde_radians(75)) - std::cos(qde_radians(15))));
  const bool leftShows = scene.landmarks.node(2).position.x > 224;
  EXPECT_NEAR(kts_length(vec.subVec(12, leftShows ? 48 : 60)), better, 0.01);
  EXPECT_NEAR(kts_length(vec.subVec(12, leftShows ? 60 : 48)), 1 - better, 0.01);

  // Weights beyond the range of float give all to the better side.
  creator.weightExp = 200;
  const kts_FloatVec steep = scene.features(creator);
  EXPECT_NEAR(kts_length(steep.subVec(12, 0)), 0.5, 0.01);
  EXPECT_NEAR(kts_length(steep.subVec(12, leftShows ? 48 : 60)), 1, 1e-4);
}

TEST(AdvancedFvc, ALandmarkThatIsNaNDoesNotReachTheVector) {
  FaceScene scene(knownFaces[0]);
  scene.landmarks.node(2).position.x = NAN;
  auto creator = onHalfFace<qfv_AdvancedFvc>();
  // A single NaN in the vector would make its length NaN, so one check covers all the values.
  EXPECT_TRUE(std::isfinite(kts_length(scene.features(creator))));
}

TEST(CompactFvc, RecognisesAFaceAlsoWhenItIsShrunk) {
  auto creator = onHalfFace<qfv_CompactFvc>();
  creator.symmetric = true;
  creator.weightInfluence = 0;
  expectRecognition(creator, 0.95f, 0.85f);
  creator.histEqualization = true;
  expectRecognition(creator, 0.95f, 0.85f, 2.3f);
}

TEST(CompactFvc, WeightsJetsByTheirSurface) {
  FaceScene scene(knownFaces[0]);
  scene.landmarks = referenceFace();
  scene.landmarks.translate2D({224, 102}, kgp_ALL_NODES);
  auto creator = onHalfFace<qfv_CompactFvc>();
  // With the default settings the weights come to nothing on an upright face, so the vector is
  // practically zero.
  EXPECT_NEAR(kts_length(scene.features(creator)), 0, 1e-5);
  creator.maxDepthAngle = 60;
  creator.weightInfluence = 0.8f;
  const kts_FloatVec vec = scene.features(creator);
  ASSERT_EQ(vec.size(), 4 * 12);
  // A site's weight is its cosine less the cosine of the limit, here 1 - 0.5 for the eye. An
  // influence of 0.8 mixes it with a constant 0.2, giving 0.6. The nose, 45 degrees off, starts at
  // value 24 and gets about 0.37.
  EXPECT_NEAR(kts_length(vec.subVec(12, 0)), 0.5 * 0.8 + 0.2, 1e-3);
  EXPECT_NEAR(kts_length(vec.subVec(12, 24)), (std::sqrt(0.5) - 0.5) * 0.8 + 0.2, 1e-3);
}

TEST(PatchFvc, RecognisesAFace) {
  auto creator = onHalfFace<qfv_PatchFvc>();
  // A radius of 8 gives patches of 16 by 16, for four sites and their mirror images.
  EXPECT_EQ(FaceScene(knownFaces[0]).features(creator).size(), 8 * 16 * 16);
  expectRecognition(creator, 0.9f, 0.6f);
}

TEST(CueModelCreators, RefuseModelsThatGiveNoFeatures) {
  const FaceScene scene(knownFaces[1]);
  // The first site stays sound and the second is changed, so one bad site must be enough for a
  // refusal.
  const auto run = [&](auto creator, void (*change)(qfv_CueInfo&)) {
    qfv_CueInfo site = siteAt({});
    change(site);
    creator.setCueModel(modelOf({siteAt({}), site}));
    scene.features(creator);
  };
  EXPECT_FATAL(run(onHalfFace<qfv_AdvancedFvc>(), [](qfv_CueInfo& site) { site.sigma = 0; }));
  EXPECT_FATAL(run(onHalfFace<qfv_AdvancedFvc>(), [](qfv_CueInfo& site) { site.levels = -1; }));
  EXPECT_FATAL(run(onHalfFace<qfv_AdvancedFvc>(), [](qfv_CueInfo& site) { site.pos.x = 1e9f; }));
  EXPECT_FATAL(run(onHalfFace<qfv_AdvancedFvc>(), [](qfv_CueInfo& site) { site.spin = 1 << 23; }));
  EXPECT_FATAL(run(onHalfFace<qfv_CompactFvc>(), [](qfv_CueInfo& site) { site.k = 0; }));
  EXPECT_FATAL(run(onHalfFace<qfv_PatchFvc>(), [](qfv_CueInfo& site) { site.radius = 7; }));

  auto compact = onHalfFace<qfv_CompactFvc>();
  compact.setCueModel(modelOf({}));
  EXPECT_FATAL(scene.features(compact));
  auto eyeless = onHalfFace<qfv_PatchFvc>();
  // With its id changed the node is no longer an eye, and the reference has no eye distance to
  // scale by.
  eyeless.refGraph.as<kgp_SpatialGraph>().node(0).id = 7;
  EXPECT_FATAL(scene.features(eyeless));
}

TEST(CueModelCreators, NeedTwoLandmarks) {
  const auto check = [](auto creator) {
    FaceScene scene(knownFaces[0]);
    scene.landmarks = referenceFace();
    scene.landmarks.translate2D({224, 102}, kgp_ALL_NODES);
    const kts_FloatVec fromAll = scene.features(creator);
    // An id of -1 takes a landmark out of the match with the reference. The landmarks are an exact
    // shifted copy of it, so two of them still determine the same placement, while one leaves the
    // size and turn open.
    scene.landmarks.node(2).id = scene.landmarks.node(3).id = -1;
    EXPECT_GT(correlation(scene.features(creator), fromAll), 0.99f);
    scene.landmarks.node(1).id = -1;
    EXPECT_FATAL(scene.features(creator));
  };
  check(onHalfFace<qfv_AdvancedFvc>());
  check(onHalfFace<qfv_PatchFvc>());
  auto compact = onHalfFace<qfv_CompactFvc>();
  // At the default influence the weights on this upright face would be zero, and there would be
  // nothing to correlate.
  compact.weightInfluence = 0;
  check(compact);
}

TEST(CueModelCreators, SurviveAFaceOutsideThePicture) {
  FaceScene scene(knownFaces[7]);
  scene.landmarks.translate2D({-5000, 0}, kgp_ALL_NODES);
  auto creator = onHalfFace<qfv_CompactFvc>();
  creator.histEqualization = true;
  // Influence 0 sets the weights to 1, so the zero length comes from the missing pixels. It also
  // shows that equalising a histogram without pixels brings in no NaN.
  creator.weightInfluence = 0;
  creator.eyeDistance = 25;
  EXPECT_EQ(kts_length(scene.features(creator)), 0);
}

// Cuts out the face at 128 by 128 pixels with the eyes 50 apart. Site positions are then pixels of
// that frame, and the eye at (39, 43) is the reference eye (-25, -21) moved to the middle of the
// frame.
class ReferenceFrame : public qde_ImageTrafo {
  void transform(const kim_Image& source, const kgp_SpatialGraph& graph, kim_Image& target,
                 kgp_SpatialGraph*) override {
    qfr_NormalisedFace face;
    face.setFrame(referenceFace(), 50, 128);
    face.align(source, graph, 128, 128);
    target.assign(face.image);
  }
};

// Used as a confidence map, it makes create() return how many values existed at the point where
// the map ran.
class CountOfValues : public kts_ScalarMap {
  float map(const kts_FloatVec& vec) const override { return float(vec.size()); }
};

TEST(ImageTrafoFixedPatchFvc, TurnsAndMirrorsItsPatches) {
  const FaceScene scene(knownFaces[0]);
  qfv_ImageTrafoFixedPatchFvc creator;
  qfv_CueInfo site = siteAt({202, 101, 0});
  site.radius = 1.5f;
  // A radius of 1.5 gives 3 by 3 values, numbered row by row. The order names, for each upright
  // place, where its value sits in the turned patch: a negative spin swaps columns 0 and 2, and 90
  // degrees moves the corner from 0 to 6.
  const auto patch = [&](std::initializer_list<int> order) {
    kts_FloatVec vec, ordered;
    creator.cuePatch(site, scene.image, vec);
    for (int i : order) ordered.append(vec[i]);
    return ordered;
  };
  const kts_FloatVec upright = patch({0, 1, 2, 3, 4, 5, 6, 7, 8});
  site.spin = -1;
  EXPECT_GT(dot(upright, patch({2, 1, 0, 5, 4, 3, 8, 7, 6})), 0.9999);
  site.spin = 1;
  site.ang = 90;
  EXPECT_GT(dot(upright, patch({6, 3, 0, 7, 4, 1, 8, 5, 2})), 0.999);
  site.radius = 0.9f;
  EXPECT_FATAL(patch({}));
}

TEST(ImageTrafoFixedPatchFvc, RunsItsMapsInOrder) {
  const FaceScene scene(knownFaces[0]);
  qfv_ImageTrafoFixedPatchFvc creator;
  creator.imageTrafo.object = krt_adopt(new ReferenceFrame);
  qfv_CueInfo eye = siteAt({39, 43, 0}), mouth = siteAt({64, 98, 0});
  eye.radius = mouth.radius = 16;
  creator.setCueModel(modelOf({eye, mouth}));
  expectRecognition(creator, 0.95f, 0.7f);

  qop_Fourier32ImgVecMap spectrum;
  spectrum.fMax = 1;
  qop_SubVecMap firstThree;
  firstThree.size = 3;
  eye.ivmap.setClone(spectrum);
  eye.map.setClone(firstThree);
  mouth.radius = 1;
  creator.setCueModel(modelOf({eye, mouth}));
  creator.localVectorMap.setClone(qop_SquVecMap());
  creator.confMap.object = krt_adopt(new CountOfValues);
  creator.globalVectorMap.setClone(firstThree);
  kts_FloatVec vec;
  // The eye is cut to 3 values by its own map, and the mouth has 2 * 2 = 4. The quadratic map
  // turns n values into 1 + n + n * (n + 1) / 2, so 3 become 10 and 4 become 15. The confidence
  // sees all 25, as the global map shortens the vector only afterwards.
  EXPECT_EQ(creator.create(scene.image, scene.landmarks, vec), 10 + 15);
  EXPECT_EQ(vec.size(), 3);
  creator.localImgVecMap.setClone(spectrum);
  EXPECT_FATAL(scene.features(creator));
}

}  // namespace
