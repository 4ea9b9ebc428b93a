// Colour pictures of 12 megapixels. "of_copy" is the rate beside that of a plain memory copy of as
// many bytes as the operation reads, measured in the same run.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <random>
#include <vector>

#include "image/pyramidal_image.h"
#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"
#include "tensor/rect.h"
#include "vector_level.h"

// 4000 x 3000 is 12,000,000 pixels, so 36,000,000 bytes at three bytes a pixel.
static constexpr int32_t width = 4000;
static constexpr int32_t height = 3000;

// Made at the first call and shared by all cases after that. The fixed seed gives the same pixels
// in every run, so rates can be compared between runs.
static const kim_RGBByteImage& colours() {
  static const kim_RGBByteImage image = [] {
    std::mt19937 random(1);
    kim_RGBByteImage made(width, height);
    for (int32_t i = 0; i < made.size(); ++i)
      made.data()[i] = {uint8_t(random()), uint8_t(random()), uint8_t(random())};
    return made;
  }();
  return image;
}

// With the chrominance at full or half resolution.
static const kim_SegmLCByteImage& planes(int32_t ratio) {
  static const kim_SegmLCByteImage full(colours());
  // The ratio is a base-2 logarithm: 1 halves the chrominance in both directions, to 2000 x 1500.
  // planes() takes 0 for the full picture and gives the half one for any other value.
  static const kim_SegmLCByteImage half = [] {
    kim_SegmLCByteImage made(full);
    made.setLog2SizeRatio(1, kim_BLOCK_RESAMPLING);
    return made;
  }();
  return ratio == 0 ? full : half;
}

// Seconds to copy a byte: the median of many copies of the picture.
static double copySeconds() {
  static const double seconds = [] {
    // Asking for the size also makes the picture, before the first clock reading, so that work
    // stays out of the measured copies.
    const size_t size = 3 * size_t(colours().size());
    std::vector<uint8_t> target(size);
    std::vector<double> all(51);
    for (double& one : all) {
      const auto start = std::chrono::steady_clock::now();
      std::memcpy(target.data(), colours().data(), size);
      // Nothing reads the target afterwards. Without this line and the next, the compiler could
      // drop the copy and the clock would measure nothing.
      benchmark::DoNotOptimize(target.data());
      benchmark::ClobberMemory();
      one = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    }
    // Puts the median of the 51 times at index 25 without sorting the rest, so a few copies that
    // were interrupted don't shift the result.
    std::nth_element(all.begin(), all.begin() + 25, all.end());
    return all[25] / double(size);
  }();
  return seconds;
}

static void report(benchmark::State& state, int64_t bytes) {
  state.SetBytesProcessed(state.iterations() * bytes);
  // kIsRate divides by the measured time, which leaves copy time over operation time. If copying
  // the bytes takes 3 ms and one iteration takes 6 ms, the counter shows 0.5; 1 means as fast as
  // the copy.
  state.counters["of_copy"] = benchmark::Counter(
      copySeconds() * double(bytes) * double(state.iterations()), benchmark::Counter::kIsRate);
}

// One byte of luminance a pixel and two of chrominance for each pixel of uv: 36,000,000 at full
// resolution, 12,000,000 + 2 x 3,000,000 = 18,000,000 at half.
static int64_t bytesOf(const kim_SegmLCByteImage& image) {
  return int64_t(image.size()) + 2 * int64_t(image.uv().size());
}

static void fromRGB(benchmark::State& state) {
  const kim_RGBByteImage& source = colours();
  kim_SegmLCByteImage image;
  for (auto _ : state) image.assign(source);
  report(state, 3 * int64_t(source.size()));
}
BENCHMARK(fromRGB);

static void toRGB(benchmark::State& state) {
  const kim_SegmLCByteImage& source = planes(int32_t(state.range(0)));
  kim_RGBByteImage image;
  for (auto _ : state) image.assign(source);
  report(state, 3 * int64_t(source.size()));  // it writes more than it reads
}
BENCHMARK(toRGB)->ArgName("ratio")->Arg(0)->Arg(1);

static void halvePlanes(benchmark::State& state) {
  const kim_SegmLCByteImage& source = planes(int32_t(state.range(0)));
  kim_SegmLCByteImage image;
  for (auto _ : state) image.halve(source, kim_ResamplingKind(state.range(1)));
  report(state, bytesOf(source));
}
BENCHMARK(halvePlanes)->ArgNames({"ratio", "kind"})->Args({0, 1})->Args({1, 1})->Args({0, 2});

template <class Image>
static void scale(benchmark::State& state, const Image& source) {
  const AtVectorLevel level(state, state.range(1));
  Image image;
  const int32_t newWidth = int32_t(state.range(0));
  // The height follows from the width at 4:3, as 500 gives 375 and 1400 gives 1050. Multiplying
  // before dividing matters: height / width alone is 0 in integers.
  const auto run = [&] { image.scale(source, newWidth, newWidth * height / width); };
  run();  // touches the memory
  for (auto _ : state) run();
  report(state, 3 * int64_t(source.size()));
}
static void scaleRGB(benchmark::State& state) { scale(state, colours()); }
static void scalePlanes(benchmark::State& state) { scale(state, planes(0)); }
static void newWidths(benchmark::internal::Benchmark* cases) {
  cases->ArgNames({"width", "level"})->ArgsProduct({{2000, 500, 3200, 1400}, vectorLevels});
}
BENCHMARK(scaleRGB)->Apply(newWidths);
BENCHMARK(scalePlanes)->Apply(newWidths);

static void buildPyramid(benchmark::State& state) {
  const bool grey = state.range(0) == kim_BYTE_IMAGE;
  kim_PyramidalImage pyramid;
  pyramid.setLevelCount(4);
  // The source is assigned once, before the timing; the loop builds the levels again from the same
  // picture.
  grey ? pyramid.assign(planes(0).y()) : pyramid.assign(colours());
  for (auto _ : state) pyramid.build();
  report(state, (grey ? 1 : 3) * int64_t(width) * height);
}
BENCHMARK(buildPyramid)->ArgName("type")->Arg(kim_BYTE_IMAGE)->Arg(kim_RGB_BYTE_IMAGE);
