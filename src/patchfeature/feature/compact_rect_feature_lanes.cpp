// integralActivity of qpf_CompactRectFeature for a run of windows.
#include "patchfeature/feature/compact_rect_feature.h"
#include "patchfeature/feature/window_lanes.h"

template <class Run>
KRT_INLINE void qpf_CompactRectFeature::stagesInLanes(Run& run, int32_t stride) const {
  using Bits = typename Run::Bits;
  using Ints = typename Run::Ints;
  // The factor is rounded once for each window, and all its weak classifiers share the result.
  const auto factors = Bits(Run::roundedToWords(float(data[FACTOR_SCALE]) * run.invDevs));
  const int32_t stageCount = data[STAGE_COUNT];
  // One cursor serves the whole run, so each part must move `word` by exactly its own length, or
  // everything behind it is misread.
  const int16_t* word = data.data() + FIRST_STAGE;
  Bits sums{};
  Bits margins{};
  for (int32_t stage = 0; stage < stageCount; ++stage) {
    for (int32_t weak = *word++; weak > 0; --weak) {
      Bits responses{};
      for (int32_t rects = *word++; rects > 0; --rects, word += RECT_WORDS) {
        const int32_t top = word[Y] * stride + word[X];
        const int32_t bottom = top + word[HEIGHT] * stride;
        responses += run.rectSums(top, top + word[WIDTH], bottom, bottom + word[WIDTH]) *
                     uint32_t(word[WEIGHT]);
      }
      // A response of 3072 at a factor of 16384, less an offset word of 1024, gives 2048 * 16384,
      // and the shift leaves bin 2.
      const Ints bins = Ints(responses * factors - uint32_t(*word++ * factorUnit)) >> binShift;
      sums += Bits(Run::template lookUp<Ints>(word, tblSize, bins));
      word += tblSize;
    }
    if (!run.reject(Ints(sums) < 0, stage)) return;
    margins += sums;
  }
  // The mean is cut to a whole number before it is scaled: margins of 7 over 2 stages count as 3.
  run.accept(__builtin_convertvector(Ints(margins) / stageCount, typename Run::Floats) * actAdjust);
}

void qpf_CompactRectFeature::integralActivities(const qpf_WindowRow& row, float* activities) const {
  // stagesInLanes reads `data` from its first word on, so an empty model has to leave here.
  if (data.size() == 0 || row.count < qpf_MIN_WINDOWS_FOR_LANES)
    return qpf_Feature::integralActivities(row, activities);
  qpf_judgeInLanes(row, activities, [this, stride = row.stride](auto& run) KRT_INLINE_LAMBDA {
    stagesInLanes(run, stride);
  });
}
