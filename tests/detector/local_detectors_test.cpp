#include <gtest/gtest.h>

#include <vector>

#include "detector/local_detector_combinators.h"
#include "detector/local_pose_detector.h"
#include "detector/rotation.h"
#include "image/float_image.h"
#include "image/segm_lc_byte_image.h"
#include "support/expect_fatal.h"
#include "support/make_graph.h"
#include "support/stream_forms.h"

namespace {

// Moves the node with id 3 to the right, and may add a node of its own there.
struct Mover : qde_LocalDetector {
  // Not explicit, so that the tests can write members as plain brace lists. A negative ownId means
  // that no node is added.
  Mover(float confA, float shiftA, float panA = 0, int32_t ownIdA = -1)
      : conf(confA), shift(shiftA), pan(panA), ownId(ownIdA) {}
  float conf, shift, pan;
  int32_t ownId;

  kts_Float2DVec refPose() const override { return {0, pan}; }
  float locateInGrey(const kim_ByteImage&, const kgp_SpatialGraph& start,
                     kgp_SpatialGraph& result) override {
    // Copies first and then edits the copy. Node 3 must exist in the start graph.
    result = start;
    result.node(result.indexOfId(3)).position.x += shift;
    if (ownId < 0) return conf;
    kgp_SpatialNode& own = *result.appendNode();
    own.id = ownId;
    own.position.x = shift;
    return conf;
  }
};

void fill(kbs_ObjectList& list, const std::vector<Mover>& members) {
  // Each list entry gets its own copy of the member on the heap.
  for (const Mover& member : members) list.appendEmpty().object = krt_new<Mover>(member);
}

TEST(LocalDetectorSequence, HandsTheLandmarksOn) {
  qde_LocalDetectorSequence sequence;
  kgp_SpatialGraph graph = makeGraph({{3, 0, 0}});
  EXPECT_EQ(sequence.locate(kim_ByteImage(), graph, graph), 0);
  // The shifts add up to 15, even though the first member reports -1. Confidence and pan are
  // averaged: (-1 + 0.5) / 2 = -0.25 and (20 + 40) / 2 = 30.
  fill(sequence.sequence, {{-1, 10, 20}, {0.5f, 5, 40}});
  EXPECT_EQ(sequence.locate(kim_SegmLCByteImage(), graph, graph), -0.25f);
  expectNodes(graph, {{3, 15, 0}});
  EXPECT_EQ(sequence.refPose().y, 30);
  EXPECT_FATAL(sequence.locate(kim_FloatImage(), graph, graph));
}

TEST(LocalDetectorPrlArr, FusesByItsMethod) {
  const auto expectFusion = [](const char* method, const std::vector<Mover>& members, float conf,
                               std::initializer_list<PlacedNode> nodes) {
    SCOPED_TRACE(method);
    qde_LocalDetectorPrlArr array;
    array.fusionMethod = method;
    fill(kbs_as<kbs_ObjectList>(*array.arr.create(kbs_ObjectList::descriptor())), members);
    kgp_SpatialGraph graph = makeGraph({{3, 0, 0}});
    EXPECT_FLOAT_EQ(array.locate(kim_ByteImage(), graph, graph), conf);
    expectNodes(graph, nodes);
  };
  // Of two equal confidences the first wins, so the node moves by 2 and not by 3.
  expectFusion("", {{0.3f, 1}, {0.7f, 2}, {0.7f, 3}}, 0.7f, {{3, 2, 0}});
  // No member rises above 0, so the start graph comes back with confidence 0.
  expectFusion("max conf", {{-0.3f, 1}, {-0.7f, 2}}, 0, {{3, 0, 0}});
  // Both copies of node 3 are kept, and the confidence is the mean, 0.4.
  expectFusion("append nodes", {{0.2f, 1}, {0.6f, 2}}, 0.4f, {{3, 1, 0}, {3, 2, 0}});
  // A node from a member with confidence 0 gives way when a confident member has the same id. Node
  // 4 has no rival and stays. The mean still counts all three: 0.6 / 3 = 0.2.
  expectFusion("append nodes", {{0, 7, 0, 4}, {0.6f, 2}, {0, 0}}, 0.2f, {{4, 7, 0}, {3, 2, 0}});
  expectFusion("append nodes", {{0, 1}, {0, 2}}, 0, {{3, 1, 0}, {3, 2, 0}});
  // Positions are weighted by confidence: (0.5 * 10 + 1.5 * 20) / 2 = 17.5. The negative member
  // counts neither there nor in the mean confidence, (0.5 + 1.5) / 2 = 1.
  expectFusion("fuse graphs", {{0.5f, 10}, {-1, 99}, {1.5f, 20}}, 1, {{3, 17.5f, 0}});
  expectFusion("fuse graphs", {{0.5f, 10, 0, 4}, {1.5f, 20, 0, 5}}, 1,
               {{3, 17.5f, 0}, {4, 10, 0}, {5, 20, 0}});
  // The weights sum to 0, so the start graph is kept.
  expectFusion("fuse graphs", {{0, 10}, {-1, 20}}, 0, {{3, 0, 0}});
  // Method names must match in case, and a fusion needs at least one member.
  EXPECT_FATAL(expectFusion("Max conf", {{1, 1}}, 0, {}));
  EXPECT_FATAL(expectFusion("max conf", {}, 0, {}));
}

TEST(LocalPoseDetector, ServesItsPoseAndTheMirroredOne) {
  const struct {
    const char* name;
    kts_Float3DVec pose;
    bool symmetric;
    float conf, leftX, rightX;
  } cases[] = {
      {"near the trained pose", {3, 28, 50}, false, 0.5f, 7, 0},
      {"tilted too far", {6, 30, 0}, true, 0, 0, 0},
      {"the other side", {0, -28, 0}, false, 0, 0, 0},
      {"the other side, mirrored", {0, -28, 0}, true, 0.5f, 0, 7},
      {"between both", {0, 0, 0}, true, 0, 0, 0},
  };
  qde_LocalPoseDetector wrapper;
  // Names are paired by Left and Right while reading: the eyes become 3, 4, and the ear without a
  // partner and the nose are dropped.
  readFrom(
      "qde_LocalPoseDetector 1.00 detector = NULL node id map = kbs_IntAssoc\n"
      "3 = Left eye\n4 = Right eye\n5 = Left ear\n9 = Nose\nend_of_list\n"
      "enforce pan symmetry = false tilt dev = 5 pan dev = 5",
      wrapper);
  EXPECT_EQ(written(wrapper.nodeIdMap.as<kbs_IntArr>()), "kbs_IntArr size = 2 ( 3, 4 )");
  wrapper.nodeIdMap.as<kbs_IntArr>().append(9);  // has no partner and stays
  // Its pan is 30 and the allowed deviation 5, so a pan of 28 is served, and -28 only through the
  // mirrored pose.
  wrapper.detector.object = krt_new<Mover>(0.5f, 7, 30);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    wrapper.enforcePanSymmetry = c.symmetric;
    kgp_SpatialGraph graph = makeGraph({{3, 0, 0}, {4, 0, 0}, {9, 0, 0}});
    graph.principalMat = qde_rotationFromAngles(c.pose, qde_TILT_FIRST);
    EXPECT_EQ(wrapper.locate(kim_ByteImage(), graph, graph), c.conf);
    // In the mirrored case the eyes trade ids, so the right one moves, by +7 and not -7.
    expectNodes(graph, {{3, c.leftX, 0}, {4, c.rightX, 0}, {9, 0, 0}});
    EXPECT_NEAR(qde_anglesFromRotation(graph.principalMat, qde_TILT_FIRST).y, c.pose.y, 1e-3);
    // Serving both sides, the wrapper reports the middle between pan 30 and -30.
    EXPECT_EQ(wrapper.refPose().y, c.symmetric ? 0 : 30);
  }
}

}  // namespace
