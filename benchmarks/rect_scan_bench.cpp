// The window scan of a rectangle cascade with 12 stages and about 1,000 pairs, whose first stage
// rejects nine windows in ten. The yardstick, "window_by_window", asks the same cascade about the
// same windows one at a time. A larger picture must give the same rate of pixels.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "rectfeature/feature/integral_image.h"
#include "rectfeature/rect_models.h"
#include "rectfeature/scan/scan.h"

namespace {

// Blocks of several sizes, so that rectangles differ at every scale.
kim_ByteImage picture(int32_t width, int32_t height) {
  kim_ByteImage image(width, height);
  image.fill(0);
  std::mt19937 random(1);
  for (const int32_t side : {1, 3, 10, 31}) {
    std::vector<uint8_t> blocks(size_t(image.size()));
    std::generate(blocks.begin(), blocks.end(), [&] { return uint8_t(random() % 64); });
    for (int32_t y = 0; y < height; ++y)
      for (int32_t x = 0; x < width; ++x)
        image(x, y) += blocks[size_t(y / side * width + x / side)];
  }
  return image;
}

std::string randomStage(int32_t pairCount, std::mt19937& random) {
  rect_models::Pairs pairs;
  for (int32_t i = 0; i < 2 * pairCount; ++i) {
    const float x = float(random() % 17), y = float(random() % 17);
    for (const float value : {x, y, x + 2 + float(random() % 6), y + 2 + float(random() % 6)})
      pairs.rects.push_back(value);
    if (i % 2) pairs.weights.push_back(0.5f + float(random() % 1000) / 2000);
  }
  return rect_models::dbfSet(pairs);
}

// The response that this share of the windows stays below.
float quantileOf(const std::string& stage, const kim_IntImage& integral, float share) {
  const kbs_ObjectRef feature = objectFrom(stage);
  kbs_FloatArr responses;
  for (int32_t y = 0; y < integral.height() - 48; y += 7)
    for (int32_t x = 0; x < integral.width() - 48; x += 7)
      responses.append(feature.as<krf_Feature>().evaluate(integral, x, y, 1.5f));
  return responses.quantile(share);
}

const krf_ScanFeature& cascade() {
  static const kbs_ObjectRef made = [] {
    kim_IntImage integral;
    krf_integralImage(picture(640, 480), integral);
    std::mt19937 random(2);
    std::vector<std::string> stages;
    std::vector<float> thresholds;
    for (int32_t i = 0; i < 12; ++i) {
      stages.push_back(randomStage(8 + 14 * i, random));
      thresholds.push_back(quantileOf(stages.back(), integral, i == 0 ? 0.9f : 0.7f));
    }
    return objectFrom(rect_models::cascade(stages, thresholds));
  }();
  return made.as<krf_ScanFeature>();
}

// Hides the cascade's way of scoring a row at once.
class WindowByWindow : public krf_ScanFeature {
 public:
  const kge_Cluster2D& refCluster() const override { return inner_.refCluster(); }
  const krf_ScanParam& scanParam() const override { return inner_.scanParam(); }
  int32_t patchWidth() const override { return inner_.patchWidth(); }
  int32_t patchHeight() const override { return inner_.patchHeight(); }
  using krf_Feature::evaluate;
  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale) const override {
    return inner_.evaluate(integral, x, y, scale);
  }

 private:
  const krf_ScanFeature& inner_ = cascade();
};

void scan(benchmark::State& state, const krf_ScanFeature& feature) {
  const kim_ByteImage image = picture(int32_t(state.range(0)), int32_t(state.range(0)) * 3 / 4);
  krf_ScanParam param = feature.scanParam();
  param.maxRefDistance = 10000;
  kim_IntImage integral;
  kts_Float3DVecArr windows;
  kbs_FloatArr scores;
  for (auto _ : state) {
    krf_integralImage(image, integral);
    benchmark::DoNotOptimize(krf_scan(integral, feature, param, windows, scores, 0.25f, false));
  }
  state.SetItemsProcessed(state.iterations() * image.size());
  state.counters["found"] = windows.size();
}

void row_by_row(benchmark::State& state) { scan(state, cascade()); }
void window_by_window(benchmark::State& state) { scan(state, WindowByWindow()); }

BENCHMARK(row_by_row)->Arg(640)->Arg(1280)->Unit(benchmark::kMillisecond);
BENCHMARK(window_by_window)->Arg(640)->Unit(benchmark::kMillisecond);

}  // namespace
