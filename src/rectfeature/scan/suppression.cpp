// Every window meets all that stand behind it, and the last one fills the gap of a loser. A window
// that has lost goes on removing weaker ones until its turn is over, so the result is not that of
// the detectors' strongest-first suppression.
#include "rectfeature/scan/suppression.h"

#include "detector/window_overlap.h"

namespace {

template <class... Extra>
int32_t suppress(const qde_OverlapTest& overlap, kts_Float3DVecArr& windows, kbs_FloatArr& scores,
                 Extra&... extra) {
  int32_t count = windows.size();
  krt_require(scores.size() >= count && (... && (extra.size() >= count)));
  const auto remove = [&](int32_t index) {
    --count;
    windows[index] = windows[count];
    scores[index] = scores[count];
    ((extra[index] = extra[count]), ...);
  };

  for (int32_t current = 0; current < count;) {
    const kts_Float3DVec window = windows[current];
    bool beaten = false;
    for (int32_t other = count - 1; other > current; --other) {
      if (!overlap(window, windows[other])) continue;
      if (scores[current] > scores[other])
        remove(other);
      else
        beaten = true;
    }
    if (beaten)
      remove(current);
    else
      ++current;
  }
  windows.resize(count);
  scores.resize(count);
  (extra.resize(count), ...);
  return count;
}

}  // namespace

int32_t krf_suppressOverlaps(float threshold, int32_t patchWidth, int32_t patchHeight,
                             kts_Float3DVecArr& windows, kbs_FloatArr& scores) {
  return suppress({threshold, patchWidth, patchHeight}, windows, scores);
}

int32_t krf_suppressOverlapsLabelled(float threshold, int32_t patchWidth, int32_t patchHeight,
                                     kts_Float3DVecArr& windows, kbs_FloatArr& scores,
                                     kbs_IntArr& labels) {
  return suppress({threshold, patchWidth, patchHeight}, windows, scores, labels);
}

int32_t krf_suppressOverlapsPaired(float threshold, int32_t patchWidth, int32_t patchHeight,
                                   kts_Float3DVecArr& windows, kbs_FloatArr& scores,
                                   kbs_FloatArr& values) {
  return suppress({threshold, patchWidth, patchHeight}, windows, scores, values);
}
