// runningSum and meanStageMargin of qpf_RectFeature for a run of windows.
#include "patchfeature/feature/rect_feature.h"
#include "patchfeature/feature/window_lanes.h"

// One pointer runs on through all rectangles, so work_->rects has to hold them weak by weak:
// counts 2 and 3 take rectangles 0 to 1, then 2 to 4.
template <class Run>
KRT_INLINE void qpf_RectFeature::sumInLanes(Run& run) const {
  using Floats = typename Run::Floats;
  const PlacedRect* rect = work_->rects.data();
  Floats sums{};
  for (int32_t weak = 0; weak < cntArr.size(); ++weak) {
    Floats responses{};
    for (const PlacedRect* end = rect + cntArr[weak]; rect != end; ++rect) {
      const auto pixels =
          run.rectSums(rect->upperLeft, rect->upperRight, rect->lowerLeft, rect->lowerRight);
      responses += __builtin_convertvector(pixels, Floats) * rect->weight * run.invDevs;
    }
    const auto bins = Run::roundedToWords(responses - thrArr[weak]);
    sums += Run::template lookUp<Floats>(table(weak), tblSize, bins);
  }
  run.accept(sums);
}

template <class Run>
KRT_INLINE void qpf_RectFeature::stagesInLanes(Run& run) const {
  using Floats = typename Run::Floats;
  const PlacedRect* rect = work_->rects.data();
  const int32_t stageCount = int32_t(work_->stages.size());
  Floats sums{};
  Floats margins{};
  for (int32_t s = 0, weak = 0; s < stageCount; ++s) {
    const Stage stage = work_->stages[size_t(s)];
    // weak carries on from the stage before, and stage.end counts from the start of the cascade:
    // ends 3 and 8 run 0 to 2, then 3 to 7.
    for (; weak < stage.end; ++weak) {
      Floats responses{};
      for (const PlacedRect* end = rect + cntArr[weak]; rect != end; ++rect) {
        const auto pixels = typename Run::Ints(
            run.rectSums(rect->upperLeft, rect->upperRight, rect->lowerLeft, rect->lowerRight));
        responses += __builtin_convertvector(pixels, Floats) * rect->weight;
      }
      const auto bins = Run::roundedToWords(responses * run.invDevs - thrArr[weak]);
      sums += Run::template lookUp<Floats>(table(weak), tblSize, bins);
    }
    if (!run.reject(sums < stage.threshold, s)) return;
    // sums is not reset between stages. Sums of 1.5 and 2.75 against thresholds 1 and 2 add
    // margins 0.5 and 0.75, and accept gets 1.25 / 2 = 0.625.
    margins += sums - stage.threshold;
  }
  run.accept(margins / float(stageCount));
}

void qpf_RectFeature::integralActivities(const qpf_WindowRow& row, float* activities) const {
  if (cntArr.size() == 0 || row.count < qpf_MIN_WINDOWS_FOR_LANES)
    return qpf_Feature::integralActivities(row, activities);
  // The lane loops read work_ and are given no stride, so placedFor has to come first. Choosing by
  // stages also keeps stagesInLanes from dividing by 0.
  if (placedFor(row.stride).stages.empty())
    qpf_judgeInLanes(row, activities, [this](auto& run) KRT_INLINE_LAMBDA { sumInLanes(run); });
  else
    qpf_judgeInLanes(row, activities, [this](auto& run) KRT_INLINE_LAMBDA { stagesInLanes(run); });
}
