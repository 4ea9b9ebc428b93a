// A coarse grid over the search area, and from its best corner uphill, pixel by pixel.
#include "rectfeature/landmark/local_search.h"

#include "rectfeature/feature/window.h"

namespace {

// A round moves the best corner by at most one pixel along each axis, so the climb ends within 25
// pixels of where it began.
constexpr int32_t maxClimbRounds = 25;

struct Best {
  int32_t x = 0;
  int32_t y = 0;
  float score = -1;

  // Only a higher score replaces the best, so the first of several equal windows stays, and a
  // score of -1 or NaN is not taken.
  void offer(int32_t otherX, int32_t otherY, float otherScore) {
    if (otherScore > score) *this = {otherX, otherY, otherScore};
  }
};

struct Axis {
  int32_t begin, end, step;
};

// Turns a range of centres into a range of window corners. With centre 100, range 10 and a window
// side of 24, corners run from 100 - 10 - 12 = 78 to 98. A step that rounds to 0 becomes 1, so
// that the grid advances.
std::optional<Axis> searchAxis(float centre, float range, float step, int32_t windowSide) {
  if (!krf_isPixelLength(range) || !krf_isPixelLength(step)) return std::nullopt;
  const float reach = float(krt_roundToInt32(range));
  const float halfSide = float(windowSide >> 1);
  const float begin = centre - reach - halfSide;
  const float end = reach + centre - halfSide;
  if (!krf_isPixelLength(begin) || !krf_isPixelLength(end)) return std::nullopt;
  return Axis{krt_toInt32(begin), krt_toInt32(end), std::max(krt_roundToInt32(step), 1)};
}

std::optional<krf_CornerGrid> searchGrid(const kim_IntImage& integral, const krf_Feature& feature,
                                         const kts_Float3DVec& centre, const kts_Float2DVec& range,
                                         const kts_Float2DVec& step) {
  const float scale = centre.z;
  const std::optional<krf_WindowSize> size = krf_windowSize(feature, scale);
  if (!size) return std::nullopt;
  // Range and step are in pixels of the patch: at scale 2 a range of 5 reaches 10 pixels in the
  // image.
  const auto x = searchAxis(centre.x, scale * range.x, scale * step.x, size->width);
  const auto y = searchAxis(centre.y, scale * range.y, scale * step.y, size->height);
  if (!x || !y) return std::nullopt;
  const krf_CornerGrid grid = {x->begin, y->begin, x->end, y->end, x->step, y->step};
  return grid.clippedTo(krf_cornersInside(integral, *size));
}

void climb(const kim_IntImage& integral, const krf_Feature& feature, const krf_CornerGrid& bounds,
           float scale, Best& best) {
  for (int32_t round = 0; round < maxClimbRounds; ++round) {
    // The neighbours are those of the corner at the start of the round, even if `best` moves
    // meanwhile. Offers can only raise the score, so an unchanged one means that no neighbour was
    // better.
    const Best start = best;
    const krf_CornerGrid around =
        krf_CornerGrid{start.x - 1, start.y - 1, start.x + 2, start.y + 2}.clippedTo(bounds);
    for (int32_t y = around.top; y < around.bottom; ++y)
      for (int32_t x = around.left; x < around.right; ++x)
        if (x != start.x || y != start.y) best.offer(x, y, feature.evaluate(integral, x, y, scale));
    if (best.score == start.score) return;
  }
}

}  // namespace

kts_Float3DVec krf_localSearch(const kim_IntImage& integral, const krf_Feature& feature,
                               const kts_Float3DVec& centre, const kts_Float2DVec& range,
                               const kts_Float2DVec& step, float* bestScore) {
  const float scale = centre.z;
  Best best;
  const std::optional<krf_CornerGrid> grid = searchGrid(integral, feature, centre, range, step);
  if (grid) {
    krf_scoreGrid(integral, feature, *grid, scale, std::nullopt,
                  [&](int32_t x, int32_t y, float score) { best.offer(x, y, score); });
    // With a step of 1 on both axes the grid has already tried each corner, and climbing could
    // find nothing new.
    if (grid->stepX != 1 || grid->stepY != 1) climb(integral, feature, *grid, scale, best);
  }
  if (bestScore) *bestScore = best.score;
  if (!grid) return centre;
  // From the corner back to the centre: corner 80, scale 2 and a patch width of 24 give 80 + 24 =
  // 104.
  return {float(best.x + 0.5 * scale * feature.patchWidth()),
          float(best.y + 0.5 * scale * feature.patchHeight()), scale};
}
