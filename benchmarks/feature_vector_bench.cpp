// Making a template beside four transforms of 512 x 512 pixels, and direct Gabor responses beside
// their plain loop. Run it from the root of the project, where it finds the model and the picture.
#include <benchmark/benchmark.h>
#include <idrel/face.h>

#include <random>

#include "../tests/featurevector/cuemodel/plain_gabor.h"
#include "gabor/fft2d.h"
#include "vector_level.h"

static kim_ByteImage noise(int32_t side) {
  std::mt19937 random(1);
  kim_ByteImage image(side, side);
  std::generate_n(image.data(), image.size(), [&] { return uint8_t(random()); });
  return image;
}

static void fourTransforms(benchmark::State& state) {
  const kim_ByteImage image = noise(512);
  kim_ComplexImage spectrum;
  kgc_Fft2D fft;
  for (auto _ : state)
    for (int i = 0; i < 4; ++i) fft.forward(image, spectrum);
}
BENCHMARK(fourTransforms)->Unit(benchmark::kMicrosecond);

static void oneTemplate(benchmark::State& state) {
  qmx_GeneralModule maker;
  maker.read("models/make_template.txt");
  qmx_DCR record;
  record.readGrayByteImage("examples/pictures/astronaut.pgm");
  record.imageID(1);
  record.setFaceCoordinates(201.7f, 100.7f, 246.6f, 103.6f, 221.0f, 151.1f);
  for (auto _ : state) {
    record >> maker;
    benchmark::DoNotOptimize(maker.out().templateSize());
  }
}
BENCHMARK(oneTemplate)->Unit(benchmark::kMicrosecond);

// Five levels of eight directions, on discs that are 14 to 56 pixels in radius.
template <auto response>
static void jet(benchmark::State& state) {
  const kim_ByteImage image = noise(160);
  qfv_Gabor tables;
  tables.init();
  std::vector<kts_Float2DVec> waves;
  for (int i = 0; i < 40; ++i) {
    const float length = 0.785f * std::pow(0.707f, float(i / 8)), angle = 0.3927f * float(i % 8);
    waves.emplace_back(length * std::sin(angle), length * std::cos(angle));
  }
  for (auto _ : state)
    for (const kts_Float2DVec& wave : waves)
      benchmark::DoNotOptimize(response(tables, image, {80.3f, 79.6f}, wave, 3.6f, 4.605f));
}

static void plainGaborJet(benchmark::State& state) { jet<plainGaborResponse>(state); }
BENCHMARK(plainGaborJet)->Unit(benchmark::kMicrosecond);

static void gaborJetAtLevel(benchmark::State& state) {
  const AtVectorLevel level(state, state.range(0));
  jet<qfv_gaborResponse>(state);
}
BENCHMARK(gaborJetAtLevel)
    ->Arg(krt_BASE_LEVEL)
    ->Arg(krt_SSE42)
    ->Arg(krt_AVX2)
    ->Unit(benchmark::kMicrosecond);
