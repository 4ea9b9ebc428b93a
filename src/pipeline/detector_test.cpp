/*
 * Measures a face finder against pictures with known faces. For each picture, `run` gives a clone
 * of the configured module the record once, then takes faces from it until one comes back
 * unapproved. kpi_bestGraphMatch decides for each whether it is a known face or a false one. The
 * sums over all pictures become two rates, which are logged and then held against the limits.
 */
#include "pipeline/detector_test.h"

#include <algorithm>
#include <vector>

#include "graph/graph_pair.h"
#include "image/image_ptr.h"
#include "kernel/basic/object_set.h"
#include "kernel/basic/string_list.h"
#include "kernel/basic/time.h"
#include "kernel/runtime/object_class.h"
#include "kernel/runtime/paths.h"
#include "pipeline/module.h"

KBS_CLASS(kpi_DetectorTest, kbs_Test);

namespace {

// Keys in the description of a picture and of a face.
constexpr int32_t fileNameKey = 0;
constexpr int32_t facesKey = 9;
constexpr int32_t graphKey = 2;

// Zero when there is nothing to divide by, so pictures without known faces give a miss rate of 0
// rather than NaN.
float rate(double count, double total) { return total > 0 ? float(count / total) : 0; }

}  // namespace

void kpi_DetectorTest::run() {
  const auto& pictures = groundTruth.as<kbs_ObjectList>();
  // The settings go to a clone, so the module that `fields` stores stays as it was.
  const krt_TmplPtr<kpi_Module> configured = module.as<kpi_Module>().cloneModule();
  // The command gets a pointer to both floats, the minimum first.
  const float range[] = {minDistance, maxDistance};
  configured->execute("set range", range);
  configured->execute("set roll", &maxRoll);
  const krt_TmplPtr<kpi_Module> finder = configured->cloneModule();

  kim_ImagePtr picture;
  picture.create(kbs_classByName("kim_RGBByteImage"));
  kpi_CommonDCR record;
  int64_t pixels = 0, known = 0, missed = 0, falseFaces = 0;
  double seconds = 0;
  for (int32_t i = 0; i < pictures.size(); ++i) {
    const auto& description = pictures.elementAs<kbs_ObjectSet>(i);
    const kbs_ObjectList noFaces;
    const kbs_ObjectList& faces =
        description.contains(facesKey) ? description.ref(facesKey).as<kbs_ObjectList>() : noFaces;
    // One flag for each known face. Two finds of the same face set the same flag, so the second
    // counts neither as another hit nor as false.
    std::vector<bool> found(size_t(faces.size()));
    const kbs_String& fileName = description.ref(fileNameKey).as<kbs_StringObj>().value;
    picture->readFromFile(kbs_findFile(fileName.c_str(), kbs_SEARCH_PATH, krt_READABLE));

    // The time covers filling the record and `in`, but neither reading the file nor the calls of
    // `out`.
    const double start = kbs_Time().seconds;
    record.setImageCopy(*picture);
    finder->in(record);
    seconds += kbs_Time().seconds - start;
    while ((record = finder->out()).approved()) {
      const auto& graph = record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
      const int32_t match = kpi_bestGraphMatch(graph, faces, graphSimThreshold);
      if (match < 0)
        ++falseFaces;
      else
        found[size_t(match)] = true;
    }
    pixels += int64_t(picture->width()) * picture->height();
    // A known face without a graph counts here too; it can't be matched and so adds to the missed
    // ones.
    known += faces.size();
    missed += std::count(found.begin(), found.end(), false);
  }

  // For example, 3 false faces in 2,000,000 pixels give 1.5 for each million.
  const float fpr = rate(1e6 * double(falseFaces), double(pixels));
  const float fnr = rate(double(missed), double(known));
  log("images  = %i\n", pictures.size());
  log("pixels  = %g\n", double(pixels));
  log("objects = %i\n", int(known));
  log("FPR     = %g (FP/MPixel)\n", double(fpr));
  log("FNR     = %g\n", double(fnr));
  log("Time    = %g (Seconds/MPixel)\n", double(rate(1e6 * seconds, double(pixels))));
  // Comes after the log, so the figures are there when the test fails. A rate equal to its limit
  // still passes.
  krt_require(fpr <= maxFpr && fnr <= maxFnr);
}

int32_t kpi_bestGraphMatch(const kgp_SpatialGraph& graph, const kbs_ObjectList& faces,
                           float minSimilarity) {
  // Starting at the threshold makes one comparison do for both tests: like enough, and at least as
  // like as the best so far. With a threshold of 0.5, similarities of 0.4, 0.8 and 0.8 give index
  // 2.
  float best = minSimilarity;
  int32_t index = -1;
  for (int32_t i = 0; i < faces.size(); ++i) {
    const auto* face = kbs_maybe<kbs_ObjectSet>(faces.element(i));
    if (!face || !face->contains(graphKey)) continue;
    const auto* known = face->ref(graphKey).asOptional<kgp_SpatialGraph>();
    const float similarity = known ? kgp_similarity(graph, *known) : -1;
    // Written as a negation so that a NaN similarity is passed over as well.
    if (!known || !(similarity >= best)) continue;
    best = similarity;
    index = i;
  }
  return index;
}

void kpi_DetectorTest::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("module =              ", module);
  io("min distance =        ", minDistance);
  io("max distance =        ", maxDistance);
  io("max roll =            ", maxRoll);
  io("ground truth =        ", groundTruth);
  io("graph sim threshold = ", graphSimThreshold);
  io("max fpr =             ", maxFpr);
  io("max fnr =             ", maxFnr);
}
