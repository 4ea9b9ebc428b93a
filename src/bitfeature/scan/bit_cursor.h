// A window that moves over a region of a bit image, with the column words of its row.
//
// Positions are upper left corners. A walk starts at the region's corner even if the window is too
// large for the region, and never reaches the last column or row in which it would just fit.
#pragma once

#include <limits>

#include "bitfeature/feature/feature.h"
#include "bitfeature/scan/bit_image.h"

// The first of the strongest windows that were offered. NaN never wins.
struct qbf_BestWindow {
  kts_Int2DVec position;
  float activity = std::numeric_limits<float>::lowest();

  void offer(const kts_Int2DVec& at, float offered) {
    if (offered > activity) *this = {at, offered};
  }
};

class qbf_BitCursor {
 public:
  // As qbf_BitImage::build; the region becomes the whole image.
  void build(const kts_Int2DVec& size, const qbf_BitImage::RowSource& rows,
             const qbf_BitParam& param, const kts_Int2DVec& border);
  void clear();  // The image and the region become empty.
  const qbf_BitImage& image() const { return image_; }

  // The rectangle is clipped to the image, and the window goes to its corner.
  void setRegion(const kts_IntRect& rect);
  const kts_IntRect& region() const { return region_; }
  kts_IntRect wholeImage() const { return {0, 0, image_.width(), image_.height()}; }

  void rewind();
  void moveTo(const kts_Int2DVec& position);  // which must lie in the region
  // Row by row. False at the end, where the window stays. `patch` is its size, 0 or more.
  bool next(const kts_Int2DVec& patch, int32_t stride);
  const kts_Int2DVec& position() const { return position_; }
  // Any feature may read them: the columns to the right of the image are 0.
  const uint32_t* columnWords() const { return words_.data() + position_.x; }

  // The walk of `next` from the region's corner on, for a row of windows at a time. It calls
  // visit(position, activity) for each. A cascade runs no more than `stageLimit` of its stages.
  template <class Visit>
  void rateAll(const qbf_Feature& feature, const kts_Int2DVec& patch, int32_t stride,
               int32_t stageLimit, const Visit& visit) {
    rewind();
    do {
      int32_t column = 0;
      for (const float activity : rateRow(feature, patch.x, stride, stageLimit))
        visit(kts_Int2DVec(position_.x + stride * column++, position_.y), activity);
    } while (nextRow(patch.y, stride));
  }
  // The region's corner when no window wins.
  qbf_BestWindow bestWindow(const qbf_Feature& feature, const kts_Int2DVec& patch);

  static constexpr int32_t allStages = INT32_MAX;

 private:
  void loadColumnWords();
  bool nextRow(int32_t patchHeight, int32_t stride);
  std::span<const float> rateRow(const qbf_Feature& feature, int32_t patchWidth, int32_t stride,
                                 int32_t stageLimit);

  qbf_BitImage image_;
  kts_IntRect region_;
  kts_Int2DVec position_;
  std::vector<uint32_t> words_;

  std::vector<float> activities_;
  std::vector<int32_t> gridColumns_;
  qbf_WindowBuffer gridWindows_;
};
