/*
 * Slides a window over a bit image and rates features on it. The words of the current row are
 * loaded once into a buffer indexed by image column, so a step to the right only moves a pointer,
 * while a new row, region or image needs loadColumnWords again. The public walk goes window by
 * window through `next`; rateAll and bestWindow use rateRow to rate a row of windows in one call
 * and nextRow to go down, and visit the same positions.
 */
#include "bitfeature/scan/bit_cursor.h"

#include <algorithm>

#include "bitfeature/feature/cascade.h"
#include "detector/scan_region.h"

void qbf_BitCursor::build(const kts_Int2DVec& size, const qbf_BitImage::RowSource& rows,
                          const qbf_BitParam& param, const kts_Int2DVec& border) {
  image_.build(size, rows, param, border);
  // Loads never write beyond the image width, so the extra entries stay 0 for windows that reach
  // past the right edge.
  words_.assign(size_t(image_.width()) + qbf_MAX_COLUMNS + qbf_MAX_LANES, 0);
  setRegion(wholeImage());
}

void qbf_BitCursor::clear() {
  image_ = {};
  words_.assign(qbf_MAX_COLUMNS + qbf_MAX_LANES, 0);
  setRegion(wholeImage());
}

void qbf_BitCursor::setRegion(const kts_IntRect& rect) {
  region_ = qde_clippedRegion(rect, image_.width(), image_.height());
  position_ = region_.vecMin;
  loadColumnWords();
}

// A feature may be wider than the window, and must not meet the words of an earlier row.
void qbf_BitCursor::loadColumnWords() {
  const int32_t beyond = std::min(qbf_MAX_COLUMNS, image_.width() - region_.vecMax.x);
  image_.loadColumnWords(position_.y, region_.vecMin.x, region_.vecMax.x + beyond, words_.data());
}

void qbf_BitCursor::rewind() { moveTo(region_.vecMin); }

void qbf_BitCursor::moveTo(const kts_Int2DVec& position) {
  const bool sameRow = position.y == position_.y;
  position_ = position;
  if (!sameRow) loadColumnWords();
}

bool qbf_BitCursor::next(const kts_Int2DVec& patch, int32_t stride) {
  krt_require(stride > 0);
  // With a region 20 wide and a patch of 10, x = 8 still steps to 9, but from 9 only 1 column is
  // left and the row ends.
  if (stride >= region_.vecMax.x - position_.x - patch.x) return nextRow(patch.y, stride);
  position_.x += stride;
  return true;
}

bool qbf_BitCursor::nextRow(int32_t patchHeight, int32_t stride) {
  if (stride >= region_.vecMax.y - position_.y - patchHeight) return false;
  moveTo({region_.vecMin.x, position_.y + stride});
  return true;
}

std::span<const float> qbf_BitCursor::rateRow(const qbf_Feature& feature, int32_t patchWidth,
                                              int32_t stride, int32_t stageLimit) {
  // Counts the starts that `next` would visit: 20 - 10 = 10, x = 0 to 9. A patch too large for the
  // region still gets one window.
  qbf_Windows windows = {columnWords(), std::max(region_.width() - patchWidth, 1)};
  if (stride > 1) {
    gridColumns_.clear();
    // The 64-bit x cannot overflow when a large stride is added to the last column.
    for (int64_t x = 0; x < windows.count; x += stride) gridColumns_.push_back(int32_t(x));
    windows = gridWindows_.gather(windows, gridColumns_, feature.columnsRead());
  }
  activities_.resize(size_t(windows.count));
  // A feature without stages ignores the limit and is rated as a whole.
  const auto* staged = stageLimit == allStages ? nullptr : qbf_StagedFeature::of(feature);
  if (staged)
    staged->activities(windows, stageLimit, activities_.data());
  else
    feature.activities(windows, activities_.data());
  return activities_;
}

qbf_BestWindow qbf_BitCursor::bestWindow(const qbf_Feature& feature, const kts_Int2DVec& patch) {
  qbf_BestWindow best = {region_.vecMin};
  rateAll(feature, patch, 1, allStages,
          [&](const kts_Int2DVec& position, float activity) { best.offer(position, activity); });
  return best;
}
