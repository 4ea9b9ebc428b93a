#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "detector/detector.h"
#include "detector/detector_module.h"
#include "detector/rotation.h"
#include "detector/tracker_module.h"
#include "image/rgb_byte_image.h"
#include "kernel/basic/value_objs.h"
#include "support/expect_fatal.h"
#include "support/found_faces.h"
#include "support/make_graph.h"

namespace {

// Remembers the last setting as text.
template <class Interface>
struct Tunable : Interface {
  std::string last;
  bool note(const char* what, float a, float b = 0) {
    // %g drops trailing zeros, so the expected texts read "roll -30 60". A setting with one value
    // ends in 0.
    last = krt_String().format("%s %g %g", what, a, b).c_str();
    return true;
  }
  bool setRollRange(float start, float width) override { return note("roll", start, width); }
  bool setPanRange(float start, float width) override { return note("pan", start, width); }
  bool setTiltRange(float start, float width) override { return note("tilt", start, width); }
  bool setSensitivity(float value) override { return note("sensitivity", value); }
};

// Puts one face on the list for each activity, 100 pixels apart and with scale 2, so a patch of 20
// by 30 becomes a box of 40 by 60.
struct ListedFaces : Tunable<qde_Detector> {
  std::vector<float> acts;
  kgp_SpatialGraph eyes = makeGraph({{0, 5, 8}, {1, 15, 8}});
  std::string imageClass;
  kts_IntRect region;

  int32_t patchWidth() const override { return 20; }
  int32_t patchHeight() const override { return 30; }
  const kgp_SpatialGraph& refGraph() const override { return eyes; }
  void setRange(float min, float max) override { note("range", min, max); }
  bool graphOf(const qde_DetInfo& info, kgp_SpatialGraph& graph) override {
    qde_placeRefGraph(eyes, 20, 30, info, graph);
    return true;
  }
  int32_t detectInImage(const kim_Image& image, const kts_IntRect& regionA,
                        qde_DetInfoArr& out) override {
    imageClass = image.classId().name;
    region = regionA;
    // Must be emptied first, because the growing size also gives each face its left edge.
    out.setSize(0);
    for (const float act : acts)
      out.append(qde_DetInfo({100.0f * float(out.size()), 0, 2}, act, 0, 0, 0, 0, 1));
    return out.size();
  }
};

struct OneTrack : Tunable<qde_Tracker> {
  double time = 0;

  void reset() override {}
  bool setRange(float min, float max) override { return note("range", min, max); }
  bool setRegion(const kts_IntRect& r) override { return note("region", r.width(), r.height()); }
  bool setSmoothness(float value) override { return note("smoothness", value); }
  bool setQuality(float value) override { return note("quality", value); }
  int32_t track(const kim_Image&, double timeA, qde_TrackInfoArr& out) override {
    time = timeA;
    out.setSize(1);
    out[0].graph = makeGraph({{0, 10, 20}, {1, 30, 20}});
    out[0].graph.principalMat = qde_rotationFromAngles({10, 20, 30}, qde_PAN_FIRST);
    out[0].id = 7;
    out[0].conf = 0.5f;
    return 1;
  }
};

kpi_CommonDCR colourRecord() {
  kpi_CommonDCR record;
  record.setImageCopy(kim_RGBByteImage(8, 8));
  return record;
}

TEST(DetectorModule, HandsOutTheStrongestFirst) {
  const auto detector = krt_new<ListedFaces>();
  qde_DetectorModule module;
  // Without a detector the module ends on the fatal path.
  EXPECT_FATAL(module.in(colourRecord()));
  // The module and the test share the object, so the test can change the list and look at what
  // arrived.
  module.detector.object = detector;
  detector->acts = {0.7f, -0.2f, 0.9f};
  module.in(colourRecord());
  EXPECT_EQ(detector->imageClass, "kim_ByteImage");
  // The places by falling activity: 0.9, 0.7, -0.2.
  for (const int place : {2, 0, 1}) {
    kpi_CommonDCR face = module.out();
    const float act = detector->acts[size_t(place)], left = 100.0f * float(place);
    EXPECT_EQ(face.approved(), act > 0);
    // Maps activities from -1..1 to 0..1, so 0.9 becomes 0.95 and -0.2 becomes 0.4. Approval
    // depends on the sign of the activity.
    EXPECT_FLOAT_EQ(face.confidence(), (act + 1) / 2);
    EXPECT_EQ(*face.facadeBoundingBox(), kts_FloatRect(left, 0, left + 40, 60));
    expectNodes(face.item<kgp_SpatialGraph>(kpi_FACADE_GRAPH),
                {{0, left + 10, 16}, {1, left + 30, 16}});
    EXPECT_EQ(face.item<kbs_FloatArr>(kpi_POSE_INFO).size(), 3);
    EXPECT_FALSE(face.findObject(kpi_AGE)) << "left over from the face before";
    // Leaves a mark in the returned record. If the module reused that record's contents, the check
    // above would find it in the next round.
    face.make<kbs_FloatObj>(kpi_AGE);
  }
  EXPECT_FALSE(module.out().approved());

  expectToKeepWaitingFaces(module, colourRecord());

  detector->acts = {-0.6f, -0.3f};
  // Without this flag the colour picture reached the detector as a grey one.
  module.passColorImage = true;
  module.in(colourRecord());
  EXPECT_EQ(detector->imageClass, "kim_SegmLCByteImage");
  EXPECT_FLOAT_EQ(module.out().confidence(), 0.35f);
  EXPECT_FLOAT_EQ(module.out().confidence(), 0.35f) << "only the best guess is handed out";
}

TEST(TrackerModule, HandsOutItsTracks) {
  const auto tracker = krt_new<OneTrack>();
  qde_TrackerModule module;
  module.tracker.object = tracker;
  kpi_CommonDCR frame = colourRecord();
  const kpi_CommonDCR face = module.in(frame).out();
  // The record has no acquisition time, which the tracker sees as -1.
  EXPECT_EQ(tracker->time, -1);
  EXPECT_TRUE(face.approved());
  // The track's confidence of 0.5 is mapped like an activity: (0.5 + 1) / 2.
  EXPECT_EQ(face.confidence(), 0.75f);
  EXPECT_EQ(face.trackId(), 7);
  // The eyes at (10, 20) and (30, 20) give a square about their middle (20, 20), with half their
  // distance as its side.
  EXPECT_EQ(*face.facadeBoundingBox(), kts_FloatRect(15, 15, 25, 25));
  EXPECT_NEAR(face.item<kbs_FloatArr>(kpi_POSE_INFO)[1], 20, 1e-3);

  // There was one track, so the second call finds nothing and returns a record with confidence 0.
  const kpi_CommonDCR none = module.out();
  EXPECT_FALSE(none.approved());
  EXPECT_EQ(none.confidence(), 0);
  frame.setAcquisitionTime(2.5);
  module.in(frame);
  EXPECT_EQ(tracker->time, 2.5);
  expectToKeepWaitingFaces(module, frame);
}

// Ranges arrive as two ends but are passed on as start and width: -10 to 20 becomes -10 and 30. A
// single roll of 30 means -30 to 30. Reversed ends give width 0, as 10 to 5 does, while a reversed
// size range has its upper end raised to the lower one.
TEST(DetectorAndTrackerModule, PassOnTheCommandsThatAreAllowed) {
  const struct {
    const char* command;
    // Missing values are 0. Both are passed to the module even when the command uses one.
    float argument[2];
    const char* setting;
    // True if a module with default settings refuses the command.
    bool needsFlag = true;
    bool trackerOnly = false;
  } cases[] = {
      {"set range", {200, 100}, "range 200 200", false},
      {"set scale range", {10, 20}, "range 10 20", false},
      {"set roll", {30}, "roll -30 60"},
      {"set roll", {-30}, "roll 30 0"},
      {"set roll range", {10, 5}, "roll 10 0"},
      {"set pan range", {-10, 20}, "pan -10 30"},
      {"set tilt range", {5, 20}, "tilt 5 15"},
      {"set sensitivity", {2}, "sensitivity 2 0"},
      {"set smoothness", {3}, "smoothness 3 0", true, true},
      {"set quality", {4}, "quality 4 0", true, true},
  };
  const auto detector = krt_new<ListedFaces>();
  const auto tracker = krt_new<OneTrack>();
  qde_DetectorModule finding;
  finding.detector.object = detector;
  finding.commands = {true, true, true, true};
  qde_TrackerModule tracking;
  tracking.tracker.object = tracker;
  tracking.commands = finding.commands;
  tracking.allowSmoothnessChange = tracking.allowQualityChange = true;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.command);
    // Asks a fresh module, since tracking already has its flags set.
    EXPECT_EQ(qde_TrackerModule().canExecute(c.command), !c.needsFlag);
    tracking.execute(c.command, c.argument);
    EXPECT_EQ(tracker->last, c.setting);
    EXPECT_EQ(finding.canExecute(c.command), !c.trackerOnly);
    if (c.trackerOnly) continue;
    finding.execute(c.command, c.argument);
    EXPECT_EQ(detector->last, c.setting);
  }

  // The corners are left, top, right, bottom. The second array has its left edge beyond its right
  // one, which must be fatal.
  const int32_t region[] = {1, 2, 11, 22}, turned[] = {11, 2, 1, 22};
  finding.execute("set region", region);
  finding.in(colourRecord());
  // The region takes effect with the next picture and arrives unclipped, although the picture is
  // only 8 by 8.
  EXPECT_EQ(detector->region.height(), 20);
  EXPECT_FATAL(finding.execute("set region", turned));
  // The tracker module needs a flag of its own for this command; the detector module accepted it
  // without one.
  EXPECT_FATAL(tracking.execute("set region", region));
  tracking.allowRegionChange = true;
  tracking.execute("set region", region);
  EXPECT_EQ(tracker->last, "region 10 20");
}

}  // namespace
