// runningSum and meanStageMargin of qpf_RectFeature for a row of windows.
#include "patchfeature/feature/rect_feature.h"
#include "patchfeature/feature/window_lanes.h"

template <class L, class Survivors>
KRT_INLINE void qpf_RectFeature::sumInLanes(Survivors& windows) const {
  using Floats = typename L::Floats;
  windows.runStage(0, [&](auto& group) KRT_INLINE_LAMBDA {
    const PlacedRect* rect = work_->rects.data();
    for (int32_t weak = 0; weak < cntArr.size(); ++weak) {
      Floats responses{};
      for (const PlacedRect* end = rect + cntArr[weak]; rect != end; ++rect) {
        const auto pixels =
            group.rectSums(rect->upperLeft, rect->upperRight, rect->lowerLeft, rect->lowerRight);
        responses += __builtin_convertvector(pixels, Floats) * rect->weight * group.invDevs;
      }
      const auto bins = qpf_roundedToWords<L>(responses - thrArr[weak]);
      group.margins += qpf_lookUp<Floats>(table(weak), tblSize, bins);
    }
    return typename L::Ints{};
  });
  windows.template accept<float>([](float sum) { return sum; });
}

template <class L, class Survivors>
KRT_INLINE void qpf_RectFeature::stagesInLanes(Survivors& windows) const {
  using Floats = typename L::Floats;
  const int32_t stageCount = int32_t(work_->stages.size());
  const PlacedRect* rect = work_->rects.data();
  int32_t firstWeak = 0;
  for (int32_t s = 0; s < stageCount && windows.any(); ++s) {
    const Stage stage = work_->stages[size_t(s)];
    windows.runStage(s, [&, firstRect = rect](auto& group) KRT_INLINE_LAMBDA {
      rect = firstRect;
      for (int32_t weak = firstWeak; weak < stage.end; ++weak) {
        Floats responses{};
        for (const PlacedRect* end = rect + cntArr[weak]; rect != end; ++rect) {
          const auto pixels = typename L::Ints(
              group.rectSums(rect->upperLeft, rect->upperRight, rect->lowerLeft, rect->lowerRight));
          responses += __builtin_convertvector(pixels, Floats) * rect->weight;
        }
        const auto bins = qpf_roundedToWords<L>(responses * group.invDevs - thrArr[weak]);
        group.sums += qpf_lookUp<Floats>(table(weak), tblSize, bins);
      }
      group.margins += group.sums - stage.threshold;
      return group.sums < stage.threshold;
    });
    firstWeak = stage.end;
  }
  windows.template accept<float>([&](float margins) { return margins / float(stageCount); });
}

void qpf_RectFeature::integralActivities(const qpf_WindowRow& row, float* activities) const {
  if (cntArr.size() == 0) return qpf_Feature::integralActivities(row, activities);
  const bool staged = !placedFor(row.stride).stages.empty();
  qpf_judgeInLanes<float>(row, activities,
                          [this, staged]<class L>(L, auto& windows) KRT_INLINE_LAMBDA {
                            staged ? stagesInLanes<L>(windows) : sumInLanes<L>(windows);
                          });
}
