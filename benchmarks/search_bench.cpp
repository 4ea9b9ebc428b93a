// One face against a million compact templates of 256 codes, through the exported classes, beside a
// plain read of the same memory. The templates lie in the order of the gallery, or scattered as an
// application's do.
#include <benchmark/benchmark.h>
#include <idrel/face.h>

#include <algorithm>
#include <random>
#include <string_view>
#include <vector>

#include "cue/compact/compact_cue.h"
#include "cue/float_cue.h"
#include "cue/template_form.h"
#include "vector_level.h"

namespace {

constexpr int32_t count = 1000000;

struct Templates {
  Templates() {
    constexpr int32_t faces = 10007;
    std::mt19937 random(1);
    kvc_FloatCue source;
    source.vec.setSize(256);
    source.fermiCenter = 0.1f;
    source.fermiFactor = 20;
    kvc_CompactCue cue;
    for (int32_t i = 0; i < count; ++i) {
      if (i < faces) {
        for (float& value : source.vec) value = float(int32_t(random())) * 0x1p-31f;
        cue.set(source, 8);
        words = cue.memSize();
        memory.resize(size_t(count) * size_t(words));
        cue.memWrite(at(i), words);
      } else {
        std::copy_n(at(i % faces), words, at(i));
      }
      ordered.push_back(at(i));
    }
    scattered = ordered;
    std::shuffle(scattered.begin(), scattered.end(), random);
  }
  uint32_t* at(int32_t i) { return &memory[size_t(i) * size_t(words)]; }

  int32_t words = 0;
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

template <class Exported>
Exported fromText(std::string_view text) {
  Exported object;
  object.read(text.data(), unsigned(text.size()));
  return object;
}

qmx_Relator compactRelator() {
  return fromText<qmx_Relator>("kvc_CompactCueRelator 1.00 sim map = kvc_SM_STD_FERMI_SIM\n");
}

void plainRead(benchmark::State& state) {
  const std::vector<uint32_t>& memory = templates().memory;
  for (auto _ : state) benchmark::DoNotOptimize(kvc_wordSum(memory.data(), int32_t(memory.size())));
}
BENCHMARK(plainRead)->Unit(benchmark::kMillisecond);

void compareToGallery(benchmark::State& state) {
  qmx_Relator relator = compactRelator();
  relator.consistencyCheck(false);
  relator.assignGallery(gallery(state), count);
  std::vector<float> scores(count);
  const AtVectorLevel level(state, state.range(1));
  for (auto _ : state) relator.compareToGallery(gallery(state)[0], scores.data(), 0, count);
}

void search(benchmark::State& state) {
  auto engine = fromText<qmx_SearchEngine>("qcs_Exhaustive 1.00\n");
  engine.assign(gallery(state), count, compactRelator());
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
