/*
 * A colour detector is built from model text and has to find planted patterns at known places and
 * sizes. Most tests follow one path: detectorText describes the model, detectorOf reads it,
 * coloured puts a grey pattern into the channels, and detect returns the approved windows for
 * expectWindow to check. The detector keeps its range, sensitivity, excluded objects and working
 * memory between calls, and several tests reuse one detector to see what carries over. The scan is
 * also varied in ways that must not change its result.
 */
#include "stagedfeature/colour/precision_detector.h"

#include <gtest/gtest.h>

#include <set>

#include "stagedfeature/planted_pattern.h"
#include "support/expect_fatal.h"
#include "support/found_faces.h"

namespace {

using namespace planted;

// The pre channel looks at the luminance, the main channel at the first chrominance.
std::string detectorText(bool twoStage = true, int32_t pan = 0) {
  // An empty feature text gives an empty list, which is how the single stage model goes without a
  // pre channel.
  const auto channels = [](const std::string& feature) {
    return "qcf_ChannelArr 1.00 feature list = kbs_ObjectList " + feature + "end_of_list\n";
  };
  // The eyes of the reference graph stand at 4 and 12 in a window of 16, so an eye distance is
  // half a window size. The later ranges and landmarks build on this ratio.
  return "qcf_PrecisionDetector 1.00 patch size = (16, 16) min distance = 7 max distance = 1e20\n"
         "min roll = -5 max roll = 5 internal sensitivity = 0 external sensitivity = 0\n"
         "min variance = 10 scale step = 1.1 border width = 0 border height = 0\n"
         "split size = 65000 downscale exp = 1 border softening = 0.5 overlap thr = 0.3\n"
         "outlier roll dev = 20 outlier log scale dev = 1 outlier center dev = 1 ref graph = " +
         written(graphOf({{4, 4}, {12, 4}})) +
         "ref distance = 8 pre channels = " + channels(twoStage ? colourQuad(0, pan) : "") +
         "main channels = " + channels(colourQuad(1, pan)) + "pan map = NULL tilt map = NULL\n";
}

qcf_PrecisionDetector detectorOf(const std::string& text) {
  qcf_PrecisionDetector detector;
  readFrom(text, detector);
  return detector;
}

// Both pictures must have the same size, because the loop counts the pixels of the luminance while
// it reads the chrominance.
kim_SegmLCByteImage coloured(const kim_ByteImage& luminance, const kim_ByteImage& chrominance) {
  kim_SegmLCByteImage picture;
  picture.y() = luminance;
  picture.uv().setSize(luminance.width(), luminance.height());
  for (int32_t i = 0; i < luminance.size(); ++i)
    picture.uv().data()[i] = {chrominance.data()[i], 128};
  return picture;
}
// The same pattern in luminance and first chrominance satisfies the pre channel as well as the
// main channel.
kim_SegmLCByteImage coloured(const kim_ByteImage& grey) { return coloured(grey, grey); }

// A small pattern around (30, 40) and a large one around (130, 70).
kim_ByteImage twoPatterns() {
  // Four cells make a side: 4 * 5 = 20 pixels for the small pattern and 4 * 15 = 60 for the large
  // one.
  kim_ByteImage picture = flatPicture(200, 130);
  plant(picture, 20, 30, 5);
  plant(picture, 100, 40, 15);
  return picture;
}

// The approved detections, from left to right.
std::vector<qde_DetInfo> detect(qcf_PrecisionDetector& detector, const kim_Image& picture,
                                const kts_IntRect& region = {}) {
  qde_DetInfoArr all;
  // A picture without a face still yields one entry, whose act is -1. That is why the count is at
  // least 1 and why such entries are removed below.
  EXPECT_GE(detector.detect(picture, region, all), 1);
  std::vector<qde_DetInfo> faces(all.begin(), all.end());
  std::erase_if(faces, [](const qde_DetInfo& face) { return face.act == -1; });
  std::sort(faces.begin(), faces.end(), [](auto& a, auto& b) { return a.uls.x < b.uls.x; });
  return faces;
}

void expectWindow(const qde_DetInfo& face, float centreX, float centreY, float size) {
  // uls holds the upper left corner in x and y and the scale in z, so the window measures side *
  // z.
  const float half = side * face.uls.z / 2;
  // The centre may be off by one pixel of the 16 pixel patch at this scale, the size by a tenth,
  // about one scale step of 1.1.
  EXPECT_TRUE(liesAt({face.uls.x + half, face.uls.y + half}, centreX, centreY, size / 16));
  EXPECT_NEAR(2 * half, size, size / 10);
}

TEST(PrecisionDetector, FindsPlantedPatternsForAnApplication) {
  qmx_GeneralModule finder;
  readModelText(finder,
                "qde_DetectorModule kpi_Module version = 2.01 module id = 0\n"
                "process approved only = true 1.00 detector = " +
                    detectorText() +
                    "pass color image = true allow roll change = true allow pan change = false\n"
                    "allow tilt change = false allow sensitivity change = true\n");
  const auto facesIn = [&](const kim_Image& picture) {
    qmx_DCR record;
    record.dcr().setImageCopy(picture);
    return findFaces(finder, record);
  };
  std::vector<FoundFace> faces = facesIn(coloured(twoPatterns()));
  ASSERT_EQ(faces.size(), 2u);
  sortBySize(faces);
  // The left eye lies a quarter into the window: 20 + 5 = 25 and 30 + 5 = 35.
  EXPECT_TRUE(liesAt(faces[0].leftEye, 25, 35, 1.5f));
  // The right eye lies three quarters across and one quarter down: 100 + 45 = 145 and 40 + 15 =
  // 55.
  EXPECT_TRUE(liesAt(faces[1].rightEye, 145, 55, 4));
  // The luminance shows the patterns, but the main channel sees a flat chrominance and turns them
  // down.
  EXPECT_TRUE(facesIn(coloured(twoPatterns(), flatPicture(200, 130))).empty());
  EXPECT_TRUE(facesIn(coloured(flatPicture(200, 130))).empty());
}

TEST(PrecisionDetector, TakesAGreyPictureForOneInNeutralColours) {
  qcf_PrecisionDetector byColour = detectorOf(detectorText());
  // A grey picture has no pattern in its chrominance, so the main channel finds nothing.
  EXPECT_TRUE(detect(byColour, twoPatterns()).empty());
  qcf_PrecisionDetector byLuminance =
      detectorOf(replaced(detectorText(), colourQuad(1), colourQuad(0)));
  // The region starts at x = 90 and so leaves out the small pattern, which ends at 40.
  const auto faces = detect(byLuminance, twoPatterns(), {90, 0, 200, 130});
  ASSERT_EQ(faces.size(), 1u);
  expectWindow(faces[0], 130, 70, 60);
}

TEST(PrecisionDetector, FindsTheSameHoweverItScans) {
  // Each pair changes how the work is divided or padded, not what counts as a face.
  const std::pair<const char*, const char*> variants[] = {
      {"downscale exp = 1", "downscale exp = 0"},
      {"downscale exp = 1", "downscale exp = 9"},
      {"split size = 65000", "split size = 23"},
      {"border width = 0 border height = 0", "border width = 5 border height = 12"},
  };
  for (const bool twoStage : {false, true})
    for (const auto& [from, to] : variants)
      for (const kts_IntRect& region : {kts_IntRect(), {13, 21, 900, 121}, {-50, 0, -10, 10}}) {
        SCOPED_TRACE(to + written(region));
        qcf_PrecisionDetector detector = detectorOf(replaced(detectorText(twoStage), from, to));
        const auto faces = detect(detector, coloured(twoPatterns()), region);
        ASSERT_EQ(faces.size(), 2u);
        expectWindow(faces[0], 30, 40, 20);
        expectWindow(faces[1], 130, 70, 60);
      }
}

// The patterns stand in slanted lines, so that at scale 2 one begins in each row and each column.
TEST(PrecisionDetector, MissesNoWindowWhereSumsOrSectionsEnd) {
  constexpr int32_t distance = 20;
  kim_ByteImage picture = flatPicture(880, 840);
  std::set<std::pair<long, long>> corners;
  for (int32_t i = 0; i < distance; ++i)
    for (int32_t j = 0; j < distance; ++j) {
      // Halved, x = 20 * i + j takes each value from 0 to 399 once, and y = 20 * (j + 1) - i each
      // value from 1 to 400 once. Neighbours are 40 pixels apart along one axis, so patterns of 32
      // pixels don't overlap.
      const int32_t x = 2 * (i * distance + j), y = 2 * ((j + 1) * distance - i);
      plant(picture, x, y, 8);
      corners.emplace(x, y);
    }
  // Here the main channel looks around every fourth window in both directions.
  const std::string twoStage = replaced(
      replaced(detectorText(), "trans dev = 0.5", "trans dev = 2"), stepTables(75), stepTables(0));
  const std::pair<std::string, int32_t> cases[] = {
      {detectorText(false), 65000}, {detectorText(false), 23}, {twoStage, 65000}};
  for (const auto& [text, splitSize] : cases) {
    // The stricter step tables keep windows beside a pattern from answering, so that the found
    // corners can be compared exactly.
    qcf_PrecisionDetector detector = detectorOf(replaced(text, stepTables(75), stepTables(95)));
    detector.splitSize = splitSize;
    detector.downscaleExp = 0;
    // An eye distance of 16 means a window of 32 pixels, which leaves scale 2 as the one to scan.
    detector.setRange(16, 16);
    std::set<std::pair<long, long>> found;
    // A set drops duplicates and order, so a missing or an extra corner makes the two sets differ.
    for (const qde_DetInfo& face : detect(detector, coloured(picture)))
      found.emplace(std::lround(face.uls.x), std::lround(face.uls.y));
    EXPECT_EQ(found, corners) << splitSize;
  }
}

TEST(PrecisionDetector, FindsTurnedAndMirroredPatternsWithinItsRollRange) {
  qcf_PrecisionDetector detector = detectorOf(detectorText(true, 30));
  // The reported pan goes through this map, which turns the model's 30 into 45 and, for a mirrored
  // pattern, -30 into -45.
  detector.panMap = objectFrom("qcf_AngleMap 1.00 anchor list: 30 -> 45 end_of_list");
  kim_ByteImage upright = flatPicture(80, 80);
  plant(upright, 24, 24, 8);
  // A matrix with determinant -1 mirrors the picture and so flips the sign of the pan. The pattern
  // is centred, so it stays around (40, 40) in each pose.
  const struct {
    kts_Float2DAlt map;
    float roll, pan;
  } poses[] = {{{{79, 0}, {-1, 0, 0, 1}}, 0, -45},
               {{{79, 0}, {0, -1, 1, 0}}, 90, 45},
               {{{0, 0}, {0, 1, 1, 0}}, -90, -45}};
  for (const auto& [map, roll, pan] : poses) {
    const kim_SegmLCByteImage picture = coloured(warped(upright, map, 80));
    // The arguments are a start and a width, so this range runs from -5 to 5 and admits the pose
    // with roll 0 alone.
    detector.setRollRange(-5, 10);
    EXPECT_EQ(detect(detector, picture).size(), roll == 0);
    detector.setRollRange(20, 40);  // no channel is turned like that
    EXPECT_TRUE(detect(detector, picture).empty());
    detector.setRollRange(-180, 360);
    const auto faces = detect(detector, picture);
    ASSERT_EQ(faces.size(), 1u);
    expectWindow(faces[0], 40, 40, 32);
    EXPECT_NEAR(faces[0].roll, roll, 1e-3);
    EXPECT_NEAR(faces[0].pan, pan, 1e-3);
  }
}

TEST(PrecisionDetector, FollowsItsRangeItsSensitivityAndItsExclusions) {
  const kim_SegmLCByteImage picture = coloured(twoPatterns());
  qcf_PrecisionDetector detector = detectorOf(detectorText());
  // The large pattern has an eye distance of 60 / 2 = 30, the small one 20 / 2 = 10.
  detector.setRange(30, 30);
  EXPECT_EQ(detect(detector, picture).size(), 1u);
  detector.setRange(20, 100);
  const auto large = detect(detector, picture);
  ASSERT_EQ(large.size(), 1u);
  // The activity grows with the number of hits and stays below 1: 20 hits give tanh(0.1), about
  // 0.1.
  EXPECT_FLOAT_EQ(large[0].act, float(std::tanh(large[0].hit * 100 / 20000.0)));
  // A face needs at least 1 - sensitivity hits. One more than it has loses it, and exactly its
  // number keeps it.
  for (const int32_t minHits : {large[0].hit + 1, large[0].hit}) {
    detector.setSensitivity(float(1 - minHits));
    EXPECT_EQ(detect(detector, picture).size(), minHits == large[0].hit);
  }
  // The excluded rectangle surrounds the centre of the large pattern at (130, 70).
  detector.addObject(kts_IntRect(128, 68, 132, 72));
  EXPECT_TRUE(detect(detector, picture).empty());
  // A copy starts without the excluded objects, so it finds the face that the original leaves out.
  qcf_PrecisionDetector clone = detector;
  EXPECT_EQ(detect(clone, picture).size(), 1u);
  detector.clearObjects();
  EXPECT_EQ(detect(detector, picture).size(), 1u);
}

TEST(PrecisionDetector, ReportsNoWindowOfAnEarlierPicture) {
  qcf_PrecisionDetector detector = detectorOf(detectorText());
  detector.borderWidth = detector.borderHeight = 12;
  detector.splitSize = 5;
  // Fills the detector's working memory with real hits; the result itself doesn't matter.
  detect(detector, coloured(twoPatterns()));
  qde_DetInfoArr found;
  // The sizes include an empty picture and some that are smaller than the patch, where the wide
  // border still leaves room for windows.
  for (const auto& [width, height] : {std::pair{0, 0}, {1, 1}, {300, 2}, {9, 9}, {17, 40}}) {
    ASSERT_EQ(detector.detect(coloured(flatPicture(width, height)), {}, found), 1);
    EXPECT_EQ(found[0].act, -1);
    // A position left over from the patterns before would lie further to the right.
    EXPECT_LT(found[0].uls.x, 1);
  }
}

TEST(PrecisionDetector, RefusesAModelThatItCannotScanWith) {
  // Each pair spoils one item of a sound model: a scale that never grows, a patch size unlike the
  // feature's, an empty main list or a map of the wrong type, for instance.
  const std::pair<std::string, std::string> damages[] = {
      {"scale step = 1.1", "scale step = 1"},
      {"trans dev = 0.5", "trans dev = 0.4"},
      {"(16, 16)", "(16, 17)"},
      {"border width = 0", "border width = 1000000"},
      {"qcf_YUV0", "qcf_YRGB"},
      {colourQuad(1), ""},
      {"tilt map = NULL", "tilt map = kbs_IntObj 3"},
  };
  for (const auto& [from, to] : damages) {
    // Reading stands outside EXPECT_FATAL, so the model has to load and the refusal has to come
    // from the scan.
    qcf_PrecisionDetector detector = detectorOf(replaced(detectorText(false), from, to));
    EXPECT_FATAL(detect(detector, coloured(twoPatterns()))) << to;
  }
}

}  // namespace
