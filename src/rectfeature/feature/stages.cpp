/*
 * Scores windows by asking features in order, each against its threshold, and stops at the first
 * that falls short. evaluate does this for one window, evaluateRow for a row of them, where failed
 * windows drop out stage by stage. Both scale the summed margins by toScore_, which depends on the
 * number of stages, so append and fields refresh it after they change the features.
 */
#include "rectfeature/feature/stages.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "image/float_image.h"
#include "kernel/basic/field_io.h"
#include "kernel/runtime/convert.h"
#include "rectfeature/feature/open_windows.h"

void krf_Stages::append(const krf_Feature& feature, float threshold) {
  // Reading accepts more thresholds than features. The surplus has to go first, or the new
  // threshold would not get the index of the new feature.
  thresholds_.resize(count());
  thresholds_.append(threshold);
  features_.appendEmpty().setClone(feature);
  updateScale();
}

void krf_Stages::clear() {
  features_.clear();
  thresholds_.clearArr();
}

void krf_Stages::updateScale() { toScore_ = {count() > 0 ? float(1.0 / count()) : 0}; }

float krf_Stages::evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                           std::optional<int32_t> mirrorMode) const {
  if (count() == 0) return 1;
  return qde_stagedScore(count(), toScore_, [&](int32_t stage) {
    const float response = mirrorMode ? feature(stage).evaluate(integral, x, y, scale, *mirrorMode)
                                      : feature(stage).evaluate(integral, x, y, scale);
    return response - threshold(stage);
  });
}

// The sums of qde_stagedScore, for all windows side by side.
void krf_Stages::evaluateRow(const kim_IntImage& integral, const krf_WindowRow& row,
                             float* scores) const {
  if (count() == 0) return void(std::fill_n(scores, row.xs.size(), 1.0f));
  const float stages = float(count());
  const qde_MultiplyByInverse toScore = toScore_;
  // Sums start at minus the stage count. With 4 stages and margins of 0.5 and then -0.25, the
  // window fails with a sum of -3.75; one that passes all stages gets the 4 added back in finish.
  krf_OpenWindows open(row.xs, -stages, scores);
  float responses[krf_WindowRow::maxWindows];
  for (int32_t stage = 0; stage < count() && !open.empty(); ++stage) {
    feature(stage).evaluateRow(integral, {open.xs(), row.y, row.scale, row.mirrorMode}, responses);
    const float needed = threshold(stage);
    open.passStage([&](size_t i, float sum) {
      const float margin = responses[i] - needed;
      // A margin of exactly 0 passes, and so does NaN.
      return krf_OpenWindows::Verdict{sum + margin, !(margin < 0), toScore(sum + margin)};
    });
  }
  open.finish([&](float sum) { return toScore(sum + stages); });
}

void krf_Stages::draw(int32_t patchWidth, int32_t patchHeight, kim_FloatImage& out) const {
  // 10 stages give 3 + 1 = 4 columns and 3 rows. The added 1 also keeps the division below valid
  // when there are no stages.
  const int32_t columns = krt_toInt32(std::sqrt(double(count()))) + 1;
  const int32_t rows = (count() + columns - 1) / columns;
  const int64_t gap = std::max(patchWidth / 8, 1);
  const int64_t cellWidth = patchWidth + gap;
  const int64_t cellHeight = patchHeight + gap;
  krt_require(std::in_range<int32_t>(columns * cellWidth) &&
              std::in_range<int32_t>(rows * cellHeight));
  out.setSize(int32_t(columns * cellWidth), int32_t(rows * cellHeight));
  out.fill(0);

  kim_FloatImage cell;
  for (int32_t stage = 0; stage < count(); ++stage) {
    feature(stage).draw(cell);
    out.copy(int32_t(stage % columns * cellWidth), int32_t(stage / columns * cellHeight), cell);
  }
}

void krf_Stages::fields(kbs_FieldIo& io, const char* featuresLabel, const char* thresholdsLabel) {
  io(featuresLabel, features_);
  io(thresholdsLabel, thresholds_);
  if (!io.reading()) return;
  // feature() casts without a check of its own and relies on this one.
  krt_require(features_.countOfKind(krf_Feature::descriptor()) == count());
  krt_require(thresholds_.size() >= count());
  updateScale();
}
