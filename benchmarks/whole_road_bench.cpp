// From a photograph to a template with the shipped models, on 640 x 480 pixels and on 12 million.
// The finder starts at scale 1, so the picture is not doubled. Run it from the project's root; the
// peak memory is that of the process so far.
#include <benchmark/benchmark.h>
#include <idrel/face.h>
#include <sys/resource.h>

#include <vector>

#include "vector_level.h"

namespace {

qmx_GeneralModule model(const char* fileName) {
  qmx_GeneralModule module;
  module.read(fileName);
  return module;
}

struct Tile {
  int width = 0;
  int height = 0;
  std::vector<uint8_t> pixels;
};

Tile astronaut() {
  qmx_DCR file;
  file.readGrayByteImage("examples/pictures/astronaut.pgm");
  Tile tile;
  tile.pixels.resize(file.imageSize(qmx_GRAY_BYTE_IMAGE, &tile.width, &tile.height));
  file.getGrayByteImage(tile.pixels.data(), tile.pixels.size());
  return tile;
}

// The astronaut's face, shrunk to about the smallest size that the finder sees.
Tile smallFace() {
  constexpr int left = 180, top = 70, side = 22, shrink = 4;
  const Tile whole = astronaut();
  Tile face = {side, side, {}};
  for (int y = top; y < top + side * shrink; y += shrink) {
    for (int x = left; x < left + side * shrink; x += shrink) {
      int sum = 0;
      for (int i = 0; i < shrink * shrink; ++i)
        sum += whole.pixels[(y + i / shrink) * whole.width + x + i % shrink];
      face.pixels.push_back(uint8_t(sum / (shrink * shrink)));
    }
  }
  return face;
}

// The tile, repeated as often as it takes: all sizes have the same texture.
qmx_DCR tiled(const Tile& tile, int width, int height) {
  std::vector<uint8_t> pixels;
  pixels.reserve(size_t(width) * height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      pixels.push_back(tile.pixels[y % tile.height * tile.width + x % tile.width]);
  qmx_DCR record;
  record.putGrayByteImage(pixels.data(), width, height);
  record.imageID(1);
  return record;
}

void notePeakMemory(benchmark::State& state) {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  state.counters["peak MB"] = double(usage.ru_maxrss) / 1024;
}

void readModels(benchmark::State& state) {
  qmx_GeneralModule module;
  for (auto _ : state)
    for (const char* name :
         {"models/find_faces.txt", "models/find_eyes.txt", "models/make_template.txt"})
      module.read(name);
  notePeakMemory(state);
}

void find(benchmark::State& state, int width, int height) {
  const AtVectorLevel level(state, state.range(0));
  const qmx_DCR picture = tiled(astronaut(), width, height);
  qmx_GeneralModule finder = model("models/find_faces.txt");
  picture >> finder;  // the first call also pays for fresh memory
  for (auto _ : state) (picture >> finder).out();
  state.SetItemsProcessed(state.iterations() * width * height);
  notePeakMemory(state);
}

// Finds a crowd and hands all its faces out. A pixel of the large picture should cost at most
// 1.5 times as much as one of the small picture.
void crowd(benchmark::State& state, int width, int height) {
  const qmx_DCR picture = tiled(smallFace(), width, height);
  qmx_GeneralModule finder = model("models/find_faces.txt");
  picture >> finder;  // the first call also pays for fresh memory
  int faces = 0;
  for (auto _ : state) {
    picture >> finder;
    for (faces = 0; finder.out().approved();) ++faces;
  }
  state.SetItemsProcessed(state.iterations() * width * height);
  state.counters["faces"] = faces;
  notePeakMemory(state);
}

// A step that follows the finder, for one face. Each run starts from the same landmarks.
void afterFinding(benchmark::State& state, const char* modelFile, int width, int height) {
  qmx_DCR face = tiled(astronaut(), width, height);
  qmx_GeneralModule module = model(modelFile);
  for (auto _ : state) {
    face.setFaceCoordinates(201.7f, 100.7f, 246.6f, 103.6f, 221.0f, 151.1f);
    (face >> module).out();
  }
  notePeakMemory(state);
}

constexpr auto ms = benchmark::kMillisecond;
BENCHMARK(readModels)->Unit(ms);
BENCHMARK_CAPTURE(find, 640x480, 640, 480)->DenseRange(krt_BASE_LEVEL, krt_AVX2)->Unit(ms);
BENCHMARK_CAPTURE(afterFinding, eyes_640x480, "models/find_eyes.txt", 640, 480)->Unit(ms);
BENCHMARK_CAPTURE(afterFinding, template_640x480, "models/make_template.txt", 640, 480)->Unit(ms);
BENCHMARK_CAPTURE(find, 4000x3000, 4000, 3000)->DenseRange(krt_BASE_LEVEL, krt_AVX2)->Unit(ms);
BENCHMARK_CAPTURE(afterFinding, eyes_4000x3000, "models/find_eyes.txt", 4000, 3000)->Unit(ms);
BENCHMARK_CAPTURE(afterFinding, template_4000x3000, "models/make_template.txt", 4000, 3000)
    ->Unit(ms);
BENCHMARK_CAPTURE(crowd, 640x480, 640, 480)->Unit(ms);
BENCHMARK_CAPTURE(crowd, 4000x3000, 4000, 3000)->Unit(ms);

}  // namespace
