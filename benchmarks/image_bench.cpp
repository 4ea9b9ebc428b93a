// Grey pictures of 12 megapixels. "of_copy" is the rate beside that of a plain memory copy of the
// picture's bytes, measured in the same run.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <random>
#include <vector>

#include "image/block_coder.h"
#include "image/byte_image.h"
#include "tensor/float2d_alt.h"
#include "tensor/rect.h"
#include "vector_level.h"

// Times scaling, affine sampling and the block coder on one large picture of random bytes, with a
// plain memory copy as the yardstick. The picture and the copy's time are made on first use and
// then kept for the whole run. Benchmarks that go through the whole picture end in a shared report
// of its bytes; affine sampling counts the pixels it makes instead.
static constexpr int32_t width = 4000;
static constexpr int32_t height = 3000;

static const kim_ByteImage& picture() {
  static const kim_ByteImage image = [] {
    // The fixed seed gives the same bytes in every run, so that rates can be compared between
    // runs.
    std::mt19937 random(1);
    kim_ByteImage made(width, height);
    for (int32_t i = 0; i < made.size(); ++i) made.data()[i] = uint8_t(random());
    return made;
  }();
  return image;
}

// Seconds for one copy of the picture's bytes: the median of many.
static double copySeconds() {
  static const double seconds = [] {
    std::vector<uint8_t> target(picture().size());
    std::vector<double> all(201);
    for (double& one : all) {
      const auto start = std::chrono::steady_clock::now();
      std::memcpy(target.data(), picture().data(), target.size());
      benchmark::DoNotOptimize(target.data());
      benchmark::ClobberMemory();
      one = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    }
    // Of 201 times, index 100 has as many below it as above. Only that element has to be in its
    // sorted place.
    std::nth_element(all.begin(), all.begin() + 100, all.end());
    return all[100];
  }();
  return seconds;
}

static void report(benchmark::State& state) {
  state.SetBytesProcessed(state.iterations() * picture().size());
  // A rate is divided by the elapsed time, which leaves the time of one copy over the time of one
  // iteration: 1 ms for the copy and 4 ms for the work give 0.25.
  state.counters["of_copy"] =
      benchmark::Counter(copySeconds() * double(state.iterations()), benchmark::Counter::kIsRate);
}

static void copyMemory(benchmark::State& state) {
  std::vector<uint8_t> target(picture().size());
  for (auto _ : state) {
    std::memcpy(target.data(), picture().data(), target.size());
    benchmark::ClobberMemory();
  }
  report(state);
}
BENCHMARK(copyMemory);

// To widths that take one halving, three, interpolation only, and both.
static void scale(benchmark::State& state) {
  const AtVectorLevel level(state, state.range(1));
  kim_ByteImage image;
  const int32_t newWidth = int32_t(state.range(0));
  // Multiplying before dividing keeps the proportions: width 500 gives 500 * 3000 / 4000 = 375
  // rows.
  const auto run = [&] { image.scale(picture(), newWidth, newWidth * height / width); };
  run();  // makes the picture and touches the memory
  for (auto _ : state) run();
  report(state);
}
BENCHMARK(scale)
    ->ArgNames({"width", "level"})
    ->ArgsProduct({{2000, 500, 3200, 1400}, vectorLevels});

static void sampleAffine(benchmark::State& state) {
  kts_Float2DAlt map;
  map.initRotation(0.3f, {64, 64});
  kim_ByteImage image;
  for (auto _ : state) image.sampleAffine(picture(), map, 128, 128);
  state.SetItemsProcessed(state.iterations() * image.size());
}
BENCHMARK(sampleAffine);

static void codeBlocks(benchmark::State& state) {
  krt_TmplArr<uint8_t> code;
  for (auto _ : state) kim_encodeBlocks(picture().data(), width, height, code);
  report(state);
}
BENCHMARK(codeBlocks);

static void decodeBlocks(benchmark::State& state) {
  krt_TmplArr<uint8_t> code;
  // Coded once, outside the timing. The decoder is given the same width and height as the coder.
  kim_encodeBlocks(picture().data(), width, height, code);
  kim_ByteImage image(width, height);
  for (auto _ : state) kim_decodeBlocks(code, image.data(), width, height);
  report(state);
}
BENCHMARK(decodeBlocks);
