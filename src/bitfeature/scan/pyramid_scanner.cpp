/*
 * Walks up the scales of an image pyramid and keeps the bit image in step with the current scale
 * and radii. `init` loads the picture, sets the scale limit and enters the first scale; it has to
 * run before the other calls that use a scale. nextScale and setScale only go up, and each change
 * passes through enterScale, which rebuilds the bits. Positions count in the bit image with its
 * border, while windowAt and nearestPosition convert to and from picture pixels.
 */
#include "bitfeature/scan/pyramid_scanner.h"

#include <algorithm>

#include "bitfeature/scan/pre_filter.h"
#include "detector/greedy_suppression.h"
#include "kernel/basic/field_io.h"
#include "kernel/basic/int_utils.h"
#include "kernel/runtime/convert.h"

namespace {

// The scale at which the side shrinks to one sample more than the patch, or to minSide if that is
// larger. A side of 480 with a patch of 23 gives 480 / 24 = 20. The 64-bit sum keeps patchSide + 1
// from overflowing.
float largestScale(int32_t side, int32_t patchSide, int32_t minSide) {
  return float(side) / float(std::max<int64_t>(minSide, int64_t(patchSide) + 1));
}

}  // namespace

// The order of the calls is the order of the stored fields, so moving one changes the format.
void qbf_PyramidScanner::scannerFields(kbs_FieldIo& io, FieldGroup last) {
  io("patch width =   ", patchWidth);
  io("patch height =  ", patchHeight);
  io("min scale =     ", minScale);
  io("max scale =     ", maxScale);
  io("scale step =    ", scaleStep);
  if (last >= borders) {
    io("border width =  ", borderWidth);
    io("border height = ", borderHeight);
  }
  if (last >= filter) io("pre filter = ", preFilter);
  if (last >= minSizes) {
    io("min width =  ", minWidth);
    io("min height = ", minHeight);
  }
}

void qbf_PyramidScanner::init(const kim_ByteImage& image, const qbf_BitParam& param) {
  krt_require(patchWidth >= 0 && patchHeight >= 0);
  if (preFilter) {
    kim_ByteImage& filtered = work_->pyramid.start();
    filtered.setSize(image.width(), image.height());
    // The filter needs one stride for both buffers, here the image width.
    qbf_preFilter(image.data(), image.width(), image.height(), image.width(), filtered.data());
  } else {
    work_->pyramid.start(image);
  }
  bitParam_ = param;
  work_->scaleLimit = std::min(largestScale(image.width(), patchWidth, minWidth),
                               largestScale(image.height(), patchHeight, minHeight));
  // A negative maxScale sets no limit of its own.
  if (maxScale >= 0) work_->scaleLimit = std::min(work_->scaleLimit, maxScale);
  // The limit is not applied to minScale. If the box has no room at that scale, the bit image is
  // simply empty.
  enterScale(minScale);
}

void qbf_PyramidScanner::enterScale(float scale) {
  work_->scale = scale;
  work_->pyramid.setScale(scale);
  // Runs when the pyramid is at the new scale but the bits are not yet rebuilt.
  beginScale();
  buildBitImage();
}

void qbf_PyramidScanner::buildBitImage() {
  const kim_ByteImage& octave = pyramid().octaveImage();
  // The box is tested against the number of steps, which exceeds the number of samples by one when
  // the step divides the side.
  const auto steps = [&](int32_t side) { return int64_t(side) * 65536 / pyramid().step(); };
  if (!bitParam_.hasRoom(steps(octave.width()), steps(octave.height()))) return cursor().clear();
  cursor().build({pyramid().width(), pyramid().height()},
                 [this](int32_t y) { return sampleRow(y); }, bitParam_,
                 {borderWidth, borderHeight});
}

bool qbf_PyramidScanner::nextScale() {
  const float next = scale() * scaleStep;
  if (next >= work_->scaleLimit) return false;
  // A step factor of 1 or less would never reach the limit and loop forever.
  krt_require(next > scale());
  enterScale(next);
  return true;
}

bool qbf_PyramidScanner::setScale(float wanted) {
  if (wanted == scale()) return true;
  krt_require(wanted > scale());
  // A scale equal to the limit is accepted here, while nextScale stops at it.
  if (wanted > work_->scaleLimit) return false;
  enterScale(wanted);
  return true;
}

void qbf_PyramidScanner::setBitParam(const qbf_BitParam& param) {
  // Rebuilding is the costly part, so equal radii keep the bits. The cursor goes back to the
  // region's corner either way.
  if (!param.sameRadii(bitParam_)) {
    bitParam_ = param;
    buildBitImage();
  }
  cursor().rewind();
}

void qbf_PyramidScanner::setRegionAround(int32_t index, int32_t width, int32_t height) {
  // The right edge is exclusive and the cursor stops before the last fit, so before clipping the
  // walk covers x - width / 2 to x + width - 2. Width 3 around x = 10 visits 9, 10 and 11. The
  // sums use 64 bits and are then saturated.
  const int64_t x = positionAt(index).x, y = positionAt(index).y;
  setRegion({kbs_saturate(x - (width >> 1)), kbs_saturate(y - (height >> 1)),
             kbs_saturate(x + width - 1 + patchWidth), kbs_saturate(y + height - 1 + patchHeight)});
}

bool qbf_PyramidScanner::setPosition(int32_t x, int32_t y) {
  // The bounds below are those of the bit image, so a smaller region must be reset first.
  krt_require(region().width() == bitWidth() && region().height() == bitHeight());
  if (x < 0 || y < 0 || x > bitWidth() - patchWidth) return false;
  if (y != position().y && y >= bitHeight() - patchHeight) return false;
  cursor().moveTo({x, y});
  return true;
}

kts_Int2DVec qbf_PyramidScanner::nearestPosition(const kts_Float2DVec& corner) const {
  // At scale 2 with a border of 4, the corner 100 becomes 50 + 4 = 54. The result may lie outside
  // the bit image, which callers have to check.
  return {kbs_saturate(int64_t(krt_roundToInt32(corner.x / scale())) + borderWidth),
          kbs_saturate(int64_t(krt_roundToInt32(corner.y / scale())) + borderHeight)};
}

int32_t qbf_PyramidScanner::indexOf(const kts_Float2DVec& corner) const {
  // Counts row by row within the region: for a region 200 wide with its corner at (10, 20),
  // position (15, 22) gives 2 * 200 + 5 = 405.
  const kts_Int2DVec at = nearestPosition(corner), origin = region().vecMin;
  return kbs_saturate((int64_t(at.y) - origin.y) * region().width() + at.x - origin.x);
}

kts_Float3DVec qbf_PyramidScanner::windowAt(const kts_Int2DVec& position) const {
  // The border is taken off before scaling, so a window that starts in the border gets negative
  // coordinates.
  return {scale() * float(position.x - borderWidth), scale() * float(position.y - borderHeight),
          scale()};
}

int32_t qbf_PyramidScanner::suppressOverlaps(float threshold, kbs_IntArr& indices,
                                             kbs_FloatArr& activities) {
  krt_require(indices.size() == activities.size());
  if (threshold >= 1) return indices.size();
  work_->positions.clear();
  for (const int32_t index : indices) work_->positions.push_back(positionAt(index));
  kts_Int2DVec* const positions = work_->positions.data();

  // The largest shared area that two kept windows may have. For 24 x 24 and a threshold of 0.5 it
  // is 288: a shift of 12 columns shares 288 and both stay, a shift of 11 shares 312 and one goes.
  const int32_t mostShared = krt_toInt32(float(patchWidth) * threshold * float(patchHeight));
  const int32_t kept = qde_suppressGreedily(
      indices.size(), [&](int32_t i) { return activities[i]; },
      [&](int32_t i) -> qde_Reach {
        // With a negative limit even windows that do not touch exclude each other, so their own
        // rectangle would be too small a reach.
        if (mostShared < 0) return qde_EVERYWHERE;
        const int64_t x = positions[i].x, y = positions[i].y;
        return {float(x), float(y), float(x + patchWidth), float(y + patchHeight)};
      },
      [&](int32_t i, int32_t j) {
        // Positions and activities must move together. The indices are left alone and written anew
        // from the positions at the end.
        std::swap(positions[i], positions[j]);
        std::swap(activities[i], activities[j]);
      },
      [&](int32_t i, int32_t j) {
        // Without the clamp, two windows apart in both directions would have two negative sides
        // and a positive product.
        const int64_t width = std::max(patchWidth - std::abs(positions[i].x - positions[j].x), 0);
        const int64_t height = std::max(patchHeight - std::abs(positions[i].y - positions[j].y), 0);
        return width * height > mostShared;
      });

  indices.resize(kept);
  activities.resize(kept);
  // The kept windows are now the first entries of `positions`, in the order the suppression left
  // them.
  for (int32_t i = 0; i < kept; ++i) indices[i] = indexAt(positions[i]);
  return kept;
}
