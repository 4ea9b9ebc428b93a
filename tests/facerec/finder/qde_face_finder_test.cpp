/*
 * Checks a finder that runs a detector over a picture, queues the faces and hands out one with
 * each call of out(). The tests on photographs use the detector of the shipped model, some of them
 * behind UprightOnly, so that the finder has to turn the picture itself. The others use
 * ScriptedDetector, which reports finds set by hand and notes how it was called. Many tests are
 * about sharing: faces of one picture wait in the finder while the caller already changes the
 * record of an earlier face. Settings and commands hold for the searches after them, so their
 * order matters.
 */
#include "facerec/finder/qde_face_finder.h"

#include <gtest/gtest.h>

#include "detector/angles.h"
#include "detector/rotation.h"
#include "featurevector/image_utils.h"
#include "image/image_info.h"
#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"
#include "image/uv_byte_image.h"
#include "kernel/basic/object_list.h"
#include "pipeline/affine_converter.h"
#include "pipeline/background_converter.h"
#include "pipeline/copy_converter.h"
#include "pipeline/crop_converter.h"
#include "pipeline/histogram_converter.h"
#include "pipeline/pos_cor_cnv.h"
#include "support/expect_fatal.h"
#include "support/face_record.h"
#include "support/found_faces.h"
#include "support/make_graph.h"
#include "support/stream_forms.h"

namespace {

qmx_DCR photograph(const char* name) {
  qmx_DCR record;
  record.readGrayByteImage(photographPath(name).c_str());
  return record;
}

// The shipped detector accepts any roll range, although it only has an upright feature and its
// quarter turns. This one declines, so that the finder has to rotate the picture.
class UprightOnly : public qde_Detector {
 public:
  explicit UprightOnly(const kbs_ObjectRef& inner) : inner_(inner) {}

  // Everything is passed on to the inner detector except the roll range. setRollRange is not
  // overridden, so the answer of the base class stands.
  int32_t patchWidth() const override { return inner().patchWidth(); }
  int32_t patchHeight() const override { return inner().patchHeight(); }
  const kgp_SpatialGraph& refGraph() const override { return inner().refGraph(); }
  void setRange(float smallest, float largest) override { inner().setRange(smallest, largest); }

 private:
  qde_Detector& inner() const { return inner_.as<qde_Detector>(); }
  int32_t detectInImage(const kim_Image& image, const kts_IntRect& region,
                        qde_DetInfoArr& out) override {
    return inner().detect(image, region, out);
  }

  kbs_ObjectRef inner_;
};

// The model is read anew for each test, so commands given in one do not reach the next.
class RealFinder : public testing::Test {
 protected:
  RealFinder() { finder.read(modelPath("find_faces.txt").c_str()); }
  void declineRollRanges() {
    kbs_ObjectRef& detector = kbs_as<qfr_QdeFaceFinder>(finder.module()).detector;
    // The wrapper is built with the old reference before the assignment replaces it, so it holds
    // the former detector and not itself.
    detector.object = krt_new<UprightOnly>(detector);
  }

  // Turns the photograph, carries the known eye along with the same map and expects the finder to
  // see it there.
  void expectToFindTheAstronautTurnedBy(float degrees, float largestRoll) {
    SCOPED_TRACE(degrees);
    const KnownFace& upright = knownFaces[0];
    kim_ByteImage turned;
    const kts_Float2DAlt map =
        qfr_rotateImage(photograph(upright.picture).dcr().item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE),
                        turned, qde_radians(degrees));
    // The map leads from the upright photograph to the turned picture, so it gives the place where
    // the eye must now be.
    const kts_Float2DVec eye = map.map({upright.leftEye.x, upright.leftEye.y});
    const float range[] = {30, 70};
    finder.execute("set range", range);
    finder.execute("set roll", &largestRoll);

    const std::vector<FoundFace> faces = findFaces(finder, recordWith(turned));
    ASSERT_FALSE(faces.empty());
    EXPECT_TRUE(liesAt(faces[0].leftEye, eye.x, eye.y, 8));
    // The remainder makes angles equal that differ by whole turns: -178 against 180 gives -358,
    // which counts as 2 degrees.
    EXPECT_NEAR(std::remainder(faces[0].eyeLineDegrees() - degrees, 360), 0, 5);
  }

  qmx_GeneralModule finder;
};

// With the roll range declined, the finder itself must scan turned pictures and carry the
// landmarks back.
TEST_F(RealFinder, SlantScanningFindsATurnedFace) {
  declineRollRanges();
  for (const float degrees : {25.0f, -25.0f}) expectToFindTheAstronautTurnedBy(degrees, 30);
}

// Here the detector is not wrapped, so it gets the roll range and finds the quarter turns on its
// own.
TEST_F(RealFinder, TheDetectorCoversQuarterTurnsItself) {
  for (const float degrees : {90.0f, -90.0f, 180.0f})
    expectToFindTheAstronautTurnedBy(degrees, 180);
}

// The steps are rounded to a range from -200 to 200 degrees.
TEST_F(RealFinder, MoreThanTheWholeCircleIncludesUprightFaces) {
  // 180 / 50 is 3.6, which becomes 4 steps to either side. That makes 400 degrees, more than the
  // circle has.
  const float range[] = {30, 70}, stepAndRoll[] = {50, 180};
  finder.execute("set range", range);
  finder.execute("set roll step range", stepAndRoll);
  const std::vector<FoundFace> faces = findFaces(finder, photograph(knownFaces[0].picture));
  ASSERT_FALSE(faces.empty());
  EXPECT_TRUE(liesAt(faces[0].leftEye, knownFaces[0].leftEye.x, knownFaces[0].leftEye.y, 8));
}

TEST_F(RealFinder, CommandsNarrowTheSearch) {
  const qmx_DCR group = photograph("group.pgm");
  EXPECT_EQ(findFaces(finder, group).size(), 3u);
  const int32_t region[] = {200, 0, 340, 190};
  finder.execute("set region", region);
  // The region stays set for the search after this one, which narrows the sizes as well.
  EXPECT_EQ(findFaces(finder, group).size(), 1u);
  const float small[] = {11, 14};
  finder.execute("set range", small);
  EXPECT_EQ(findFaces(finder, group).size(), 0u);
}

TEST_F(RealFinder, KeepsWaitingFaces) {
  expectToKeepWaitingFaces(finder.module(), photograph("group.pgm").dcr());
}

// The faces of one picture start out with the same image. Each converter changes the image of one
// face, and the next face must still come out with the whole photograph. For the second and third
// face the check before the conversion is the one that counts.
TEST_F(RealFinder, AConverterLeavesThePictureToTheOtherFaces) {
  kpi_CrpRszCnv crop;
  kpi_AltCnv align;
  align.srcObjIds.append(kpi_MAIN_BYTE_IMAGE);
  align.dstObjIds.append(kpi_MAIN_BYTE_IMAGE);
  kpi_PosCorCnv turnUpright;
  kpi_HstEquCnv equalise;
  kpi_BckSupCnv suppress;
  // Both are set to work on the whole image instead of a section of it.
  equalise.imageSectionType = suppress.imageSectionType = kpi_WHOLE_IMAGE;
  suppress.subBoundingBox.set(0.4f, 0.4f, 0.6f, 0.6f);
  kpi_CopyCnv copy;
  // The source is the empty image made in the loop, so the copy visibly replaces the main image.
  copy.entries.push_back({kpi_CopyCnv::copyMode, kpi_TEMP_IMAGE, kpi_MAIN_BYTE_IMAGE});
  for (kpi_Module* converter : std::initializer_list<kpi_Module*>{&crop, &align, &turnUpright,
                                                                  &equalise, &suppress, &copy}) {
    SCOPED_TRACE(converter->classId().name);
    photograph("group.pgm") >> finder;
    for (int face = 0; face < 3; ++face) {
      kpi_CommonDCR record = finder.out().dcr();
      // Looks at the image info too, because suppressing the background also leaves a mark there.
      const auto isWhole = [&] {
        return record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE).equal(greyPhotograph("group.pgm")) &&
               !record.item<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).backgroundSuppression;
      };
      EXPECT_TRUE(isWhole());
      // Turns the pose, so that the converter which sets faces upright has something to correct.
      record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).principalMat.initRotationZ(0.5f);
      record.make<kim_ByteImage>(kpi_TEMP_IMAGE);
      converter->in(record);
      EXPECT_FALSE(isWhole());
    }
  }
}

bool showsGroup(const qmx_DCR& face) {
  return face.dcr().item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE).equal(greyPhotograph("group.pgm"));
}

void putNextFrame(qmx_DCR& record) {
  // Three bytes for each pixel, in the size of group.pgm. A frame of equal size is the hard case:
  // it would fit into a buffer that waiting faces still use.
  const std::vector<uint8_t> frame(3 * 500 * 195, 90);
  record.putImage(frame.data(), 500, 195, qmx_RGB_BYTE_IMAGE);
}

TEST_F(RealFinder, ANewPictureLeavesThatOfTheOtherFacesAlone) {
  photograph("group.pgm") >> finder;
  // The frame goes into the record just handed out, and the next round checks that the following
  // face still has the photograph.
  for (int face = 0; face < 3; ++face) {
    qmx_DCR result = finder.out();
    EXPECT_TRUE(showsGroup(result)) << face;
    putNextFrame(result);
    EXPECT_FALSE(showsGroup(result));
  }

  finder.module().processApprovedOnly = true;
  std::vector<qmx_DCR> kept(3);
  // Only the first record brings a picture. The other two go in empty and must come out with the
  // second and third face.
  kept[0] = photograph("group.pgm");
  // The colours are a separate item of the record, so they have to reach the later faces as well.
  kim_UVByteImage colours(500, 195);
  colours.fill({90, 160});
  kept[0].dcr().itemRef(kpi_MAIN_UV_IMAGE).setClone(colours);
  for (qmx_DCR& face : kept) face = (face >> finder).out();  // each in a record of its own
  // By the time a record is checked here, those before it already hold a new frame.
  for (qmx_DCR& face : kept) {
    EXPECT_TRUE(face.approved() && showsGroup(face));
    EXPECT_TRUE(face.dcr().item<kim_UVByteImage>(kpi_MAIN_UV_IMAGE).equal(colours));
    putNextFrame(face);
  }
}

// The picture is replaced after the search but before the first out(). The first face must then
// carry the new picture, told by the number in its first pixel, and not the one that was searched.
TEST_F(RealFinder, APictureThatComesBeforeTheFirstFaceStays) {
  qmx_DCR record = photograph("group.pgm");
  kim_ByteImage frame = greyPhotograph("group.pgm");
  for (uint8_t number = 1; number <= 3; ++number) {
    record >> finder;
    frame(0, 0) = number;
    record.putGrayByteImage(frame.data(), 500, 195);
    EXPECT_EQ(finder.out().dcr().item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE)(0, 0), number);
  }

  // Another finder looks at the picture of the first face while the others wait.
  qmx_GeneralModule second = finder;
  photograph("group.pgm") >> finder;
  qmx_DCR first = finder.out();
  // The record now serves two finders. Its new frame reaches the face that the second finder hands
  // out for it, but not the faces that still wait in the first.
  first >> second;
  putNextFrame(first);
  EXPECT_FALSE(showsGroup(second.out()));
  EXPECT_TRUE(showsGroup(finder.out()));
}

TEST_F(RealFinder, PicturesWithoutRoomForAFaceAreOrdinaryInput) {
  declineRollRanges();
  // A roll of 0 searches the upright picture alone; 45 makes the finder turn these tiny pictures
  // too, as the detector declines the range.
  for (const float largestRoll : {0.0f, 45.0f}) {
    finder.execute("set roll", &largestRoll);
    for (const auto& [width, height] : {std::pair(1, 1), {23, 40}, {300, 2}, {60, 60}}) {
      kim_ByteImage picture(width, height);
      picture.fill(90);
      const qmx_DCR result = (recordWith(picture) >> finder).out();
      EXPECT_FALSE(result.approved());
      // The sum is finite only if both parts are, so one check covers the confidence and the
      // landmark.
      EXPECT_TRUE(std::isfinite(result.confidence() + result.nodeXPosition(0)));
    }
  }
}

// Reports what it is told to, and places no landmarks itself.
class ScriptedDetector : public qde_Detector {
 public:
  qde_DetInfoArr script;
  bool coversRoll = false;
  int scans = 0;
  float sensitivity = 0;
  bool sawColour = false;
  std::pair<float, float> rollRange = {-1, -1};

  int32_t patchWidth() const override { return 21; }
  int32_t patchHeight() const override { return 30; }
  const kgp_SpatialGraph& refGraph() const override { return graph_; }
  bool setRollRange(float start, float width) override {
    // The range is noted even if it is declined, so a test can see what the finder asked for.
    rollRange = {start, width};
    return coversRoll;
  }
  bool setSensitivity(float value) override { return sensitivity = value, true; }

 private:
  int32_t detectInImage(const kim_Image& image, const kts_IntRect&, qde_DetInfoArr& out) override {
    ++scans;
    // The class of the image tells whether the finder passed colour on.
    sawColour = image.isKindOf(kim_SegmLCByteImage::descriptor());
    // Each scan reports the whole script again, whatever the picture or region.
    out = script;
    return out.size();
  }

  // The nodes lie 5 to the left and right of (10, 15), the middle of the patch of 21 x 30, which
  // keeps turned positions whole numbers.
  kgp_SpatialGraph graph_ = makeGraph({{0, 5, 15, 3}, {1, 15, 15}});
};

class ScriptedFinder : public testing::Test {
 protected:
  ScriptedFinder() {
    // Finder and fixture refer to the same detector, so a test can change the script and read the
    // notes while the finder uses it.
    finder.detector.object = detector;
    record.setImageCopy(kim_RGBByteImage(100, 80));
  }
  void script(std::initializer_list<float> activities) {
    // The activity also sets the place, 100 times its value, so that finds of different activity
    // lie apart: 0.2 stands at 20 and 0.9 at 90.
    for (const float activity : activities)
      detector->script.append({{100 * activity, 0, 1}, activity, 0, 0, 0, 0, 1});
  }

  const krt_TmplPtr<ScriptedDetector> detector = krt_new<ScriptedDetector>();
  qfr_QdeFaceFinder finder;
  kpi_CommonDCR record;
};

TEST_F(ScriptedFinder, HandsOutOneFaceAtATimeOnTheItemsThatCameIn) {
  script({0.2f, -0.1f, 0.9f});
  finder.placeGraphListIntoDcr = true;
  finder.in(record);
  for (const float confidence : {0.95f, 0.6f, 0.45f, 0.45f}) {
    kpi_CommonDCR result = finder.out();
    EXPECT_FLOAT_EQ(result.confidence(), confidence);
    EXPECT_EQ(result.approved(), confidence > 0.5f);
    EXPECT_EQ(result.item<kbs_ObjectList>(kpi_GRAPH_LIST).size(), 2);
    // The item added to one result below must not turn up on the next face.
    EXPECT_EQ(result.findObject(kpi_AGE), nullptr);
    if (result.approved()) result.make<kbs_FloatArr>(kpi_AGE);
  }
}

// With no finds at all the record passes unchanged. With guesses the better one, -0.3, comes out
// with 0.5 - 0.15 = 0.35, not approved, and stays there for a second call.
TEST_F(ScriptedFinder, WithoutAFaceOnlyTheBestGuessComesOut) {
  const kpi_CommonDCR untouched = finder.in(record).out();
  EXPECT_TRUE(untouched.approved());
  EXPECT_EQ(untouched.findObject(kpi_FACADE_BOUNDING_BOX), nullptr);

  script({-0.5f, -0.3f});
  EXPECT_FALSE(finder.in(record).out().approved());
  EXPECT_FLOAT_EQ(finder.out().confidence(), 0.35f);
}

TEST_F(ScriptedFinder, TurnsTheReferenceGraphInThePlaneAndWritesThePose) {
  // A find at (10, 20) with scale 2, tilt 5, pan 30 and roll 90. Node 0 lies at (-5, 0) from the
  // middle (10, 15); the quarter turn makes that (0, -5), so it moves to (10, 10), and 10 + 2 * 10
  // and 20 + 2 * 10 give (30, 40). Its depth doubles from 3 to 6.
  detector->script.append({{10, 20, 2}, 1, 5, 30, 90, 0, 1});
  const kpi_CommonDCR result = finder.in(record).out();
  const auto& graph = result.item<kgp_SpatialGraph>(kpi_FACADE_GRAPH);
  expectNodes(graph, {{0, 30, 40, 6}, {1, 30, 60}});
  EXPECT_EQ(graph.principalMat, qde_rotationFromAngles({5, 30, 90}, qde_TILT_FIRST));
  // The box is not turned: the patch of 21 x 30 at scale 2 is 42 x 60, added to the corner (10,
  // 20).
  EXPECT_EQ(*result.facadeBoundingBox(), kts_FloatRect(10, 20, 52, 80));
  const auto& pose = result.item<kbs_FloatArr>(kpi_POSE_INFO);
  EXPECT_EQ(std::vector(pose.begin(), pose.end()), (std::vector<float>{5, 30, 90, 1}));
}

TEST_F(ScriptedFinder, RotatesThePictureOnlyForADetectorThatCannotCoverTheRoll) {
  // Start, step and number: -20, 0 and 20 degrees, one scan for each.
  finder.slant = {-20, 20, 3};
  finder.in(record);
  EXPECT_EQ(detector->scans, 3);

  finder.scanRegion.set(0, 0, 9, 9);
  // A region and colour are both refused while the finder has to turn the picture itself.
  EXPECT_FATAL(finder.in(record));
  finder.scanRegion = {};
  finder.allowColor = true;
  EXPECT_FATAL(finder.in(record));

  detector->coversRoll = true;
  // Now a single scan is enough, which takes the count from 3 to 4. The range is passed as start
  // and width: two steps of 20 make 40. Colour is allowed as well.
  finder.in(record);
  EXPECT_EQ(detector->scans, 4);
  EXPECT_EQ(detector->rollRange, std::pair(-20.0f, 40.0f));
  EXPECT_TRUE(detector->sawColour);
}

TEST_F(ScriptedFinder, PassesTheSensitivityOn) {
  ASSERT_TRUE(finder.canExecute("set sensitivity"));
  const float sensitivity = 1.5f;
  finder.execute("set sensitivity", &sensitivity);
  EXPECT_EQ(detector->sensitivity, 1.5f);
}

TEST_F(ScriptedFinder, ReleasingTheBuffersEndsTheQueue) {
  script({0.5f});
  // A face is waiting when the buffers are released. The next result has no box, just as if
  // nothing had been found.
  finder.in(record).releaseBuffers();
  EXPECT_EQ(finder.out().findObject(kpi_FACADE_BOUNDING_BOX), nullptr);
}

TEST(SlantSteps, CommandsGiveAnOddNumberOfStepsAroundZero) {
  // With the default step of 22.5, a roll of 30 allows one step to either side, which makes 3 from
  // -22.5. 200 stops at the half circle: 8 steps to either side, 17 in all. 11.25 is half a step
  // and gives none. A step of 10 with a roll of 20 makes 5 from -20.
  const struct {
    const char* command;
    float argument[2];
    float start;
    int32_t steps;
  } cases[] = {{"set roll", {30}, -22.5f, 3},
               {"set roll", {200}, -180, 17},
               {"set roll", {11.25f}, 0, 0},
               {"set roll step range", {10, 20}, -20, 5},
               {"set roll step range", {10, 0}, 0, 0}};
  for (const auto& [command, argument, start, steps] : cases) {
    qfr_QdeFaceFinder finder;
    // A value that no case expects, so that a command which leaves the steps untouched is noticed.
    finder.slant.steps = 9;
    finder.execute(command, argument);
    EXPECT_EQ(std::pair(finder.slant.startAngle, finder.slant.steps), std::pair(start, steps));
  }

  qfr_QdeFaceFinder finder;
  const float negative = -1, noStep[] = {0, 20};
  EXPECT_FATAL(finder.execute("set roll", &negative));
  EXPECT_FATAL(finder.execute("set roll step range", noStep));
  EXPECT_FATAL(finder.execute("set roll range", noStep));
  // A step of 0 is tolerated as long as no roll is asked for; for 20 degrees there would be no
  // number of steps to reach them.
  finder.slant.stepAngle = 0;
  finder.execute("set roll", &noStep[0]);
  EXPECT_FATAL(finder.execute("set roll", &noStep[1]));
}

TEST(QdeFaceFinder, ReadsEarlierVersions) {
  const std::string slant = "slant start angle deg = -5 slant step angle deg = 5 slant steps = 3 ";
  const std::string list = "place graph list into dcr = true ";
  const std::string region = "scan region = kts_IntRect vecMin = ( 1, 2 ) vecMax = ( 3, 4 ) ";
  // Each minor version adds one setting at the end, so the text for version n holds the first n.
  // Settings a version does not know must keep their defaults: version 1.02 reads the slant and
  // the list flag, and its region stays empty.
  const std::string rests[] = {"", slant, slant + list, slant + list + region};
  for (int minor = 0; minor < 4; ++minor) {
    qfr_QdeFaceFinder finder;
    readFrom("qfr_QdeFaceFinder 1.0" + std::to_string(minor) + " detector = NULL " + rests[minor],
             finder);
    EXPECT_EQ(finder.slant.steps, minor >= 1 ? 3 : 0);
    EXPECT_EQ(finder.placeGraphListIntoDcr, minor >= 2);
    EXPECT_EQ(finder.scanRegion.vecMax.y, minor >= 3 ? 4 : 0);
  }
}

}  // namespace
