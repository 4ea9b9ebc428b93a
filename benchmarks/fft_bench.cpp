// The transform of square pictures beside the plain textbook loop.
#include <benchmark/benchmark.h>

#include "gabor/fft2d.h"
#include "gabor/plain_fft.h"
#include "image/byte_image.h"
#include "support/pictures.h"

static kim_ByteImage picture(int32_t side) { return noisePicture(side, side); }

static void plainLoop(benchmark::State& state) {
  const int32_t n = int32_t(state.range(0));
  // The conversion to complex numbers happens here, outside the timing, so the loop measures the
  // transform alone.
  const kim_ComplexImage source(picture(n));
  kim_ComplexImage target(n, n);
  PlainFft fft(n);
  for (auto _ : state) fft.transform(source.data(), target.data(), false);
  state.SetItemsProcessed(state.iterations() * source.size());
}
BENCHMARK(plainLoop)->RangeMultiplier(2)->Range(32, 1024)->Unit(benchmark::kMicrosecond);

// Takes the base class so that complex and grey pictures run through the same loop. Target and
// transformer outlive the iterations, and whatever they set up at the first one can serve the
// rest.
static void transform(benchmark::State& state, const kim_Image& source) {
  kim_ComplexImage target;
  kgc_Fft2D fft;
  for (auto _ : state) fft.forward(source, target);
  state.SetItemsProcessed(state.iterations() * source.size());
}
static void complexSource(benchmark::State& state) {
  transform(state, kim_ComplexImage(picture(int32_t(state.range(0)))));
}
BENCHMARK(complexSource)->RangeMultiplier(2)->Range(32, 1024)->Unit(benchmark::kMicrosecond);

// Hands over the bytes as they are: whatever forward() does to turn them into numbers is timed,
// unlike in complexSource, which converts beforehand.
static void greySource(benchmark::State& state) {
  transform(state, picture(int32_t(state.range(0))));
}
BENCHMARK(greySource)->RangeMultiplier(2)->Range(32, 1024)->Unit(benchmark::kMicrosecond);
