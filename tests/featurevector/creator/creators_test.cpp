/*
 * Runs the feature vector creators on known faces and on drawn pictures, and checks the size,
 * order, scale and confidence of what they return. Many tests take a creator from
 * onReferenceFace(), change a few public fields and pass it to FaceScene::features() or create(),
 * so a later check in a test sees the fields as the earlier steps left them. Checks through
 * textOf() and written() compare whole vectors or objects as text, while correlations leave room
 * for resampling. Settings that cannot work must end in a fatal error, which EXPECT_FATAL expects.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "featurevector/creator/creator_arr.h"
#include "featurevector/creator/direct_creator.h"
#include "featurevector/creator/gabor_creator.h"
#include "featurevector/creator/grad_phase_creator.h"
#include "featurevector/creator/high_res_creator.h"
#include "featurevector/face_scene.h"
#include "featurevector/operators/element_maps.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "support/stream_forms.h"

namespace {

// The settings made here fix the sizes expected further down: a bank of 3 levels and 4 directions
// gives 12 values per landmark, so the four landmarks give 48. The compile-time conditions let
// creators without a Gabor bank or without a patch bit share this helper.
template <class Creator>
Creator onReferenceFace() {
  Creator creator;
  creator.refGraph.setClone(referenceFace());
  creator.eyeDistance = 50;
  if constexpr (std::is_base_of_v<qfr_JetCreator, Creator>)
    creator.gaborParam.init(3, 4, 0.8, 0.7, 3.6, 4);
  if constexpr (requires { creator.patchBit; }) creator.patchBit = -1;
  return creator;
}

qfr_GradPhaseFeatureVectorCreator phaseRings() {
  auto creator = onReferenceFace<qfr_GradPhaseFeatureVectorCreator>();
  creator.radius = 0.25f;
  creator.displacements = 4;
  creator.triangles = true;
  return creator;
}

// The photograph's left half beside its mirror image, with landmarks that need no resampling.
FaceScene symmetricFace() {
  // Column 224 is the mirror axis and stays as it is: x = 1 copies column 223 to 225, and x = 99
  // copies column 125 to 323. The landmarks move by the same 224, which puts the middle of the
  // reference face on the axis.
  FaceScene scene(knownFaces[0]);
  for (int32_t y = 0; y < scene.image.height(); ++y)
    for (int32_t x = 1; x < 100; ++x) scene.image(224 + x, y) = scene.image(224 - x, y);
  scene.landmarks = referenceFace();
  scene.landmarks.translate2D({224, 102}, kgp_ALL_NODES);
  return scene;
}

TEST(FaceNormalisation, EyeDistanceTakesTheFirstCompletePairInThePlane) {
  kgp_SpatialGraph graph;
  addNode(graph, 1, {9, 9, 0});
  addNode(graph, 1, {3, 4, 7});
  // Without a node of id 0 there is no pair, which is reported as -1. Afterwards the 5 can come
  // from (3, 4) and (0, 0) alone; counting the depth of 7 as well would give about 8.6.
  EXPECT_EQ(qfr_eyeDistance(graph), -1);
  addNode(graph, 0, {0, 0, 0});
  addNode(graph, 0, {1, 1, 0});
  EXPECT_EQ(qfr_eyeDistance(graph), 5);
}

TEST(FaceNormalisation, TheFrameEndsOnTheLandmarksOfTheAlignedFace) {
  const FaceScene scene(knownFaces[2]);
  qfr_NormalisedFace face;
  face.setFrame(referenceFace(), 100, 201);
  EXPECT_FLOAT_EQ(qfr_eyeDistance(face.frame), 100);
  EXPECT_FLOAT_EQ(face.frame.center(kgp_ALL_NODES).y, 100);

  // Both calls get the same picture, landmarks and size, because the loop compares the frame left
  // by transferLandmarks() with the landmarks mapped by the result of align().
  const kts_Float2DAlt alignment = face.align(scene.image, scene.landmarks, 201, 201);
  face.transferLandmarks(scene.image, scene.landmarks, 201, 201);
  for (int32_t i = 0; i < 4; ++i) {
    const kts_Float2DVec landmark = alignment.map(kts_Float2DVec(scene.landmarks.node(i).position));
    EXPECT_LT((kts_Float2DVec(face.frame.node(i).position) - landmark).norm(), 0.01);
  }
}

TEST(GaborCreator, RecognisesAFace) {
  auto creator = onReferenceFace<qfr_GaborFeatureVectorCreator>();
  expectRecognition(creator, 0.97f, 0.9f);
  const kts_FloatVec plain = FaceScene(knownFaces[0]).features(creator);
  // Each switch is tried alone, as it is turned off again before the next one. The correlation
  // below 0.999 shows that the switch has an effect, which recognition by itself would not prove.
  for (bool* conditioning : {&creator.histEqualization, &creator.backgroundSuppression}) {
    *conditioning = true;
    expectRecognition(creator, 0.95f, 0.93f);
    EXPECT_LT(correlation(plain, FaceScene(knownFaces[0]).features(creator)), 0.999f);
    *conditioning = false;
  }
}

TEST(GaborCreator, LaysOutMagnitudesAndPhases) {
  const FaceScene scene(knownFaces[0]);
  auto creator = onReferenceFace<qfr_GaborFeatureVectorCreator>();
  // With normalisation each layout would be divided by its own length, and the joined vectors
  // would no longer hold the same numbers as the separate ones.
  creator.normalizeVector = false;
  creator.filterBit = 0;
  const auto as = [&](qfr_CmplVecDataType type) {
    creator.cmplVecDataType = type;
    return scene.features(creator);
  };
  const kts_FloatVec magnitudes = as(qfr_ABS_ONLY), phases = as(qfr_PHS_ONLY);
  // Filter bit 0 leaves three of the four landmarks, each with 12 values.
  ASSERT_EQ(magnitudes.size(), 3 * 12);
  EXPECT_LT(phases.min(), -2);
  // For magnitudes m0, m1 and phases p0, p1 the expected orders are m0 m1 p0 p1 and m0 p0 m1 p1.
  kts_FloatVec concatenated = magnitudes, interleaved;
  concatenated.append(phases);
  for (int32_t i = 0; i < phases.size(); ++i) interleaved.append(magnitudes[i]).append(phases[i]);
  EXPECT_EQ(textOf(as(qfr_ABS_PHS_CONCAT)), textOf(concatenated));
  EXPECT_EQ(textOf(as(qfr_ABS_PHS_INTERL)), textOf(interleaved));
  EXPECT_FATAL(as(qfr_CmplVecDataType(4)));
}

// With filter bit 0 the vector falls into three equal parts, the first two of which belong to the
// eyes. On a symmetric face the eyes are mirror images, so their parts differ until the mirror bit
// makes one eye be read in mirrored form. Mirroring needs a parametric bank, hence the refusal at
// the end. The creator is taken by value, so the caller's copy keeps its settings.
template <class Creator>
void expectMirroringMatchesTheEyes(Creator creator, float least) {
  const auto eyesAlike = [&] {
    const kts_FloatVec vec = symmetricFace().features(creator);
    const int32_t length = vec.size() / 3;
    return correlation(vec.subVec(length, 0), vec.subVec(length, length));
  };
  creator.filterBit = 0;
  EXPECT_LT(eyesAlike(), 0.8f);
  creator.mirrorBit = 1;
  EXPECT_GT(eyesAlike(), least);
  creator.gaborParam.parametric = false;
  EXPECT_FATAL(eyesAlike());
}

TEST(JetCreators, AMirroredRightEyeLooksLikeTheLeftOne) {
  auto phases = onReferenceFace<qfr_GaborFeatureVectorCreator>();
  phases.cmplVecDataType = qfr_PHS_ONLY;
  expectMirroringMatchesTheEyes(phases, 0.95f);
  expectMirroringMatchesTheEyes(phaseRings(), 0.9f);
}

TEST(GradPhaseCreator, RecognisesAFace) {
  auto creator = phaseRings();
  // Four landmarks, 3 levels, 4 directions and 2 * 4 differences make 384 values.
  EXPECT_EQ(FaceScene(knownFaces[0]).features(creator).size(), 4 * 3 * 4 * 2 * 4);
  expectRecognition(creator, 0.8f, 0.6f);
}

TEST(GradPhaseCreator, AKernelsOwnWaveLeavesNoDifference) {
  FaceScene scene = symmetricFace();
  for (int32_t y = 0; y < scene.image.height(); ++y)  // 45 degrees upwards, the second direction
    for (int32_t x = 0; x < scene.image.width(); ++x)
      scene.image(x, y) = uint8_t(128 + 100 * std::cos(0.8 * (x - y) / std::numbers::sqrt2));
  auto creator = phaseRings();
  const kts_FloatVec vec = scene.features(creator);
  // Directions vary fastest, so index 4 * difference + 1 picks the second direction in each of the
  // 8 differences of the first level. The wave's own phase advance is already taken off there,
  // which leaves zero.
  for (int32_t difference = 0; difference < 8; ++difference)
    EXPECT_NEAR(vec[4 * difference + 1], 0, 0.05);
  creator.displacements = -1;
  EXPECT_FATAL(scene.features(creator));
}

TEST(DirectCreator, RecognisesAFace) {
  auto creator = onReferenceFace<qfr_DirectFeatureVectorCreator>();
  for (bool warped : {false, true}) {
    creator.normalizeLandmarks = warped;
    expectRecognition(creator, 0.97f, 0.7f);
  }
  // The loop leaves normalizeLandmarks on, so these checks are made on the warped variant. Sum 0
  // and squared length 1 mean that the average is removed before the vector is scaled.
  const kts_FloatVec vec = FaceScene(knownFaces[0]).features(creator);
  EXPECT_EQ(vec.size(), 128 * 128);
  EXPECT_NEAR(vec.sum(), 0, 1e-3);
  EXPECT_NEAR(dot(vec, vec), 1, 1e-3);
}

TEST(DirectCreator, SeparatesTheHalves) {
  const FaceScene scene(knownFaces[0]);
  auto creator = onReferenceFace<qfr_DirectFeatureVectorCreator>();
  creator.imageWidth = 4;
  creator.normalizeVector = false;
  const kts_FloatVec rows = scene.features(creator);
  creator.separateSymmetricHalves = true;
  kts_FloatVec halves;
  // The left half comes first, row by row, then the right half with each row read from the outside
  // in. Entry i of one half thus faces its mirror partner in the other: pixel 0 is at place 0 and
  // pixel 3 at place 8. An odd width has no such halves and is refused.
  for (int i : {0, 1, 4, 5, 8, 9, 12, 13, 3, 2, 7, 6, 11, 10, 15, 14}) halves.append(rows[i]);
  EXPECT_EQ(textOf(scene.features(creator)), textOf(halves));
  creator.imageWidth = 5;
  EXPECT_FATAL(scene.features(creator));
}

TEST(HighResCreator, RecognisesAFace) {
  auto creator = onReferenceFace<qfr_HighResFeatureVectorCreator>();
  for (bool warped : {false, true}) {
    creator.warpImage = warped;
    EXPECT_EQ(FaceScene(knownFaces[0]).features(creator).size(), 4 * 77);
    expectRecognition(creator, 0.95f, 0.85f);
  }
}

TEST(HighResCreator, BlurLowersTheConfidence) {
  FaceScene scene(knownFaces[0]);
  auto creator = onReferenceFace<qfr_HighResFeatureVectorCreator>();
  kts_FloatVec vec;
  const auto confidence = [&] { return creator.create(scene.image, scene.landmarks, vec); };
  // No profile means full confidence, and a profile of zeros gives the middle of the Fermi
  // function, 0.5. The later 0.880797 is 1 / (1 + exp(-2)), the factor 2 times 1, although the
  // single profile value is 3.
  EXPECT_EQ(confidence(), 1);
  creator.frqProfileVec = makeVec({0, 0, 0, 0});
  EXPECT_EQ(confidence(), 0.5f);
  creator.frqProfileVec = makeVec({3});
  creator.confFermiFactor = 2;
  EXPECT_FLOAT_EQ(confidence(), 0.880797f);

  creator.frqProfileVec = makeVec({0, 0, 1, 1});
  const float sharp = confidence();
  // Shrinking by four and enlarging again removes the fine detail that the last two profile values
  // weigh. The lambda holds the scene by reference, so its next call sees the blurred picture.
  kim_ByteImage small;
  small.scale(scene.image, scene.image.width() / 4, scene.image.height() / 4);
  scene.image.scale(small, 4 * small.width(), 4 * small.height());
  EXPECT_LT(confidence(), sharp - 0.03f);
}

TEST(CreatorArr, ConcatenatesAndAveragesTheConfidencesByLength) {
  const FaceScene scene(knownFaces[0]);
  qfr_FeatureVectorCreatorArr creators;
  kts_FloatVec vec(5);
  // An empty array has confidence 0 and must also empty the vector, which starts with 5 values
  // here.
  EXPECT_EQ(creators.create(scene.image, scene.landmarks, vec), 0);
  EXPECT_EQ(vec.size(), 0);

  auto sure = onReferenceFace<qfr_GaborFeatureVectorCreator>();
  auto unsure = onReferenceFace<qfr_HighResFeatureVectorCreator>();
  unsure.frqProfileVec = makeVec({0});
  creators.arr.appendEmpty().setClone(sure);
  creators.arr.appendEmpty().setClone(unsure);
  creators.weightByConfidence = true;
  qop_ScaleVecMap twice;
  twice.factor = 2;
  creators.vectorMap.setClone(twice);
  // The Gabor part has 48 values at confidence 1 and the other 308 at 0.5, so the mean weighted by
  // length is 202 / 356, about 0.567.
  EXPECT_FLOAT_EQ(creators.create(scene.image, scene.landmarks, vec), (48 + 154.0f) / (48 + 308));
  // The expected vector retraces the order of steps: weigh each part by its confidence, join,
  // normalise, then apply the map. Were the map applied before normalising, its factor of 2 would
  // vanish.
  kts_FloatVec expected = scene.features(sure);
  expected.append(scene.features(unsure) * 0.5f);
  expected.normalize();
  EXPECT_EQ(textOf(vec), textOf(expected * 2));
}

template <class Creator>
void expectRefusals() {
  const FaceScene scene(knownFaces[1]);
  auto creator = onReferenceFace<Creator>();
  kts_FloatVec vec;
  // create() is called directly here because the picture has to be a float one. The next two steps
  // build on each other: the eyes are first put on one spot, giving distance 0, and then the whole
  // reference is removed.
  EXPECT_FATAL(creator.create(kim_FloatImage(scene.image), scene.landmarks, vec));
  auto& reference = creator.refGraph.template as<kgp_SpatialGraph>();
  reference.node(1).position = reference.node(0).position;
  EXPECT_FATAL(scene.features(creator));
  creator.refGraph.clear();
  EXPECT_FATAL(scene.features(creator));
}

TEST(Creators, NeedAGreyPictureAndAReferenceWithTwoEyes) {
  expectRefusals<qfr_GaborFeatureVectorCreator>();
  expectRefusals<qfr_DirectFeatureVectorCreator>();
  expectRefusals<qfr_HighResFeatureVectorCreator>();
}

TEST(Creators, AreAssignedThroughTheInterfaceFromTheirOwnKindOnly) {
  qfr_GradPhaseFeatureVectorCreator target;
  qfr_FeatureVectorCreator& creator = target;
  // The target starts with default settings, so equal text shows that assignment through the base
  // class carries over the derived fields as well.
  EXPECT_EQ(written(creator.assign(phaseRings())), written(phaseRings()));
  EXPECT_FATAL(creator.assign(qfr_GaborFeatureVectorCreator()));
}

TEST(Creators, ReadTheirOldestForms) {
  const std::string bank = "gabor param = " + written(phaseRings().gaborParam);
  // Each pair holds a version 1.00 text and a stretch of the text written back. Fields that the
  // old form lacks must appear with their defaults, such as filter bit -1 or triangles false.
  const std::pair<std::string, const char*> forms[] = {
      {"qfr_GaborFeatureVectorCreator 1.00 " + bank +
           " ref graph = NULL eye distance = 7 work width = 9 hist equalization = true"
           " normalize vector = false vector map = NULL",
       "filter bit =            -1\nmirror bit =            -1\neye distance =          7\n"
       "work width =            9\nbackground suppression = false\nhist equalization =     true\n"
       "cmpl vec data type =    qfr_ABS_ONLY\nnormalize vector =      false\n"},
      {"qfr_GradPhaseFeatureVectorCreator 1.00 " + bank +
           " ref graph = NULL filter bit = 1 mirror bit = 2 eye distance = 7 work width = 9"
           " hist equalization = true radius = 2 displacements = 3 vector map = NULL",
       "background suppression = false\nhist equalization =      true\nradius =                 2\n"
       "displacements =          3\ntriangles =              false\n"},
      {"qfr_DirectFeatureVectorCreator 1.00 ref graph = NULL eye distance = 7 image width = 9"
       " normalize landmarks = true normalize vector = false vector map = NULL",
       "normalize landmarks = true\nseparate symmetric halves = false\nnormalize vector = false\n"},
      {"qfr_HighResFeatureVectorCreator 1.00 ref graph = NULL eye distance = 7 patch width = 8"
       " patch bit = 3 f min = 1 f max = 2 normalize vector = false vector map = NULL",
       "patch bit =    3\nwarp image =   true\nf min =        1\nf max =        2\n"},
      {"qfr_FeatureVectorCreatorArr 1.00 arr = kbs_ObjectArr size = 0 normalize vector = false"
       " vector map = NULL",
       "weight by confidence = false\nnormalize vector = false\n"},
  };
  for (const auto& [text, newest] : forms) {
    kbs_ObjectRef creator;
    readFrom(text, creator);
    // The stretch is searched for as one piece, so the order of the fields and their padding count
    // too.
    EXPECT_NE(written(creator).find(newest), std::string::npos) << written(creator);
  }
}

}  // namespace
