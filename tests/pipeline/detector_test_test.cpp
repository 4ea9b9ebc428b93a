/*
 * Checks how a found face is matched with known ones, and the counts and limits of a whole
 * detector test run. Faces are triangles of three landmarks that differ only in their place, so a
 * shift decides whether two of them match. runOn() gives a scripted module the places to report,
 * runs the test over one picture and returns the text printed on the way.
 */
#include "pipeline/detector_test.h"

#include <gtest/gtest.h>

#include <utility>

#include "graph/spatial_graph.h"
#include "kernel/basic/object_set.h"
#include "kernel/basic/string_list.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/standard_streams.h"
#include "pipeline/module.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"
#include "support/temporary_file.h"

namespace {

krt_TmplPtr<kgp_SpatialGraph> faceAt(float x) {
  const auto graph = krt_new<kgp_SpatialGraph>();
  for (const kts_Float3DVec& p : {kts_Float3DVec(0, 0, 0), {10, 0, 0}, {5, 10, 0}}) {
    kgp_SpatialNode* node = graph->appendNode();
    node->id = graph->nodeCount();
    node->position = p;
  }
  graph->translateAll({x, 0, 0});
  return graph;
}

kbs_ObjectList knownFaces(std::initializer_list<float> places) {
  kbs_ObjectList faces;
  for (const float x : places) {
    auto face = krt_new<kbs_ObjectSet>();
    face->insert(2).object = faceAt(x);
    faces.appendEmpty().object = face;
  }
  return faces;
}

TEST(DetectorTest, MatchesAFaceWithTheMostSimilarKnownOne) {
  // Entries 1 and 2 equal the face, and the later of them wins. The empty set and the object that
  // is no set must be passed over. An equal face still meets a threshold of 1 but not 1.5, which
  // gives -1.
  kbs_ObjectList faces = knownFaces({20, 0, 0});
  faces.appendEmpty().object = krt_new<kbs_ObjectSet>();
  faces.appendEmpty().object = krt_new<kbs_IntObj>(1);
  const auto face = faceAt(0);
  EXPECT_EQ(kpi_bestGraphMatch(*face, faces, 0.5f), 2);
  EXPECT_EQ(kpi_bestGraphMatch(*face, faces, 1), 2);
  EXPECT_EQ(kpi_bestGraphMatch(*face, faces, 1.5f), -1);
}

// Finds a face at each of its places in every picture.
struct PlaceFinder : kpi_Module {
  std::vector<float> places;
  size_t next = 0;

  krt_TmplPtr<kbs_Object> clone() const override { return krt_new<PlaceFinder>(*this); }
  std::intptr_t execute(const krt_String& command, const void* argument) override {
    const auto* values = static_cast<const float*>(argument);
    // The expected 2 and 3 are the maxDistance and maxRoll that runOn() sets. Any other command
    // fails the check.
    EXPECT_TRUE(command == "set range" ? values[1] == 2 : command == "set roll" && values[0] == 3);
    return 0;
  }
  void inProcess() override { next = 0; }
  // Hands out one face per call. The first unapproved record says that the picture holds no more.
  void outProcess() override {
    record_.setApproved(next < places.size());
    if (next < places.size())
      record_.itemRef(kpi_MAIN_SPATIAL_GRAPH).object = faceAt(places[next++]);
  }
};

std::string runOn(const TemporaryFile& file, std::initializer_list<float> known,
                  std::vector<float> found, float maxFpr, float maxFnr) {
  const auto picture = krt_new<kbs_ObjectSet>();
  picture->insert(0).object = krt_new<kbs_StringObj>(file.path.c_str());
  if (known.size() > 0) picture->insert(9).setClone(knownFaces(known));
  const auto pictures = krt_new<kbs_ObjectList>();
  pictures->appendEmpty().object = picture;
  const auto finder = krt_new<PlaceFinder>();
  finder->places = std::move(found);

  kpi_DetectorTest test;
  test.module.object = finder;
  test.groundTruth.object = pictures;
  test.maxDistance = 2;
  test.maxRoll = 3;
  test.graphSimThreshold = 0.9f;
  test.maxFpr = maxFpr;
  test.maxFnr = maxFnr;
  // GoogleTest would capture the output in a file, which a fatal end leaves behind.
  const auto log = krt_new<ksm_MemOutStream>(ksm_TEXT);
  const auto standardOutput = std::exchange(ksm_stdOut.target, log);
  test.run();
  ksm_stdOut.target = standardOutput;
  return {reinterpret_cast<const char*>(log->data()), size_t(log->size())};
}

TEST(DetectorTest, CountsWhatWasFoundAndMissed) {
  const TemporaryFile file("picture.ppm", "P6 100 50 255\n" + std::string(100 * 50 * 3, 0));
  // The face at 200 matches nothing, which makes 1 / 0.005 megapixels = 200. The second face at 0
  // matches a known one again and is not counted as false. The face at 50 is missed, 1 of 2. Both
  // rates equal their limits, and that still passes.
  const std::string log = runOn(file, {0, 50}, {0, 0, 200}, 200, 0.5f);
  EXPECT_EQ(log.substr(0, log.find("Time")),
            "images  = 1\npixels  = 5000\nobjects = 2\nFPR     = 200 (FP/MPixel)\nFNR     = 0.5\n");
  EXPECT_NE(runOn(file, {}, {}, 0, 0).find("objects = 0"), std::string::npos);
  EXPECT_FATAL(runOn(file, {0}, {0, 200}, 199, 0));
  EXPECT_FATAL(runOn(file, {0, 50}, {0}, 0, 0.4f));
}

}  // namespace
