// The scales of a scan are the feature's own smallest one times the powers of its step factor, as
// far as they lie in the caller's range. The grid widens with the scale, so the windows of all
// scales together are a fixed multiple of the pixels.
#include "rectfeature/scan/scan.h"

#include <cfloat>

#include "detector/pose_geometry.h"
#include "rectfeature/feature/window.h"
#include "rectfeature/scan/suppression.h"

namespace {

struct Scales {
  float first = 1;
  float end = 1;  // not scanned itself
  float factor = 0;

  float after(float scale) const {
    const float next = scale * factor;
    krt_require(next > scale);  // A denormal scale may be rounded back to itself.
    return next;
  }
};

Scales scalesToScan(const krf_ScanFeature& feature, const krf_ScanParam& wanted,
                    float refDistance) {
  if (!(refDistance > 0)) return {};
  const krf_ScanParam& own = feature.scanParam();
  const float smallest = wanted.minRefDistance / refDistance;
  Scales scales = {own.minRefDistance / refDistance, wanted.maxRefDistance / refDistance,
                   own.scaleStepFactor};
  if (smallest > scales.first || scales.end > scales.first)
    krt_require(scales.factor > 1 && scales.first > 0);
  while (smallest > scales.first) scales.first = scales.after(scales.first);
  // The range may lie between two scales. One that is far below all of them gets nothing.
  if (scales.first > 0 && scales.first >= scales.end && scales.first <= scales.end * scales.factor)
    scales.end = scales.after(scales.first);
  return scales;
}

template <class Array>
void emptyForAppending(Array& array) {
  array.setExactSize(false);
  array.setSize(0);
}

bool hasRefDistance(const krf_Feature& feature) { return feature.refCluster().size() >= 2; }

class WindowScan {
 public:
  struct Results {
    kts_Float3DVecArr& windows;
    kbs_FloatArr& scores;
    kbs_IntArr* modes;  // the windows' mirror modes; null in the plain scan

    void clear() const {
      emptyForAppending(windows);
      emptyForAppending(scores);
      if (modes) emptyForAppending(*modes);
    }
  };

  WindowScan(const kim_IntImage& integral, const krf_ScanFeature& feature,
             const krf_ScanParam& param, const Results& results)
      : integral_(integral),
        feature_(feature),
        results_(results),
        gridBase_(param.refGridBase),
        refDistance_(float((feature.refCluster()[1] - feature.refCluster()[0]).norm())),
        scales_(scalesToScan(feature, param, refDistance_)) {}

  void scanAllScales(int32_t mirrorMode) {
    for (float scale = scales_.first; scales_.end > scale; scale = scales_.after(scale)) {
      const std::optional<krf_WindowSize> size = krf_windowSize(feature_, scale);
      const std::optional<int32_t> step = gridStep(scale);
      if (!size || !step || size->width > integral_.width() || size->height > integral_.height())
        return;
      krf_CornerGrid grid = krf_cornersInside(integral_, size->inMirrorMode(mirrorMode));
      grid.stepX = grid.stepY = std::max(*step, 1);
      scoreGrid(grid, scale, mirrorMode, [this](const Window& window) {
        if (window.score > 0)
          append(window);
        else
          keepIfBest(window);
      });
    }
  }

  // The answer of a scan that found nothing.
  int32_t appendBestGuess(bool denseSearch) {
    if (denseSearch) searchAround(best_);
    append(best_);
    return 1;
  }

 private:
  struct Window {
    int32_t x = 0;
    int32_t y = 0;
    float scale = 1;
    int32_t mirrorMode = 0;
    float score = -FLT_MAX;
  };

  std::optional<int32_t> gridStep(float scale) const {
    const float step = scale * gridBase_ * refDistance_;
    if (!krf_isPixelLength(step)) return std::nullopt;
    return krt_roundToInt32(step);
  }

  template <class Visit>
  void scoreGrid(const krf_CornerGrid& grid, float scale, int32_t mirrorMode, Visit visit) const {
    // The plain scan also serves features that can't be evaluated in a mirror mode.
    const auto mode = results_.modes ? std::optional(mirrorMode) : std::nullopt;
    krf_scoreGrid(integral_, feature_, grid, scale, mode, [&](int32_t x, int32_t y, float score) {
      visit(Window{x, y, scale, mirrorMode, score});
    });
  }

  void searchAround(const Window centre) {
    const std::optional<int32_t> step = gridStep(centre.scale);
    const std::optional<krf_WindowSize> size = krf_windowSize(feature_, centre.scale);
    if (!size || !step || *step <= 0) return;
    const krf_CornerGrid around = {centre.x - *step, centre.y - *step, centre.x + *step,
                                   centre.y + *step};
    const krf_CornerGrid inside =
        krf_cornersInside(integral_, size->inMirrorMode(centre.mirrorMode));
    scoreGrid(around.clippedTo(inside), centre.scale, centre.mirrorMode,
              [this](const Window& window) { keepIfBest(window); });
  }

  void keepIfBest(const Window& window) {
    if (window.score > best_.score) best_ = window;
  }

  void append(const Window& window) const {
    results_.windows.append({float(window.x), float(window.y), window.scale});
    results_.scores.append(window.score);
    if (results_.modes) results_.modes->append(window.mirrorMode);
  }

  const kim_IntImage& integral_;
  const krf_ScanFeature& feature_;
  const Results results_;
  const float gridBase_;
  const float refDistance_;
  const Scales scales_;
  Window best_;
};

}  // namespace

int32_t krf_scan(const kim_IntImage& integral, const krf_ScanFeature& feature,
                 const krf_ScanParam& param, kts_Float3DVecArr& windows, kbs_FloatArr& scores,
                 float overlapThreshold, bool denseSearch) {
  const WindowScan::Results results = {windows, scores, nullptr};
  results.clear();
  if (!hasRefDistance(feature)) return 0;

  WindowScan scan(integral, feature, param, results);
  scan.scanAllScales(0);
  if (windows.size() == 0) return scan.appendBestGuess(denseSearch);
  if (overlapThreshold < 1)
    krf_suppressOverlaps(overlapThreshold, feature.patchWidth(), feature.patchHeight(), windows,
                         scores);
  return windows.size();
}

int32_t krf_scanMirrored(const kim_IntImage& integral, const krf_ScanFeature& feature,
                         const krf_ScanParam& param, const kbs_IntArr& mirrorModes,
                         kts_Float3DVecArr& windows, kbs_FloatArr& scores, kbs_IntArr& windowModes,
                         float overlapThreshold, bool denseSearch) {
  const WindowScan::Results results = {windows, scores, &windowModes};
  results.clear();
  if (!hasRefDistance(feature)) return 0;

  WindowScan scan(integral, feature, param, results);
  for (const int32_t mirrorMode : mirrorModes) scan.scanAllScales(mirrorMode);
  if (windows.size() == 0) return scan.appendBestGuess(denseSearch);
  if (overlapThreshold < 1)
    krf_suppressOverlapsLabelled(overlapThreshold, feature.patchWidth(), feature.patchHeight(),
                                 windows, scores, windowModes);
  return windows.size();
}

kts_Float3DVec krf_windowCentre(const kts_Float3DVec& corner, int32_t patchWidth,
                                int32_t patchHeight) {
  return qde_windowCentre(corner, patchWidth, patchHeight);
}

kts_Float3DVec krf_windowCorner(const kts_Float3DVec& centre, int32_t patchWidth,
                                int32_t patchHeight) {
  return qde_windowCorner(centre, patchWidth, patchHeight);
}
