// When the trackers call their parts, and what they make of the answers.
#include <optional>
#include <vector>

#include "facerec/tracker/flow.h"
#include "facerec/tracker/multi_tracker.h"
#include "facerec/tracker/pose_filter.h"
#include "facerec/tracker/revisor.h"
#include "facerec/tracker/std_tracker.h"
#include "support/expect_fatal.h"
#include "support/make_graph.h"
#include "support/stream_forms.h"

namespace {

// What the stand-ins below see, and what they were asked.
struct Scene {
  // Several tests depend on the order of this list, since it decides between equal activities and
  // gives the order of new ids.
  std::vector<std::pair<float, float>> faces;  // x and activity
  float flowConf = 1;
  float revisorConf = 0.9f;
  std::optional<float> landmarkConf;  // otherwise a face's activity
  float roll = 0;
  float nosesFrom = INFINITY;  // the x from which faces have a third landmark
  bool blindRegions = false;
  std::string calls;  // d: detect, r: revise, i: start of a flow, f: its step, b: blind region
  std::vector<float> settings;
  std::pair<float, float> pan, tilt;  // start and width
  float sensitivity = 0;
  kts_IntRect region;
} scene;

kgp_SpatialGraph eyesAt(float x) { return makeGraph({{0, x, 0}, {1, x + 20, 0}}); }

class Detector : public qde_Detector {
 public:
  int32_t patchWidth() const override { return 1; }
  int32_t patchHeight() const override { return 1; }
  // No test may get here; the trackers have to manage without the detector's own graph.
  const kgp_SpatialGraph& refGraph() const override { krt_fatal(); }
  // This replaces the list while setRollRange() appends to it, so the four values come out as
  // expected only if the range is set first.
  void setRange(float min, float max) override { scene.settings = {min, max}; }
  bool setRollRange(float start, float width) override {
    scene.settings.insert(scene.settings.end(), {start, width});
    return true;
  }
  bool setPanRange(float start, float width) override { return scene.pan = {start, width}, true; }
  bool setTiltRange(float start, float width) override { return scene.tilt = {start, width}, true; }
  bool setSensitivity(float value) override { return scene.sensitivity = value, true; }
  bool clearObjects() override { return scene.blindRegions; }
  bool addObject(const kbs_Object&) override { return scene.calls += 'b', true; }
  // As a detector that holds a landmark detector: the graph is upright, whatever the roll.
  bool graphOf(const qde_DetInfo& info, const kim_Image&, kgp_SpatialGraph& graph,
               float* conf) override {
    // The left eye takes the x of the window, so a test can tell from a graph which entry of
    // scene.faces it came from.
    graph = eyesAt(info.uls.x);
    if (info.uls.x >= scene.nosesFrom) graph.appendNode()->id = 9;
    *conf = scene.landmarkConf.value_or(info.act);
    return true;
  }

 protected:
  int32_t detectInImage(const kim_Image&, const kts_IntRect& region, qde_DetInfoArr& out) override {
    scene.calls += 'd';
    scene.region = region;
    // The array may still hold the windows of an earlier call.
    out.setSize(0);
    for (const auto& [x, activity] : scene.faces)
      out.append({{x, 0, 1}, activity, 0, 0, scene.roll, 0, 1});
    return out.size();
  }
};

// The graph is left as it is, so a followed face stays where it was last put and any move in the
// output comes from a detection. All state is in the scene, so clones need to copy nothing.
class Flow : public qtr_Flow {
 public:
  krt_TmplPtr<kbs_Object> clone() const override { return krt_new<Flow>(); }
  void init(const kim_Image&, const kgp_SpatialGraph&) override { scene.calls += 'i'; }
  float track(const kim_Image&, kgp_SpatialGraph&) override {
    scene.calls += 'f';
    return scene.flowConf;
  }
};

// It passes the landmarks on unchanged; only its confidence decides what the tracker does next.
class Revisor : public qtr_Revisor {
 public:
  krt_TmplPtr<kbs_Object> clone() const override { return krt_new<Revisor>(); }
  float revise(const kim_Image&, const kgp_SpatialGraph& in, kgp_SpatialGraph& out) override {
    scene.calls += 'r';
    out = in;
    return scene.revisorConf;
  }
};

class Schedule : public testing::Test {
 protected:
  Schedule() {
    // The scene is global and would otherwise carry its faces and confidences over from the
    // previous test.
    scene = {};
    qtr_StdTrack track;
    single.flow.object = track.flow.object = krt_new<Flow>();
    single.revisor.object = track.revisor.object = krt_new<Revisor>();
    // Where both ends of a pair are equal, the quality has no influence on the value.
    single.graphSimThr = track.graphSimThr = {0.8f, 0.8f};
    single.revisionInterval = track.revisionInterval = {2.5f, 2.5f};
    // The first value applies at quality 1 and the second at quality 0, with a linear blend in
    // between.
    single.detectionInterval = multi.detectionInterval = {4.5f, 100};
    single.detector.object = multi.detector.object = krt_new<Detector>();
    // The prototype is a clone, so the track has to be complete by now.
    multi.prototype.setClone(track);
    multi.matchGraphSimThr = 0.4f;
    multi.identityGraphSimThr = 0.7f;
  }

  // The log is cleared first, so the result holds the calls of this step alone. The faces found
  // stay in `out` for the checks that follow.
  std::string step(qde_Tracker& tracker, double time) {
    scene.calls.clear();
    tracker.track(kim_ByteImage(), time, out);
    return scene.calls;
  }

  using Places = std::vector<std::pair<int32_t, float>>;  // id and x
  Places places() const {
    Places all;
    for (const qde_TrackInfo& face : out) all.push_back({face.id, face.graph.node(0).position.x});
    return all;
  }

  qtr_StdTracker single;
  qtr_MultiTracker multi;
  qde_TrackInfoArr out;
};

TEST_F(Schedule, OneFaceIsFollowedRevisedAndVerifiedAtItsIntervals) {
  // The last two are equally active, and the first of them is taken.
  scene.faces = {{0, 0.5f}, {100, 0.7f}, {200, 0.7f}};
  single.frameRate = 2;
  // The quality shortens these to 1.25 and 2.25 seconds. The smoothness has no part in it.
  single.revisionInterval = {0.75f, 2.75f};
  single.detectionInterval = {1.75f, 3.75f};
  single.setQuality(0.75f);
  single.setSmoothness(0.25f);
  // A time of -1 lets the frame rate count, here half a second a step. Revisions fall due at 1.5
  // and 3 seconds and the detection at 2.5. Each revision or detection that is accepted starts the
  // flow again, hence the `i`.
  for (const char* calls : {"di", "f", "f", "fri", "f", "fdi", "fri"}) {
    EXPECT_EQ(step(single, -1), calls);
    EXPECT_EQ(places(), (Places{{0, 100}}));
  }
  EXPECT_EQ(step(single, 1), "rdi");  // Time has run backwards.
}

TEST_F(Schedule, OneFaceIsSearchedForAsItsPartsFail) {
  scene.faces = {{0, 0.5f}};
  step(single, 0);
  // A failed flow brings the revision forward, and a failed revision the detection, long before
  // their intervals are over.
  scene.flowConf = 0;
  EXPECT_EQ(step(single, 0.1), "fri");
  EXPECT_EQ(out[0].conf, 0.9f);
  scene.revisorConf = 0;
  EXPECT_EQ(step(single, 0.2), "frdi");
  // The rejected window comes first in the list. The search then ends without a face, and the next
  // step has nothing to follow and only detects.
  scene.faces = {{0, -0.5f}, {50, 1}};
  EXPECT_EQ(step(single, 0.3), "frd");
  EXPECT_EQ(out.size(), 0);
  EXPECT_EQ(step(single, 0.4), "d");
}

TEST_F(Schedule, AVerifyingDetectionMovesTheFaceOnlyWhenItDiffers) {
  scene.faces = {{0, 1}};
  step(single, 0);
  // Both times are more than 4.5 seconds after the last detection. A face found at 1 is similar
  // enough to leave the track at 0, while one found at 8 replaces it under the same id.
  for (const auto& [time, detected, kept] : {std::array<float, 3>{5, 1, 0}, {10, 8, 8}}) {
    scene.faces = {{detected, 1}};
    step(single, time);
    EXPECT_EQ(places(), (Places{{0, kept}}));
  }
  EXPECT_FATAL(single.setQuality(1.5f));
}

TEST_F(Schedule, DetectionsConfirmEndAndStartTracks) {
  // The face at 101 is dropped as the same as the one at 100, but it has used up id 2.
  scene.faces = {{0, 0.8f}, {100, 0.8f}, {101, 0.8f}, {200, 0.8f}};
  step(multi, 0);
  EXPECT_EQ(places(), (Places{{0, 0}, {1, 100}, {3, 200}}));

  scene.flowConf = 0.5f;
  // The confidence is that of the detection times that of the flow, 0.8 * 0.5 = 0.4. It does not
  // shrink further from step to step.
  for (const double time : {1, 2}) {
    EXPECT_EQ(step(multi, time), "fff");
    EXPECT_EQ(out[0].conf, 0.4f);
  }

  // Both 12 and -6 could continue the track at 0, and the loser starts one with id 4. The track at
  // 100 finds no partner and ends, and 201 is too close to 200 to move that track.
  scene.faces = {{12, 1}, {-6, 1}, {201, 1}};  // The nearer one gets the track.
  step(multi, 5);
  EXPECT_EQ(places(), (Places{{0, -6}, {3, 200}, {4, 12}}));

  // When no face is left, the rejected window is reported with id -1.
  scene.faces = {{7, -0.5f}};
  step(multi, 10);
  EXPECT_EQ(places(), (Places{{-1, 7}}));
}

TEST_F(Schedule, AFaceWithoutConfidenceHidesNoOther) {
  // The middle face has no confidence and gets neither a track nor an id, so the last one has id
  // 1.
  scene.faces = {{0, 0.8f}, {100, 0}, {200, 0.8f}};
  step(multi, -1);
  EXPECT_EQ(places(), (Places{{0, 0}, {1, 200}}));

  scene.flowConf = scene.revisorConf = 0;
  // A detection without confidence keeps track 0 alive but out of the output.
  scene.faces = {{0, 0}, {200, 0.8f}};
  step(multi, -1);
  EXPECT_EQ(places(), (Places{{1, 200}}));

  scene.revisorConf = 0.9f;
  // There is one `f` for two tracks: the hidden one goes straight to the revisor, which brings it
  // back under its old id, while the other is followed first.
  EXPECT_EQ(step(multi, -1), "rfr");
  EXPECT_EQ(places(), (Places{{0, 0}, {1, 200}}));

  scene.revisorConf = 0;
  scene.faces = {{0, 0}, {4, 0.8f}};  // Another face comes close to the lost one.
  step(multi, -1);
  EXPECT_EQ(places(), (Places{{2, 4}}));
}

TEST_F(Schedule, ARejectedWindowIsNoFaceWhateverItsLandmarksSay) {
  scene.faces = {{7, -0.5f}};
  scene.landmarkConf = 0.9f;
  step(multi, 0);
  EXPECT_EQ(places(), (Places{{-1, 7}}));
  EXPECT_EQ(out[0].conf, -0.5f);
}

TEST_F(Schedule, AFaceOnItsSideStaysThereWhenItsLandmarksAreRefined) {
  scene.faces = {{0, 0.8f}};
  scene.roll = 90;
  // The revisor is given a bare pointer, so the detector is declared first and outlives it.
  Detector detector;
  qtr_ScanRevisor revisor;
  revisor.setDetector(&detector);
  kgp_SpatialGraph revised;
  revisor.revise(kim_ByteImage(99, 99), eyesAt(0), revised);
  EXPECT_NEAR(revised.rollAngle(), M_PI_2, 1e-4);
  for (qde_Tracker* tracker : std::array<qde_Tracker*, 2>{&single, &multi}) {
    step(*tracker, 0);
    EXPECT_NEAR(out[0].graph.rollAngle(), M_PI_2, 1e-4);
  }
}

TEST_F(Schedule, FacesMayHaveDifferentNumbersOfLandmarks) {
  scene.faces = {{0, 0.8f}, {100, 0.8f}, {101, 0.8f}};
  // The face at 101 has three landmarks and the one at 100 has two. They still have to be
  // recognised as the same face.
  scene.nosesFrom = 101;
  step(multi, 0);
  EXPECT_EQ(places(), (Places{{0, 0}, {1, 100}}));
}

TEST_F(Schedule, TracksInBlindRegionsNeedNoConfirmation) {
  multi.blindRegion.setClone(qde_BoxParam());
  scene.blindRegions = true;
  scene.faces = {{0, 1}};
  step(multi, 0);
  scene.faces = {};
  // The revised track is handed to the detector as a region to leave out. That the detector then
  // finds nothing there is no reason to end the track.
  EXPECT_EQ(step(multi, 5), "frbd");
  EXPECT_EQ(out.size(), 1);
  scene.revisorConf = -1;
  // A failed revision yields no blind region, so there is no `b`. The detection comes early, 3
  // seconds after the last, and its empty result ends the track.
  EXPECT_EQ(step(multi, 8), "frd");
  EXPECT_EQ(out.size(), 0);
}

TEST_F(Schedule, SettingsReachTheDetector) {
  for (qtr_DetectingTracker* tracker : std::array<qtr_DetectingTracker*, 2>{&single, &multi}) {
    // Without this, the second tracker could pass on the values that the first one left.
    scene = {};
    tracker->detectorSensitivityOffset = -1;
    tracker->setRegion({1, 2, 30, 40});
    tracker->setRange(20, 50);
    tracker->setRollRange(-10, 25);
    tracker->setPanRange(-30, 40);
    tracker->setTiltRange(5, 15);
    tracker->setSensitivity(3);
    step(*tracker, 0);
    EXPECT_EQ(scene.region.vecMax, kts_Int2DVec(30, 40));
    EXPECT_EQ(scene.settings, (std::vector<float>{20, 50, -10, 25}));
    EXPECT_EQ(scene.pan, std::pair(-30.0f, 40.0f));
    EXPECT_EQ(scene.tilt, std::pair(5.0f, 15.0f));
    // The offset is added to the sensitivity: 3 - 1 = 2.
    EXPECT_EQ(scene.sensitivity, 2);
  }
}

TEST_F(Schedule, QualityAndSmoothnessReachTheParts) {
  // The filter has to be in place before the smoothness is set, as the value is handed on to it.
  single.filter.setClone(qtr_RigidPlanarFilter());
  single.setSmoothness(0.25f);
  EXPECT_EQ(single.filter.as<qtr_RigidPlanarFilter>().smoothness, 0.25f);
  multi.setSmoothness(0.5f);
  multi.setQuality(0.75f);
  EXPECT_EQ(multi.prototype.as<qtr_StdTrack>().smoothness, 0.5f);
  EXPECT_EQ(multi.prototype.as<qtr_StdTrack>().quality, 0.75f);
  EXPECT_FATAL(multi.setSmoothness(-0.1f));
}

TEST_F(Schedule, TracksAndIdsStartAfreshWhenTimeRunsBackwards) {
  scene.faces = {{0, 1}, {100, 1}};
  step(multi, 3);
  scene.faces = {{200, 1}};
  step(multi, 2);
  // Ids 0 and 1 were taken at time 3, yet the new face gets 0 again.
  EXPECT_EQ(places(), (Places{{0, 200}}));
}

TEST_F(Schedule, TheScanRevisorSearchesAroundTheFace) {
  qtr_ScanRevisor revisor;
  revisor.sizeRatio = 4;
  revisor.rollRange = 30;
  revisor.region.scale = 4;
  kgp_SpatialGraph found;
  const auto revise = [&](int32_t width = 99) {
    return revisor.revise(kim_ByteImage(width, 99), eyesAt(40), found);
  };
  EXPECT_FATAL(revise());

  Detector detector;
  revisor.setDetector(&detector);
  EXPECT_EQ(revise(), 0);
  // The eyes are 20 apart. A size ratio of 4 spans 20 / 2 = 10 to 20 * 2 = 40, and a roll range of
  // 30 starts at -15.
  EXPECT_EQ(scene.settings, (std::vector<float>{10, 40, -15, 30}));
  // The box is 40 wide around the midpoint of the eyes at (50, 0), so it begins at (30, -20).
  EXPECT_EQ(scene.region.vecMin, kts_Int2DVec(30, -20));
  scene.faces = {{1, -0.1f}, {2, 0.5f}};
  // An empty search gives 0, but a rejected window at the head of the list gives -1, even with a
  // better one behind it.
  EXPECT_EQ(revise(), -1);
  scene.faces[0].second = 0.1f;
  EXPECT_EQ(revise(), 0.5f);
  EXPECT_EQ(found.node(0).position.x, 2);
  // One column of the picture, number 30, still lies in the box.
  EXPECT_EQ(revise(31), 0.5f);
  EXPECT_EQ(revise(30), -1);  // The box begins where the picture ends.
  // A copy has no detector and needs its own call of setDetector().
  EXPECT_EQ(qtr_ScanRevisor(revisor).detector(), nullptr);
}

TEST(TrackerForms, OldBinaryTracksHaveTheirVersionTwice) {
  qtr_StdTrack track;
  track.graphSimThr = {0.6f, 0.9f};
  const std::string binary = written(track, ksm_BINARY);
  std::string old = binary;
  // The version 1.01 is stored as the four bytes of 101, lowest first. They give way to 100
  // written twice. The explicit lengths are needed because the literals contain zero bytes.
  old.replace(old.find(std::string("\x65\0\0\0", 4)), 4, std::string("\x64\0\0\0\x64\0\0\0", 8));
  qtr_StdTrack back;
  readFrom(old, back, ksm_BINARY);
  EXPECT_EQ(written(back, ksm_BINARY), binary);
}

}  // namespace
