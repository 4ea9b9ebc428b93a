// One face against a million templates with the shipped models, beside a plain read of the same
// memory. The templates lie in the order of the gallery, or scattered as an application's do. Run
// it from the project's root; it takes 1.5 GB.
#include <benchmark/benchmark.h>
#include <idrel/face.h>

#include <algorithm>
#include <random>
#include <vector>

#include "cue/compact/compact_form.h"
#include "vector_level.h"

namespace {

constexpr int32_t count = 1000000;

template <class Exported>
Exported model(const char* fileName) {
  Exported object;
  object.read(fileName);
  return object;
}

std::vector<uint32_t> astronaut() {
  auto finder = model<qmx_GeneralModule>("models/find_faces.txt");
  auto describer = model<qmx_GeneralModule>("models/describe_face.txt");
  qmx_DCR picture;
  picture.readGrayByteImage("examples/pictures/astronaut.pgm");
  const qmx_DCR face = ((picture >> finder).out() >> describer).out();
  std::vector<uint32_t> words(face.templateSize() / 4);
  face.getTemplate(words.data(), face.templateSize());
  return words;
}

// Each template is the one before it with its codes in another order, which leaves its length and
// its check word right.
struct Templates {
  Templates() {
    std::vector<uint32_t> face = astronaut();
    std::mt19937 random(1);
    memory.reserve(count * face.size());
    for (int32_t i = 0; i < count; ++i) {
      ordered.push_back(memory.data() + memory.size());
      memory.insert(memory.end(), face.begin(), face.end());
      std::shuffle(face.begin() + kvc_CompactForm::headerWords, face.end(), random);
    }
    scattered = ordered;
    std::shuffle(scattered.begin(), scattered.end(), random);
  }

  std::vector<uint32_t> memory;
  std::vector<const void*> ordered;
  std::vector<const void*> scattered;
};

const Templates& templates() {
  static const Templates made;
  return made;
}

const void* const* gallery(const benchmark::State& state) {
  return (state.range(0) ? templates().scattered : templates().ordered).data();
}

void plainRead(benchmark::State& state) {
  const std::vector<uint32_t>& memory = templates().memory;
  for (auto _ : state) benchmark::DoNotOptimize(kvc_wordSum(memory.data(), int32_t(memory.size())));
}
BENCHMARK(plainRead)->Unit(benchmark::kMillisecond);

void compareToGallery(benchmark::State& state) {
  auto relator = model<qmx_Relator>("models/compare_faces.txt");
  relator.consistencyCheck(false);
  relator.assignGallery(gallery(state), count);
  std::vector<float> scores(count);
  const AtVectorLevel level(state, state.range(1));
  for (auto _ : state) relator.compareToGallery(gallery(state)[0], scores.data(), 0, count);
}

void search(benchmark::State& state) {
  auto engine = model<qmx_SearchEngine>("models/search_faces.txt");
  engine.assign(gallery(state), count, model<qmx_Relator>("models/compare_faces.txt"));
  int ids[10];
  float scores[10];
  const AtVectorLevel level(state, state.range(1));
  for (auto _ : state) engine.search(gallery(state)[0], 10, ids, scores);
}

void galleries(benchmark::internal::Benchmark* cases) {
  cases->ArgNames({"scattered", "level"})
      ->ArgsProduct({{0, 1}, {krt_BASE_LEVEL, krt_AVX2, krt_AVX512}})
      ->Unit(benchmark::kMillisecond);
}
BENCHMARK(compareToGallery)->Apply(galleries);
BENCHMARK(search)->Apply(galleries);

}  // namespace
