// The whole face detection with the shipped model, from scale 1 on (the picture is not doubled): in
// lanes at each vector level, beside the plain loop. Run it from the project's root.
#include <benchmark/benchmark.h>

#include <fstream>
#include <sstream>

#include "kernel/runtime/mem_in_stream.h"
#include "stagedfeature/grey/advanced_detector.h"
#include "vector_level.h"

namespace {

constexpr const char* pictures[] = {"astronaut", "group", "officer", "bricks"};

qlf_AdvancedDetector faceDetector() {
  std::stringstream file;
  file << std::ifstream("models/find_faces.txt").rdbuf();
  const size_t start = file.str().find("qlf_AdvancedDetector");
  krt_require(start != std::string::npos);
  const std::string text = file.str().substr(start);
  ksm_MemInStream in(text.data(), text.size(), ksm_TEXT);
  qlf_AdvancedDetector detector;
  detector.read(in);
  return detector;
}

void detect(benchmark::State& state, qlf_AdvancedDetector& detector) {
  std::vector<kim_ByteImage> images;
  int64_t pixels = 0;
  for (const std::string name : pictures) {
    images.emplace_back().readFromFile(("examples/pictures/" + name + ".pgm").c_str());
    pixels += images.back().size();
  }
  qde_DetInfoArr faces;
  for (auto _ : state)
    for (const kim_ByteImage& image : images) detector.detect(image, faces);
  state.SetItemsProcessed(state.iterations() * pixels);
}

void plainLoop(benchmark::State& state) {
  qlf_AdvancedDetector detector = faceDetector();
  detector.scanInLanes = false;
  detect(state, detector);
}

void lanes(benchmark::State& state) {
  const AtVectorLevel level(state, state.range(0));
  qlf_AdvancedDetector detector = faceDetector();
  detect(state, detector);
}

BENCHMARK(plainLoop)->Unit(benchmark::kMillisecond);
BENCHMARK(lanes)->ArgName("level")->ArgsProduct({vectorLevels})->Unit(benchmark::kMillisecond);

}  // namespace
