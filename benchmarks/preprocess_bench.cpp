// Each rate stands beside its yardstick from the same run: "of_plain" is the time of the plain loop
// pixel by pixel over that of the warp, "of_copy" the rate beside a memory copy of the same
// picture. Both come from the fastest repetitions, so that a busy machine does not decide.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstring>
#include <random>
#include <vector>

#include "image/byte_image.h"
#include "image/preprocess/hist_equalization.h"
#include "image/preprocess/plain_warp.h"
#include "image/preprocess/warp.h"
#include "image/uv_byte_image.h"
#include "tensor/float2d_alt.h"

template <class Image>
static Image picture(int32_t width, int32_t height) {
  std::mt19937 random(1);
  Image made(width, height);
  auto* bytes = reinterpret_cast<uint8_t*>(made.data());
  int32_t level = 128;  // neighbours are alike, as in photographs
  for (int64_t i = 0; i < int64_t(made.size()) * int64_t(sizeof *made.data()); ++i) {
    level = std::clamp(level + int32_t(random() % 11) - 5, 0, 255);
    bytes[i] = uint8_t(level);
  }
  return made;
}

template <class Work>
static double fastest(const Work& work, int repetitions) {
  double best = 1e9;
  for (int i = 0; i < repetitions; ++i) {
    const auto start = std::chrono::steady_clock::now();
    work();
    benchmark::ClobberMemory();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    best = std::min(best, time.count());
  }
  return best;
}

// A face of `scale` times the patch's size, turned by 0.3.
static kts_Float2DAlt patchMap(float scale) {
  kts_Float2DAlt map;
  map.initRotation(0.3f, {500, 400});
  map.mat = kts_Float2DMat::diagonal(1 / scale) * map.mat;
  map.vec = kts_Float2DVec(64, 64) - map.mat.map({500, 400});
  return map;
}

static void warp(benchmark::State& state) {
  const kim_ByteImage source = picture<kim_ByteImage>(1000, 800);
  const kts_Float2DAlt map = patchMap(float(state.range(0)) / 100);
  kim_ByteImage patch;
  kbs_ByteArr work;
  const auto run = [&] { kim_warp(patch, source, map, 128, 128, work, 2, true); };
  for (auto _ : state) run();
  kts_Float2DAlt back = map;
  back.invert();
  const auto fixed = [](float value) { return int32_t(value * 65536 + 0.5f); };
  const PlainWarp plain = {fixed(back.mat.xx), fixed(back.mat.xy), fixed(back.mat.yx),
                           fixed(back.mat.yy), fixed(back.vec.x),  fixed(back.vec.y)};
  std::vector<uint8_t> plainPatch(128 * 128);
  const auto runPlain = [&] { plain.run(source.data(), 1000, 800, plainPatch.data(), 128, 128); };
  state.SetItemsProcessed(state.iterations() * patch.size());
  state.counters["of_plain"] = fastest(runPlain, 2000) / fastest(run, 2000);
}
BENCHMARK(warp)->ArgName("percent")->Arg(80)->Arg(130)->Arg(190)->Arg(400);

static void warpUV(benchmark::State& state) {
  const kim_UVByteImage source = picture<kim_UVByteImage>(1000, 800);
  kim_UVByteImage patch;
  for (auto _ : state) kim_warpUV(patch, source, patchMap(1.3f), 128, 128, 2, true);
  state.SetItemsProcessed(state.iterations() * patch.size());
}
BENCHMARK(warpUV);

static void equalize(benchmark::State& state) {
  const kim_ByteImage source =
      picture<kim_ByteImage>(int32_t(state.range(0)), int32_t(state.range(1)));
  kim_ByteImage target(source.width(), source.height());
  const auto run = [&] { kim_HistEqualization().equalize(source, target); };
  run();  // the first touch of the target's memory is not the question
  for (auto _ : state) run();
  const auto copy = [&] { std::memcpy(target.data(), source.data(), size_t(source.size())); };
  state.SetBytesProcessed(state.iterations() * source.size());
  state.counters["of_copy"] = fastest(copy, 50) / fastest(run, 50);
}
BENCHMARK(equalize)->Args({128, 128})->Args({1000, 800})->Args({4000, 3000});
