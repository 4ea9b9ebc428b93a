// A mean costs four loads, a product and a shift. All that depends on the scale, the mirror mode
// and the image's width is worked out once and kept until one of them changes.
#include "rectfeature/feature/rect_pairs.h"

#include <algorithm>
#include <array>
#include <utility>

#include "image/float_image.h"
#include "kernel/basic/field_io.h"
#include "kernel/runtime/convert.h"

namespace {

// A damaged model may hold any number, so the difference wraps around instead of overflowing.
int32_t reflected(int32_t coordinate, int32_t side) {
  return int32_t(uint32_t(side) - 1 - uint32_t(coordinate));
}

// A rectangle that ends one past the patch starts at -1 when it is mirrored. That counts as 0.
int32_t scaledCoordinate(int32_t coordinate, float scale) {
  return int16_t(krt_roundToInt32(float(std::max(coordinate, 0)) * scale));
}

}  // namespace

struct krf_RectPairFeature::Rect {
  int32_t x0, y0, x1, y1;

  Rect mirrored(int32_t mode, int32_t patchWidth, int32_t patchHeight) const {
    Rect rect = *this;
    if (mode & krf_MIRROR_X) {
      rect.x0 = reflected(x1, patchWidth);
      rect.x1 = reflected(x0, patchWidth);
    }
    if (mode & krf_MIRROR_Y) {
      rect.y0 = reflected(y1, patchHeight);
      rect.y1 = reflected(y0, patchHeight);
    }
    return mode & krf_SWAP_XY ? Rect{rect.y0, rect.x0, rect.y1, rect.x1} : rect;
  }

  Rect scaled(float scale) const {
    return {scaledCoordinate(x0, scale), scaledCoordinate(y0, scale), scaledCoordinate(x1, scale),
            scaledCoordinate(y1, scale)};
  }

  std::array<int64_t, 4> offsets(int64_t rowLength) const {
    return {y0 * rowLength + x0, y0 * rowLength + x1, y1 * rowLength + x0, y1 * rowLength + x1};
  }

  uint32_t areaReciprocal() const {  // of a scaled rectangle
    const int64_t area = int64_t(x1 - x0) * (y1 - y0);
    return area > 0 && area <= 0xFFFFFF ? 0xFFFFFF / uint32_t(area) : 0;
  }

  void addTo(kim_FloatImage& image, float weight) const {
    for (int32_t y = std::max(y0, 0); y < std::min(y1, image.height()); ++y)
      for (int32_t x = std::max(x0, 0); x < std::min(x1, image.width()); ++x) image(x, y) += weight;
  }
};

krf_RectPairFeature::Rect krf_RectPairFeature::storedRect(int32_t index) const {
  const int32_t* values = &rects_[4 * int64_t(index)];
  return {values[0], values[1], values[2], values[3]};
}

// cornersOf and areaOf turn a stored rectangle into the one whose corners are read and the one by
// whose area the sum is divided.
template <class CornersOf, class AreaOf>
void krf_RectPairFeature::place(int32_t rowLength, CornersOf cornersOf, AreaOf areaOf,
                                Placement& out) const {
  out.smallestOffset = INT64_MAX;
  out.largestOffset = INT64_MIN;
  for (int32_t i = 0; i < 2 * pairCount(); ++i) {
    for (const int64_t offset : cornersOf(storedRect(i)).offsets(rowLength)) {
      out.smallestOffset = std::min(out.smallestOffset, offset);
      out.largestOffset = std::max(out.largestOffset, offset);
    }
  }
  const auto placed = [&](const Rect& stored) {
    krf_PlacedRect rect = {{}, areaOf(stored).areaReciprocal()};
    const auto offsets = cornersOf(stored).offsets(rowLength);
    std::transform(offsets.begin(), offsets.end(), rect.corners,
                   [&](int64_t offset) { return int32_t(offset - out.smallestOffset); });
    return rect;
  };
  out.pairs.setSize(pairCount());
  for (int32_t i = 0; i < pairCount(); ++i)
    out.pairs[i] = {
        placed(storedRect(2 * i)), placed(storedRect(2 * i + 1)), {-weights_[i], 0, weights_[i]}};
}

void krf_RectPairFeature::prepareOffsets(int32_t imageWidth, float scale,
                                         int32_t mirrorMode) const {
  Cache& cache = *cache_;
  if (cache.imageWidth == imageWidth && cache.scale == scale && cache.mirrorMode == mirrorMode)
    return;
  const auto transformed = [&](const Rect& rect) {
    return rect.mirrored(mirrorMode, patchWidth_, patchHeight_).scaled(scale);
  };
  place(imageWidth, transformed, transformed, cache.placement);
  cache.imageWidth = imageWidth;
  cache.scale = scale;
  cache.mirrorMode = mirrorMode;
}

const uint32_t* krf_RectPairFeature::Placement::window(const kim_IntImage& integral,
                                                       int64_t cornerIndex) const {
  krt_require(cornerIndex + smallestOffset >= 0 && cornerIndex + largestOffset < integral.size());
  return reinterpret_cast<const uint32_t*>(integral.data()) + (cornerIndex + smallestOffset);
}

float krf_RectPairFeature::evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                                    int32_t mirrorMode) const {
  if (pairCount() == 0) return 0;
  prepareOffsets(integral.width(), scale, mirrorMode);
  const Placement& placement = cache_->placement;
  return score(placement.all(), placement.window(integral, int64_t(y) * integral.width() + x));
}

float krf_RectPairFeature::evaluate(const kim_IntImage& integral, int32_t x, int32_t y,
                                    float scale) const {
  return evaluate(integral, x, y, scale, 0);
}

float krf_RectPairFeature::evaluatePatch(const kim_IntImage& patchIntegral, float scale) const {
  if (pairCount() == 0) return 0;
  // The patch was cut out at scale 1, but its sums are those of the scaled window.
  const auto unchanged = [](const Rect& rect) { return rect; };
  const auto scaled = [=](const Rect& rect) { return rect.scaled(scale); };
  Placement placement;
  place(patchWidth_, unchanged, scaled, placement);
  return score(placement.all(), placement.window(patchIntegral, 0));
}

void krf_RectPairFeature::evaluateRow(const kim_IntImage& integral, const krf_WindowRow& row,
                                      float* scores) const {
  if (pairCount() == 0 || row.xs.empty()) return void(std::fill_n(scores, row.xs.size(), 0.0f));
  prepareOffsets(integral.width(), row.scale, row.mirrorMode.value_or(0));
  const Placement& placement = cache_->placement;
  // When the row's start and its last window are inside the image, so are all between them.
  const int64_t rowStart = int64_t(row.y) * integral.width();
  placement.window(integral, rowStart + row.xs.back());
  scoreRow(placement.all(), placement.window(integral, rowStart), row.xs, scores);
}

void krf_RectPairFeature::draw(kim_FloatImage& out) const {
  out.setSize(patchWidth_, patchHeight_);
  out.fill(0);
  for (int32_t i = 0; i < pairCount(); ++i) {
    storedRect(2 * i).addTo(out, weights_[i]);
    storedRect(2 * i + 1).addTo(out, -weights_[i]);
  }
}

krf_Feature& krf_RectPairFeature::assign(const krf_Feature& other) {
  copy(other);
  return *this;
}

void krf_RectPairFeature::pairFields(kbs_FieldIo& io) {
  if (io.reading()) cache_.reset();
  io("patch width =  ", patchWidth_);
  io("patch height = ", patchHeight_);
  io("rct arr = ", rects_);
  io("ffc arr = ", weights_);
  io("raw ffc arr = ", rawWeights_);
  krt_require(rects_.size() >= 8 * int64_t(pairCount()));
}
