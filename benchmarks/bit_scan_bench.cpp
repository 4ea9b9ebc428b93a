// Bit-feature face finding on 640 x 480 pixels at each level of vector code, beside the same scan
// window by window and the bit images alone. The first of ten stages rejects nine windows in ten.
#include <benchmark/benchmark.h>

#include "../tests/bitfeature/scan/plain_scan.h"
#include "bitfeature/scan/scan_detector.h"
#include "vector_level.h"

namespace {

const kim_ByteImage& picture() {
  static const kim_ByteImage noise = noisePicture(640, 480);
  return noise;
}

const ScanModel& model() {
  static const ScanModel cascade = {randomCascadeText(picture(), 10)};
  return cascade;
}

void detector(benchmark::State& state) {
  const kbs_ObjectRef object = objectFrom(model().text());
  kts_Float3DVecArr windows;
  kbs_FloatArr activities;
  const AtVectorLevel level(state, state.range(0));
  for (auto _ : state) object.as<qbf_Detector>().detect(picture(), windows, activities);
}
BENCHMARK(detector)
    ->ArgName("level")
    ->Arg(krt_BASE_LEVEL)
    ->Arg(krt_SSE42)
    ->Arg(krt_AVX2)
    ->Arg(krt_AVX512)
    ->Unit(benchmark::kMillisecond);

// The rate of pixels must not depend on the width.
void pictureSize(benchmark::State& state) {
  const int32_t width = int32_t(state.range(0));
  const kim_ByteImage noise = noisePicture(width, width * 3 / 4);
  const kbs_ObjectRef object = objectFrom(model().text());
  kts_Float3DVecArr windows;
  kbs_FloatArr activities;
  for (auto _ : state) object.as<qbf_Detector>().detect(noise, windows, activities);
  state.SetItemsProcessed(state.iterations() * noise.size());
}
BENCHMARK(pictureSize)->ArgName("width")->Arg(320)->Arg(1280)->Unit(benchmark::kMillisecond);

void windowByWindow(benchmark::State& state) {
  const kbs_ObjectRef feature = objectFrom(model().feature);
  qbf_Scanner scanner;
  for (auto _ : state)
    benchmark::DoNotOptimize(plainScan(scanner, picture(), feature.as<qbf_Feature>()));
}
BENCHMARK(windowByWindow)->Unit(benchmark::kMillisecond);

void bitImagesAlone(benchmark::State& state) {
  qbf_Scanner scanner;
  scanner.maxScale = -1;
  scanner.scaleStep = model().scaleStep;
  for (auto _ : state)
    for (scanner.init(picture(), {4, 1}); scanner.nextScale();) continue;
}
BENCHMARK(bitImagesAlone)->Unit(benchmark::kMillisecond);

}  // namespace
