// The eyes of one face with the shipped model, beside the search for that face in its photograph of
// 512 x 512 pixels. Run it from the project's root.
#include <benchmark/benchmark.h>
#include <idrel/face.h>

namespace {

struct Photograph {
  Photograph() {
    finder.read("models/find_faces.txt");
    record.readGrayByteImage("examples/pictures/astronaut.pgm");
  }
  qmx_DCR firstFace() { return (record >> finder).out(); }

  qmx_GeneralModule finder;
  qmx_DCR record;
};

// Each run starts from the landmarks that the last one found.
void findEyes(benchmark::State& state) {
  const qmx_DCR face = Photograph().firstFace();
  qmx_GeneralModule landmarker;
  landmarker.read("models/find_eyes.txt");
  for (auto _ : state) benchmark::DoNotOptimize((face >> landmarker).out().confidence());
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(findEyes)->Unit(benchmark::kMicrosecond);

void findFace(benchmark::State& state) {
  Photograph photograph;
  for (auto _ : state) benchmark::DoNotOptimize(photograph.firstFace().confidence());
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(findFace)->Unit(benchmark::kMicrosecond);

}  // namespace
