// The integral-image detectors on 640 x 480 pixels, beside the same detection window by window. The
// cascade has 12 stages and 258 weak classifiers, and each stage rejects half of its windows.
#include <benchmark/benchmark.h>

#include "../tests/patchfeature/plain_scan.h"
#include "patchfeature/feature/compact_rect_feature.h"
#include "patchfeature/scan/pose_feature.h"
#include "patchfeature/scan/pyramid_sat_detector.h"
#include "patchfeature/scan/sat_detector.h"
#include "vector_level.h"

namespace {

// Times two library detectors and a plain loop on the same noise picture with the same random
// cascades. Each benchmark builds its own scene, and fixed seeds make the scenes alike except for
// the form of the features. The plain loop walks through the scales itself, while the detectors do
// it within one call at a chosen vector level. Each reports the faces left at the end, so the
// results can be held against each other as well as the times.
constexpr float minContrast = 2;

// Noise on every scale, as in a photograph.
kim_ByteImage makePicture() {
  std::mt19937 random(1);
  kim_ByteImage picture(640, 480);
  // Seven layers, with cells of 1 to 64 pixels. Each adds at most 35, so together they add no more
  // than 245, which fits a byte. With cells of 64, pixel (130, 70) takes the level at 1 * 640 + 2
  // = 642.
  for (int32_t cell = 1; cell <= 64; cell *= 2) {
    std::vector<uint8_t> levels(640 * 480);
    for (uint8_t& level : levels) level = uint8_t(random() % 36);
    for (int32_t y = 0; y < 480; ++y)
      for (int32_t x = 0; x < 640; ++x) picture(x, y) += levels[size_t(y / cell * 640 + x / cell)];
  }
  return picture;
}

struct Scene {
  kim_ByteImage picture = makePicture();
  qpf_SatScanner scanner;
  kbs_ObjectRef pre;
  kbs_ObjectRef main;

  explicit Scene(bool compact) {
    const qpf_SatDetectorSettings defaults;
    scanner.maxScale = defaults.maxDefScale;
    scanner.scaleStep = defaults.scaleStep;
    scanner.borderWidth = defaults.borderWidth;
    scanner.borderHeight = defaults.borderHeight;
    scanner.init(picture, {});
    std::mt19937 random(2);
    // Both cascades draw from one generator, so changing the first also changes the second.
    pre.setClone(randomCascade(scanner, {3, 5}, random));
    main.setClone(randomCascade(scanner, {3, 5, 8, 10, 12, 16, 20, 24, 30, 36, 44, 50}, random));
    if (compact)
      for (kbs_ObjectRef* feature : {&pre, &main}) qpf_compactHeld(*feature);
  }
};

// Arguments: compact features, the stride of the pre scan, and for the library the vector level.
void plainLoop(benchmark::State& state) {
  Scene scene(state.range(0));
  qpf_SatScanner& scanner = scene.scanner;
  const qpf_PreScan pre{&scene.pre.as<qpf_Feature>(), int32_t(state.range(1)), 0, {24, 24}};
  qde_DetInfoArr hits, found;
  for (auto _ : state) {
    qde_DetInfo best;
    found.setSize(0);
    // The last iteration left the scanner past its final scale; this starts again from the first.
    scanner.init(scene.picture, {});
    do {
      hits.setSize(0);
      plainScan(scanner, pre, {{&scene.main.as<qpf_Feature>()}},
                qpf_contrastThreshold({24, 24}, minContrast), hits, best);
      // Hits are thinned within a scale only when the pre scan skips positions. The hits of all
      // scales are thinned together at the end in either case.
      if (pre.stride > 1) hits.suppressOverlaps(0.25f, 24, 24);
      found.append(hits);
    } while (scanner.nextScale());
    state.counters["faces"] = found.suppressOverlaps(0.25f, 24, 24);
  }
}

template <class Detect>
void atLevel(benchmark::State& state, const Detect& detect) {
  // The level is the third argument, so each benchmark that comes here must register three.
  const AtVectorLevel level(state, state.range(2));
  qde_DetInfoArr found;
  for (auto _ : state) state.counters["faces"] = detect(found);
}

void satDetector(benchmark::State& state) {
  const Scene scene(state.range(0));
  qpf_SatDetector detector;
  detector.settings.feature = scene.main;
  detector.settings.minContrast = minContrast;
  atLevel(state, [&](qde_DetInfoArr& found) { return detector.detect(scene.picture, found); });
}

void pyramidSatDetector(benchmark::State& state) {
  const Scene scene(state.range(0));
  qpf_PyramidSatFeature upright;
  upright.preScanStride = int32_t(state.range(1));
  upright.preFeature = scene.pre;
  upright.mainFeature = scene.main;
  upright.mainPoseList.setSize(1);
  upright.mainGraphList.appendEmpty().setClone(kgp_SpatialGraph());
  // Comes after the fields are filled and before the feature is handed to the family.
  upright.prepare();
  qpf_PoseFeature family;
  family.pyramidFeatureList.appendEmpty().setClone(upright);
  qpf_PyramidSatDetector detector;
  detector.settings.feature.setClone(family);
  detector.settings.minContrast = minContrast;
  atLevel(state,
          [&](qde_DetInfoArr& found) { return detector.detectPose(0, scene.picture, {}, found); });
}

// Stands above the registrations because they read it while the program starts, in the order of
// the lines.
const std::vector<int64_t> levels = {krt_BASE_LEVEL, krt_SSE42, krt_AVX2};
BENCHMARK(plainLoop)
    ->ArgNames({"compact", "stride"})
    ->ArgsProduct({{0, 1}, {1, 2, 3}})
    ->Unit(benchmark::kMillisecond);
// The stride is not used here; its single value keeps the level in third place.
BENCHMARK(satDetector)
    ->ArgNames({"compact", "stride", "level"})
    ->ArgsProduct({{0, 1}, {1}, levels})
    ->Unit(benchmark::kMillisecond);
BENCHMARK(pyramidSatDetector)
    ->ArgNames({"compact", "stride", "level"})
    ->ArgsProduct({{0, 1}, {2, 3}, levels})
    ->Unit(benchmark::kMillisecond);

}  // namespace
