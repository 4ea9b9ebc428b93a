/*
 * Runs detectors that slide a window over a picture at many scales, directly and inside the finder
 * and tracker classes that applications use. Helper functions nest model texts: a pattern feature
 * goes into a plain, two-stage or posed feature, and that into a detector, which objectFrom()
 * reads. The detect() helper sorts the results from left to right, so tests can address them by
 * index. A scan without a face still returns one entry, whose negative activity tells it apart
 * from a hit. Sizes are limited by eye distance, which is half the window side here.
 */
#include "patchfeature/scan/sat_detector.h"

#include <gtest/gtest.h>

#include "facerec/tracker/std_tracker.h"
#include "graph/obj_graph.h"
#include "kernel/basic/object_list.h"
#include "patchfeature/planted.h"
#include "patchfeature/scan/pyramid_sat_detector.h"
#include "support/expect_fatal.h"
#include "support/found_faces.h"

namespace {

// Nodes 0 and 1 are the reference points named in head(). They lie 12 pixels apart in a 24-pixel
// patch, so a pattern with a side of 60 has them 30 apart.
std::string patchGraph() { return written(makeGraph({{0, 4, 8}, {1, 16, 8}, {45, 10, 18}})); }

// Everything up to the fields that differ between the versions.
std::string head(const std::string& nameAndVersion) {
  // A patch size of -1 leaves the size to the feature, which is 24 x 24 for the planted pattern.
  return nameAndVersion +
         "\npatch width =   -1\npatch height =  -1\nmin def scale = 1\nmax def scale = -1\n"
         "scale step =    1.07177\noverlap thr =   0.25\nborder width =  6\nborder height = 8\n"
         "ref graph = kbs_ObjectRef to " +
         patchGraph() + "\nref id 1 =  0\nref id 2 =  1\n";
}

std::string detector(const std::string& feature, bool compact = false,
                     const std::string& name = "qpf_SatDetector") {
  return head(name + " 1.06") + "hit limit = 1\nfeature = kbs_ObjectRef to " + feature +
         "\ncompact features = " + (compact ? "true" : "false") + "\nmin contrast = 5\n";
}

// The same feature serves as pre-scan and as main feature. The pre-scan threshold of -0.3 lies
// below the level of a hit, so blocks that only come close are searched too.
std::string twoStage(const std::string& features, const std::string& estimator = "NULL") {
  return "qpf_SatFeature 1.01 pre scan stride = 2 pre scan activity = -0.3 graph ref = NULL "
         "pre feature ref = " +
         features + " main feature ref = " + features + " roll estimator ref = " + estimator;
}

// One family, turned 30 degrees to the side, that asks for its mirror image.
std::string poseDetector(bool compact) {
  const std::string pyramid =
      "qpf_PyramidSatFeature 1.01 pre scan stride = 3 pre scan activity = -0.3 pre feature ref = " +
      patternFeature() + " main feature ref = " + collectionText({detector(patternFeature())}) +
      " main pose list = kts_Float3DVecArr size = 1 ( ( 10, 30, 0 ) ) main graph list = "
      "kbs_ObjectList " +
      patchGraph() + " end_of_list";
  const std::string family =
      "qpf_PoseFeature 1.02 pyramid feature list = kbs_ObjectList " + pyramid +
      " end_of_list roll estimator ref = NULL ref id 1 = 0 ref id 2 = 1 ref graph = " +
      patchGraph() + " hit limit = 3 mirror X flag = true ref distance scale factor = 1";
  // The hit limit of 1 written here is the detector's own; the family text carries a separate
  // limit of 3.
  return detector(collectionText({family}), compact, "qpf_PyramidSatDetector");
}

void expectWindow(const qde_DetInfo& info, float left, float top, float side) {
  EXPECT_GT(info.act, 0);
  EXPECT_NEAR(info.uls.x, left, side / 12);
  EXPECT_NEAR(info.uls.y, top, side / 12);
  // uls.z is the scale of the window, so times 24 it is the side in pixels. The tolerances grow
  // with the side: 2 pixels in position and 3 in size at 24, but 5 and 7.5 at 60.
  EXPECT_NEAR(info.uls.z * 24, side, side / 8);
}

qde_DetInfoArr detect(const kbs_ObjectRef& model, const kim_ByteImage& picture,
                      const kts_IntRect& region = {}) {
  qde_DetInfoArr found;
  const int32_t count = model.as<qde_Detector>().detect(picture, region, found);
  // The returned count includes the entry that stands for no face, so it is 1 and not 0 on a flat
  // picture.
  EXPECT_EQ(count, found.size());
  std::sort(found.begin(), found.end(),
            [](const auto& a, const auto& b) { return a.uls.x < b.uls.x; });
  return found;
}

// Both fit the pattern at scales 1 and 2.5. Their left eyes lie at (20 + 4, 30 + 8) = (24, 38) and
// (100 + 10, 40 + 20) = (110, 60).
kim_ByteImage twoSizes() {
  kim_ByteImage picture = flatPicture(200, 120);
  plant(picture, 20, 30, 24);
  plant(picture, 100, 40, 60);
  return picture;
}

TEST(SatDetector, FindsThePatternAtTwoSizesAndNothingInAFlatPicture) {
  // The three forms are a plain feature, one with a pre-scan, and the latter with compact
  // features. All must give the same windows.
  for (const std::string& text : {detector(patternFeature()), detector(twoStage(patternFeature())),
                                  detector(twoStage(patternFeature()), true)}) {
    const kbs_ObjectRef model = objectFrom(text);
    const qde_DetInfoArr found = detect(model, twoSizes());
    ASSERT_EQ(found.size(), 2);
    expectWindow(found[0], 20, 30, 24);
    expectWindow(found[1], 100, 40, 60);

    const qde_DetInfoArr nothing = detect(model, flatPicture(64, 64));
    ASSERT_EQ(nothing.size(), 1);
    EXPECT_LT(nothing[0].act, 0);
  }
}

TEST(SatDetector, ServesAnApplicationInAFinderAndInATracker) {
  const std::string held = " detector = " + detector(twoStage(patternFeature()));
  const std::string noChanges =
      " pass color image = false allow roll change = false allow pan change = false "
      "allow tilt change = false allow sensitivity change = false ";
  const std::string models[] = {
      "qfr_QdeFaceFinder 1.00" + held,
      "qde_DetectorModule 1.00" + held + noChanges,
  };
  for (const std::string& text : models) {
    qmx_GeneralModule finder;
    readModelText(finder, text);
    std::vector<FoundFace> faces = findFaces(finder, recordWith(twoSizes()));
    ASSERT_EQ(faces.size(), 2u);
    // The order in which faces come out is not relied on, so they are put from left to right
    // first.
    if (faces[0].leftEye.x > faces[1].leftEye.x) std::swap(faces[0], faces[1]);
    EXPECT_TRUE(liesAt(faces[0].leftEye, 24, 38, 2));
    EXPECT_TRUE(liesAt(faces[1].leftEye, 110, 60, 4));
    EXPECT_TRUE(findFaces(finder, recordWith(flatPicture(64, 64))).empty());
  }

  qtr_StdTracker tracker;
  readFrom(detector(twoStage(patternFeature())), tracker.detector);
  // The range holds eye distances in pixels: 30 lies within it and 12 does not, so only the large
  // pattern is tracked.
  tracker.setRange(24, 36);
  qde_TrackInfoArr faces;
  ASSERT_EQ(tracker.track(twoSizes(), 0, faces), 1);
  EXPECT_TRUE(liesAt(kts_Float2DVec(faces[0].graph.node(0).position), 110, 60, 4));
  EXPECT_GT(faces[0].conf, 0);
  // Unlike detect(), the tracker counts no entry for a picture without a face.
  EXPECT_EQ(tracker.track(flatPicture(64, 64), 1, faces), 0);
}

TEST(SatDetector, KeepsToItsRangeItsRegionAndItsHitLimit) {
  const kbs_ObjectRef model = objectFrom(detector(patternFeature()));
  // The region starts right of the small pattern and runs far past the 200 x 120 picture, so it
  // has to be clipped.
  qde_DetInfoArr found = detect(model, twoSizes(), {70, 10, 900, 900});
  ASSERT_EQ(found.size(), 1);
  expectWindow(found[0], 100, 40, 60);

  model.as<qde_Detector>().setRange(6, 18);
  found = detect(model, twoSizes());
  ASSERT_EQ(found.size(), 1);
  expectWindow(found[0], 20, 30, 24);

  // One more than the small pattern collected, so it no longer counts as a face. It is still
  // returned at the same place, with an activity just below zero.
  model.as<qpf_SatDetector>().settings.hitLimit = found[0].hit + 1;
  const qde_DetInfo tooFewHits = detect(model, twoSizes())[0];
  EXPECT_NEAR(tooFewHits.act, -0.005, 1e-6);
  EXPECT_EQ(tooFewHits.uls.x, found[0].uls.x);
}

TEST(SatDetector, ReportsNoFaceWhereNoWindowFits) {
  const kbs_ObjectRef model = objectFrom(detector(twoStage(patternFeature())));
  // In turn: a region right of the picture, one whose maximum lies before its minimum, and one of
  // 5 x 1 pixels. The entry for no face has activity -1 and starts at the region's left edge,
  // limited to the picture width of 200.
  for (const kts_IntRect& region : {kts_IntRect(300, 0, 400, 100), kts_IntRect(190, 110, 10, 10),
                                    kts_IntRect(20, 30, 25, 31)}) {
    const qde_DetInfoArr found = detect(model, twoSizes(), region);
    ASSERT_EQ(found.size(), 1);
    EXPECT_EQ(found[0].act, -1);
    EXPECT_EQ(found[0].uls.x, std::min(region.vecMin.x, 200));
  }
  // Counting the borders of 6 and 8 pixels on each side, 14 x 10 grows to 26 x 26, the least that
  // leaves a 24-pixel window the two spare positions of a pre-scan block with stride 2. Sizes of
  // 13 and 9 fall one short.
  for (const int32_t width : {0, 1, 13, 14, 300})
    for (const int32_t height : {0, 1, 9, 10, 30})
      EXPECT_LT(detect(model, flatPicture(width, height, 0))[0].act, 0);
  model.as<qde_Detector>().setRange(1e9f, 1e9f);
  EXPECT_EQ(detect(model, twoSizes())[0].act, -1);
}

TEST(SatDetector, FindsTurnedPatternsWithinItsRollRange) {
  kim_ByteImage picture = flatPicture(200, 60);
  // Each copy is turned a quarter further clockwise than the one to its left, so the roll tells
  // which copy was found.
  for (int32_t turns = 0; turns < 4; ++turns) plant(picture, 10 + 48 * turns, 15, 30, turns);
  const std::string steps = collectionText({patternFeature()});
  const kbs_ObjectRef model =
      objectFrom(detector(twoStage(steps, "qpf_RollEstimator 1.00 feature arr = " + steps), true));
  const auto rolls = [&](float start, float width) {
    EXPECT_TRUE(model.as<qde_Detector>().setRollRange(start, width));
    std::vector<float> leftToRight;
    for (const qde_DetInfo& info : detect(model, picture)) leftToRight.push_back(info.roll);
    return leftToRight;
  };
  // Rolls are reported from -180 up to but not including 180, so half a turn reads -180. A start
  // of -420 covers the same full circle.
  for (const float start : {-180.0f, 0.0f, -420.0f})
    EXPECT_EQ(rolls(start, 360), (std::vector<float>{0, 90, -180, -90})) << start;
  EXPECT_EQ(rolls(140, 60), (std::vector<float>{-180}));  // as for a tracked face upside down
  // The range ends at 46 degrees, just past 45, where the quarter around 90 begins, so the second
  // copy is found as well.
  EXPECT_EQ(rolls(-45, 91), (std::vector<float>{0, 90}));

  kgp_SpatialGraph landmarks;
  float conf = 0;
  const qde_DetInfo turned = detect(model, picture)[1];
  EXPECT_TRUE(model.as<qde_Detector>().graphOf(turned, picture, landmarks, &conf));
  // Node 0 lies at (4, 8) of 24, which is (5, 10) in a side of 30. A quarter turn clockwise about
  // the middle (15, 15) takes it to (20, 5), and the window starts at (58, 15).
  EXPECT_TRUE(liesAt(kts_Float2DVec(landmarks.node(0).position), 78, 20, 3));
  EXPECT_NEAR(landmarks.rollAngle(), M_PI_2, 1e-4);

  // An estimator with steps of 30 degrees, which knows the upright pattern as a roll of 30.
  const kbs_ObjectRef other = objectFrom(patternFeature());
  // The mirrored pattern answers to none of the copies, so only the middle one of the three steps
  // can match. Three steps share a quarter turn, which makes the middle one 30 degrees.
  other.as<qpf_Feature>().mirrorLeftRight();
  const std::string fineSteps = collectionText({written(other), patternFeature(), written(other)});
  readFrom(detector(twoStage(steps, "qpf_RollEstimator 1.00 feature arr = " + fineSteps)),
           model.as<qpf_SatDetector>());
  // These are the earlier rolls plus 30, brought back into the range: 180 + 30 = 210 becomes -150,
  // and 270 + 30 = 300 becomes -60.
  EXPECT_EQ(rolls(-180, 360), (std::vector<float>{30, 120, -150, -60}));
  EXPECT_FALSE(
      objectFrom(detector(twoStage(patternFeature()))).as<qde_Detector>().setRollRange(-45, 90));
}

TEST(SatDetector, TellsWhichFeatureOfACollectionHasAnswered) {
  const kbs_ObjectRef mirrored =
      objectFrom(replaced(twoStage(patternFeature()), "NULL", patchGraph()));
  // Mirroring reaches the feature's own graph too: node 0 moves from x = 4 to 24 - 4 = 20. The
  // first feature has no graph of its own, and its answer stays at 4.
  mirrored.as<qpf_Feature>().mirrorLeftRight();
  const kbs_ObjectRef model =
      objectFrom(detector(collectionText({patternFeature(), written(mirrored)})));
  kim_ByteImage picture = flatPicture(60, 60);
  plant(picture, 12, 14, 30, 0, true);
  EXPECT_EQ(detect(model, picture)[0].gdx, 1);
  EXPECT_EQ(model.as<qde_Detector>().refGraph(0).node(0).position.x, 4);
  EXPECT_EQ(model.as<qde_Detector>().refGraph(1).node(0).position.x, 20);
  EXPECT_FATAL(model.as<qde_Detector>().refGraph(2));

  // Its graph is turned about the middle of a window of 24 x 40 pixels.
  model.as<qpf_SatDetector>().settings.patchHeight = 40;
  qde_DetInfo turned;
  turned.uls = {10, 20, 2};
  turned.roll = 90;
  turned.gdx = 1;
  kgp_SpatialGraph landmarks;
  EXPECT_TRUE(model.as<qde_Detector>().graphOf(turned, picture, landmarks, nullptr));
  // The mirrored node (20, 8) is (8, -12) from the middle (12, 20). Turned clockwise this is (12,
  // 8), so the node goes to (24, 28). Times the scale of 2 and added to (10, 20), that gives (58,
  // 76).
  EXPECT_TRUE(liesAt(kts_Float2DVec(landmarks.node(0).position), 58, 76));
}

TEST(SatDetector, ReadsEveryVersion) {
  const std::string feature = " feature = " + patternFeature();
  const std::string preScan = "pre filter = false pre scan stride = 4 pre scan activity = 1 ";
  // The old pre-scan fields and the second feature of 1.03 are read but not written back. Versions
  // without compact features and min contrast must come out with false and 5.
  const std::pair<const char*, std::string> tails[] = {
      {"1.00", preScan + "pre feature = NULL" + feature},
      {"1.01", preScan + "hit limit = 1 pre feature = NULL" + feature},
      {"1.02", "pre filter = false hit limit = 1" + feature},
      {"1.03", "pre filter = false hit limit = 1" + feature + " feature r45 = " + patternFeature()},
      {"1.04", "pre filter = false hit limit = 1" + feature},
      {"1.05",
       "pre filter = false hit limit = 1" + feature + " compact features = false min contrast = 5"},
  };
  qpf_SatDetector model;
  expectForm(detector(patternFeature()), model);
  for (const auto& [version, tail] : tails) {
    readFrom(head(std::string("qpf_SatDetector ") + version) + tail, model);
    EXPECT_EQ(written(model), detector(patternFeature())) << version;
  }
  // A pre filter that is switched on cannot be carried over, so reading ends instead of dropping
  // it silently.
  EXPECT_FATAL(
      objectFrom(head("qpf_SatDetector 1.04") + "pre filter = true hit limit = 1" + feature));
}

TEST(SatDetector, EndsOnModelsThatCannotWork) {
  const std::string good = detector(patternFeature());
  const std::string broken[] = {
      replaced(good, "1.07177", "1"),
      replaced(good, "min def scale = 1", "min def scale = 0.5"),
      replaced(good, "border width =  6", "border width = -6"),
      replaced(detector(patternFeature(), true), "min contrast = 5", "min contrast = 0.5"),
      detector("NULL"),
      detector(patchGraph()),
      detector(collectionText({patternFeature(), "NULL"})),
      detector(replaced(twoStage(collectionText({patternFeature()})),
                        collectionText({patternFeature()}), collectionText({}))),
  };
  // The check spans reading and detecting, so either step may be the one that ends the program.
  for (const std::string& text : broken) EXPECT_FATAL(detect(objectFrom(text), twoSizes()));
  // Moving node 1 onto node 0 makes the eye distance 0, and no scale can then be worked out from a
  // range of distances.
  EXPECT_FATAL(objectFrom(replaced(good, "( 16, 8", "( 4, 8")).as<qde_Detector>().setRange(10, 20));
}

TEST(PyramidSatDetector, FindsEachSideOfAFamilyWithItsPoseAndGraph) {
  kim_ByteImage picture = flatPicture(200, 100);
  plant(picture, 20, 30, 30);
  plant(picture, 100, 20, 54, 1, true);
  for (const bool compact : {false, true}) {
    const kbs_ObjectRef model = objectFrom(poseDetector(compact));
    auto& finder = model.as<qpf_PyramidSatDetector>();
    // The family lists one pose, and its mirror flag adds a second with the sign of the pan
    // reversed.
    ASSERT_EQ(finder.poseCount(), 2);
    // No roll estimator is present, yet a roll range is accepted here, unlike in the plain
    // detector above.
    ASSERT_TRUE(finder.setRollRange(-90, 180));
    qde_DetInfoArr found;
    // This makes turned copies before the graphs are collected.
    finder.detectPose(1, picture, {}, found);
    kbs_ObjectList graphs;
    for (int32_t pose = 0; pose < 2; ++pose) finder.collectPoseGraphs(pose, graphs);

    // The patterns have eye distances of 15 and 27 pixels. A largest distance of 0 sets no upper
    // limit, so 12 and 0 admit both, and only the pose decides which is found.
    finder.setPoseRange(0, 12, 0);
    ASSERT_EQ(finder.detectPose(0, picture, {}, found), 1);
    expectWindow(found[0], 20, 30, 30);
    EXPECT_EQ(std::tuple(found[0].tilt, found[0].pan, found[0].roll, found[0].gdx),
              std::tuple(10, 30, 0, 0));

    ASSERT_EQ(finder.detectPose(1, picture, {}, found), 1);
    expectWindow(found[0], 100, 20, 54);
    EXPECT_EQ(std::tuple(found[0].tilt, found[0].pan, found[0].roll, found[0].gdx),
              std::tuple(10, -30, 90, 1));
    // The graph must come out upright although turned copies were made before. Mirroring also
    // swaps the ids of the eyes, so the node now at x = 20 has id 1.
    const kgp_SpatialNode& eye = graphs.elementAs<kgp_SpatialGraph>(1).node(0);
    EXPECT_EQ(std::pair(eye.id, eye.position.x), std::pair(1, 20.0f));

    // The 27 pixels of the mirrored pattern lie above 18, so this pose finds nothing, which leaves
    // the negative entry.
    finder.setPoseRange(1, 12, 18);
    finder.detectPose(1, picture, {}, found);
    EXPECT_LT(found[0].act, 0);
    EXPECT_FATAL(finder.detectPose(2, picture, {}, found));
  }
}

// Copies of such features inside one another would multiply with each level.
TEST(PyramidSatFeature, HoldsNoFeaturesThatHoldOthers) {
  const auto pyramid = [](const std::string& pre, const std::string& main) {
    return "qpf_PyramidSatFeature 1.01 pre scan stride = 1 pre scan activity = 0 pre feature ref "
           "= " +
           pre + " main feature ref = " + main +
           " main pose list = kts_Float3DVecArr size = 1 ( ( 0, 0, 0 ) ) main graph list = "
           "kbs_ObjectList " +
           patchGraph() + " end_of_list";
  };
  const std::string plain = patternFeature();
  const std::string inner = pyramid("NULL", plain);
  // Plain features and a collection of them are allowed. A pyramid is refused as main feature,
  // inside a collection and as pre-scan feature, and so is a two-stage feature.
  EXPECT_TRUE(objectFrom(pyramid(plain, collectionText({plain}))));
  EXPECT_FATAL(objectFrom(pyramid("NULL", inner)));
  EXPECT_FATAL(objectFrom(pyramid("NULL", collectionText({inner}))));
  EXPECT_FATAL(objectFrom(pyramid(inner, plain)));
  EXPECT_FATAL(objectFrom(pyramid("NULL", twoStage(plain))));
}

// The mirrored family is a copy.
TEST(PyramidSatDetector, HoldsNothingThatMakesCopiesLarge) {
  const std::string model = poseDetector(false);
  const auto withEstimator = [&](const std::string& estimator) {
    return replaced(model, "roll estimator ref = NULL", "roll estimator ref = " + estimator);
  };
  const std::string estimator = "qpf_RollEstimator 1.00 feature arr = ";
  const std::string plain = patternFeature();
  // An estimator may hold plain features only; a two-stage one inside it is refused, as is an
  // object of another class.
  EXPECT_TRUE(objectFrom(withEstimator(estimator + collectionText({plain}))));
  EXPECT_FATAL(objectFrom(withEstimator("kbs_IntObj 1")));
  EXPECT_FATAL(objectFrom(withEstimator(estimator + collectionText({twoStage(plain)}))));

  kgp_ObjGraph graph;
  graph.copy(*objectFrom(patchGraph()).object);
  // An object attached to a node would be copied with the graph, so reading has to reduce the
  // graph to a plain kgp_SpatialGraph.
  graph.node(0).objRef.create(kbs_ObjectArr::descriptor());
  const std::string list = "main graph list = kbs_ObjectList ";
  const kbs_ObjectRef read =
      objectFrom(replaced(model, list + patchGraph(), list + written(graph)));
  kbs_ObjectList graphs;
  read.as<qpf_PyramidSatDetector>().collectPoseGraphs(0, graphs);
  EXPECT_TRUE(graphs[0].equals(*objectFrom(patchGraph()).object));
  // The class is checked separately, so that the result is known to be the plain graph class
  // itself.
  EXPECT_EQ(graphs[0].object->classId().id, kgp_SpatialGraph::descriptor().id);
}

// The eyes of the two patterns are 12 and 30 pixels apart.
TEST(PyramidSatDetector, ScalesOnlyTheSmallestDistanceByTheFactorOfTheFamily) {
  const kbs_ObjectRef model =
      objectFrom(replaced(poseDetector(false), "scale factor = 1", "scale factor = 2"));
  auto& finder = model.as<qpf_PyramidSatDetector>();
  qde_DetInfoArr found;
  for (const float maxDistance : {0.0f, 36.0f}) {
    // The smallest distance becomes 2 * 12 = 24, which shuts out the small pattern with 12 and
    // keeps the large one with 30.
    finder.setPoseRange(0, 12, maxDistance);
    ASSERT_EQ(finder.detectPose(0, twoSizes(), {}, found), 1) << maxDistance;
    expectWindow(found[0], 100, 40, 60);
  }
  // The smallest distance is now 12 and the largest stays 18. If it were doubled to 36 as well,
  // the large pattern would be found too and the count would be 2.
  finder.setPoseRange(0, 6, 18);
  ASSERT_EQ(finder.detectPose(0, twoSizes(), {}, found), 1);
  expectWindow(found[0], 20, 30, 24);
}

TEST(PyramidSatDetector, PassesOverARollStepWithoutMainFeatures) {
  const std::string emptyStep =
      " qpf_PyramidSatFeature 1.01 pre scan stride = 1 pre scan activity = 0 pre feature ref = NULL"
      " main feature ref = kbs_ObjectArr size = 0 main pose list = kts_Float3DVecArr size = 0 ( )"
      " main graph list = kbs_ObjectList end_of_list";
  const std::string endOfSteps = " end_of_list roll estimator";
  // The empty step goes behind the working one in the feature list, so the family has a roll step
  // with nothing to scan.
  const kbs_ObjectRef model =
      objectFrom(replaced(poseDetector(false), endOfSteps, emptyStep + endOfSteps));
  auto& finder = model.as<qpf_PyramidSatDetector>();
  ASSERT_TRUE(finder.setRollRange(0, 45));
  qde_DetInfoArr found;
  // The step with features still finds both sizes, so the empty one must be skipped and not end
  // the scan.
  EXPECT_EQ(finder.detectPose(0, twoSizes(), {}, found), 2);
}

TEST(PyramidSatDetector, ScansWithTheFeatureThatItWasAssigned) {
  const kbs_ObjectRef model = objectFrom(poseDetector(false));
  auto& finder = model.as<qpf_PyramidSatDetector>();
  // Copying a plain detector replaces the family by a single feature. Nothing kept from the family
  // may be used afterwards: there is one pose left, and asking for it by number ends the program.
  finder.copy(*objectFrom(detector(patternFeature())).object);
  qde_DetInfoArr found;
  EXPECT_EQ(finder.detect(twoSizes(), {}, found), 2);
  EXPECT_EQ(finder.poseCount(), 1);
  EXPECT_FATAL(finder.detectPose(0, twoSizes(), {}, found));

  // Eye distances now refer to the assigned detector's graph, so the two ranges pick out 12 and 30
  // pixels in turn.
  finder.setRange(6, 18);
  ASSERT_EQ(finder.detect(twoSizes(), {}, found), 1);
  expectWindow(found[0], 20, 30, 24);
  finder.setRange(24, 36);
  ASSERT_EQ(finder.detect(twoSizes(), {}, found), 1);
  expectWindow(found[0], 100, 40, 60);
}

}  // namespace
