// integralActivity of qpf_CompactRectFeature for a row of windows.
#include "patchfeature/feature/compact_rect_feature.h"
#include "patchfeature/feature/window_lanes.h"

template <class L, class Survivors>
KRT_INLINE void qpf_CompactRectFeature::stagesInLanes(Survivors& windows, int32_t stride) const {
  using Bits = typename L::Bits;
  using Ints = typename L::Ints;
  const int32_t stageCount = data[STAGE_COUNT];
  const int16_t* word = data.data() + FIRST_STAGE;
  for (int32_t stage = 0; stage < stageCount && windows.any(); ++stage) {
    windows.runStage(stage, [&, firstWord = word](auto& group) KRT_INLINE_LAMBDA {
      const auto factors = Bits(qpf_roundedToWords<L>(float(data[FACTOR_SCALE]) * group.invDevs));
      word = firstWord;
      for (int32_t weak = *word++; weak > 0; --weak) {
        Bits responses{};
        for (int32_t rects = *word++; rects > 0; --rects, word += RECT_WORDS) {
          const int32_t top = word[Y] * stride + word[X];
          const int32_t bottom = top + word[HEIGHT] * stride;
          responses += group.rectSums(top, top + word[WIDTH], bottom, bottom + word[WIDTH]) *
                       uint32_t(word[WEIGHT]);
        }
        const Ints bins = Ints(responses * factors - uint32_t(*word++ * factorUnit)) >> binShift;
        group.sums += Bits(qpf_lookUp<Ints>(word, tblSize, bins));
        word += tblSize;
      }
      group.margins += group.sums;
      return Ints(group.sums) < 0;
    });
  }
  windows.template accept<int32_t>(
      [&](int32_t margins) { return float(margins / stageCount) * actAdjust; });
}

void qpf_CompactRectFeature::integralActivities(const qpf_WindowRow& row, float* activities) const {
  if (data.size() == 0) return qpf_Feature::integralActivities(row, activities);
  qpf_judgeInLanes<uint32_t>(row, activities,
                             [this, stride = row.stride]<class L>(L, auto& windows)
                                 KRT_INLINE_LAMBDA { stagesInLanes<L>(windows, stride); });
}
