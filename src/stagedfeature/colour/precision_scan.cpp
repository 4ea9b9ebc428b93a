// The scan of qcf_PrecisionDetector: scale by scale, section by section, window by window. Each
// section is sampled anew from the picture, which is halved whenever the scale has outgrown it.
#include <algorithm>
#include <cmath>

#include "image/block_mean.h"
#include "image/integral.h"
#include "stagedfeature/colour/precision_detector.h"

namespace {

// In sections, an absurd border would not run out of memory but be scanned for days.
constexpr int32_t widestBorder = 32767;

// A larger section would take too much memory. The region is then cut at the smaller size.
constexpr double mostPixels = INT32_MAX / 16;
constexpr int32_t smallerSplitSize = 8192;

template <class Pixel>
void halveRegion(const kim_PixelImage<Pixel>& image, const kts_IntRect& region,
                 kim_PixelImage<Pixel>& half) {
  constexpr int32_t toNearest = 2;
  half.setSize(region.width() / 2, region.height() / 2);
  for (int32_t y = 0; y < half.height(); ++y) {
    const Pixel* upper = image.row(region.vecMin.y + 2 * y) + region.vecMin.x;
    kim_meanOfBlocks(upper, upper + image.width(), half.row(y), half.width(), toNearest);
  }
}

// One axis of the region and its border, cut into sections that overlap by a window.
class Sections {
 public:
  Sections(int32_t min, int32_t max, int32_t border, int32_t window, int32_t splitSize,
           float scale) {
    krt_require(border <= widestBorder);
    const int64_t margin = krt_roundToInt32(float(border) * scale);
    start_ = min - margin;
    length_ = max + margin - start_;
    overlap_ = krt_roundToInt32(std::ceil(0.5 * (float(window) * scale)));
    count_ = krt_roundToInt32(std::ceil(float(length_) / (float(splitSize) * scale)));
  }

  int32_t count() const { return count_; }
  double longest() const { return double(length_ / count_ + (count_ > 1 ? 2 * overlap_ : 0)); }
  int32_t min(int32_t i) const { return narrowed(cut(i) - (i > 0 ? overlap_ : 0)); }
  int32_t max(int32_t i) const { return narrowed(cut(i + 1) + (i < count_ - 1 ? overlap_ : 0)); }

 private:
  // The first sections take the remainder, a pixel each.
  int64_t cut(int64_t i) const {
    return start_ + i * (length_ / count_) + std::min(i, length_ % count_);
  }
  static int32_t narrowed(int64_t position) {
    krt_require(position == int32_t(position));
    return int32_t(position);
  }

  int64_t start_, length_, overlap_;
  int32_t count_;
};

}  // namespace

void qcf_PrecisionDetector::scanScales(const kim_SegmLCByteImage& picture,
                                       const kts_IntRect& region) {
  Source source = {&picture, region, {}};
  const ScanLimits& limits = work_->limits;
  const float largest = scaleLimit(region);
  // The first scale is scanned even when the range ends where it begins.
  for (float scale = limits.minScale;
       scale < largest && (scale < limits.maxScale || scale == limits.minScale);
       scale *= scaleStep) {
    if (!halveFor(scale, source)) return;
    scanSections(source, region, scale);
    krt_require(scale * scaleStep > scale);
  }
}

// From this scale on a window no longer fits the region with its border, or half a window no longer
// fits the region itself.
float qcf_PrecisionDetector::scaleLimit(const kts_IntRect& region) const {
  const auto onAxis = [](int32_t length, int64_t window, int64_t border) {
    return float(length) / float(std::max(window - 2 * border + 1, window / 2));
  };
  return std::min(onAxis(region.width(), patchWidth(), borderWidth),
                  onAxis(region.height(), patchHeight(), borderHeight));
}

// False when no pixel is left.
bool qcf_PrecisionDetector::halveFor(float scale, Source& source) {
  while (scale > std::exp2(double(source.halvings) + downscaleExp)) {
    if (source.region.width() < 2 || source.region.height() < 2) return false;
    kim_SegmLCByteImage& half = work_->halves[source.halvings % 2];
    halveRegion(source.image->y(), source.region, half.y());
    halveRegion(source.image->uv(), source.region, half.uv());
    if (source.halvings++ == 0) source.offset = source.region.vecMin;
    source.image = &half;
    source.region.set(0, 0, half.width(), half.height());
  }
  return true;
}

void qcf_PrecisionDetector::scanSections(const Source& source, const kts_IntRect& region,
                                         float scale) {
  Work& work = *work_;
  const int32_t format = mainChannels.channels()[0].specs().colorFormat;
  const auto columnsOf = [&](int32_t size) {
    return Sections(region.vecMin.x, region.vecMax.x, borderWidth, patchWidth(), size, scale);
  };
  const auto rowsOf = [&](int32_t size) {
    return Sections(region.vecMin.y, region.vecMax.y, borderHeight, patchHeight(), size, scale);
  };
  Sections columns = columnsOf(splitSize), rows = rowsOf(splitSize);
  if (columns.count() < 1 || rows.count() < 1) return;
  if (columns.longest() * rows.longest() > mostPixels * scale * scale) {
    columns = columnsOf(std::min(splitSize, smallerSplitSize));
    rows = rowsOf(std::min(splitSize, smallerSplitSize));
  }
  for (int32_t row = 0; row < rows.count(); ++row)
    for (int32_t column = 0; column < columns.count(); ++column) {
      const kts_IntRect section(columns.min(column), rows.min(row), columns.max(column),
                                rows.max(row));
      work.sectionMapping = work.section.sampleRegion(
          *source.image, source.halvings, source.offset.x, source.offset.y, section, scale, format,
          borderSoftening, work.samplingBuffer);
      if (work.section.width <= patchWidth() || work.section.height <= patchHeight()) continue;
      prepareExclusions(section);
      scanWindows();
    }
}

// Finds the corners of the windows that touch an excluded rectangle.
void qcf_PrecisionDetector::prepareExclusions(const kts_IntRect& section) {
  const kts_Float3DVec mapping = work_->sectionMapping;
  const float inverse = float(1.0 / mapping.z);
  const auto inSection = [&](int32_t position, float origin, int32_t lead) {
    return krt_roundToInt32((float(position) - origin) * inverse - float(lead));
  };
  work_->excludedWindows.setSize(0);
  for (kts_IntRect rect : excludedRects())
    if (!rect.intersect(rect, section).isEmpty())
      work_->excludedWindows.append({inSection(rect.vecMin.x, mapping.x, patchWidth()),
                                     inSection(rect.vecMin.y, mapping.y, patchHeight()),
                                     inSection(rect.vecMax.x, mapping.x, 0),
                                     inSection(rect.vecMax.y, mapping.y, 0)});
}

void qcf_PrecisionDetector::scanWindows() {
  Work& work = *work_;
  const bool twoStage = preChannels.channels().size() > 0;
  const int32_t stride = (twoStage ? preChannels : mainChannels).channels()[0].translationMargin();
  krt_require(stride >= 1);
  const int32_t reach = stride / 2;
  const int64_t rowsRead =
      int64_t(std::max({patchHeight(), preChannels.channels().tallestFootprint(),
                        mainChannels.channels().tallestFootprint()})) +
      2 * reach;

  qcf_Patch window;
  window.width = patchWidth();
  window.height = patchHeight();
  window.imgWidth = work.section.width;
  window.imgHeight = work.section.height;
  window.intWidth = (window.imgWidth + 1) * qcf_ColourFamily::entriesPerPixel;
  work.sumsEnd = 0;
  for (int32_t y = reach; y <= window.imgHeight - window.height - reach; y += stride) {
    sumRows(y - reach, rowsRead);
    for (int32_t x = reach; x <= window.imgWidth - window.width - reach; x += stride) {
      if (twoStage)
        scanAround(window, x, y, reach);
      else
        mainChannels.evaluateAll(place(window, x, y), *this);
    }
  }
}

// Makes the sums cover these rows, as far as the section has them. Sums of all its rows would take
// ten times its memory.
void qcf_PrecisionDetector::sumRows(int32_t top, int64_t rows) {
  constexpr int32_t rowsAhead = 128;
  Work& work = *work_;
  const int32_t height = work.section.height;
  const int32_t end = int32_t(std::min<int64_t>(top + rows, height));
  if (end <= work.sumsEnd) return;
  work.sumsTop = top;
  work.sumsEnd = std::min(end + rowsAhead, height);
  work.section.integralImages(top, work.sumsEnd - top, work.sums, work.squares);
}

// The pre channels judge a grid point; the main channels that they open judge its neighbourhood.
void qcf_PrecisionDetector::scanAround(qcf_Patch& window, int32_t x, int32_t y, int32_t reach) {
  for (const kts_IntRect& excluded : work_->excludedWindows)
    if (excluded.inside(x, y)) return;
  if (preChannels.evaluateGated(place(window, x, y), minVariance) == 0) return;
  mainChannels.selectMatching(preChannels);
  for (int32_t nearY = y - reach; nearY <= y + reach; ++nearY)
    for (int32_t nearX = x - reach; nearX <= x + reach; ++nearX)
      mainChannels.evaluateHits(place(window, nearX, nearY), *this);
}

const qcf_Patch& qcf_PrecisionDetector::place(qcf_Patch& window, int32_t x, int32_t y) const {
  window.x = x;
  window.y = y;
  window.linearCorner =
      kim_words(work_->sums, y - work_->sumsTop) + x * qcf_ColourFamily::entriesPerPixel;
  window.squaredCorner =
      kim_words(work_->squares, y - work_->sumsTop) + x * qcf_ColourFamily::entriesPerPixel;
  return window;
}

void qcf_PrecisionDetector::addHit(const qcf_Patch& window, const qcf_Opinion& verdict,
                                   const qcf_Specs& specs, int32_t channelIndex) {
  Work& work = *work_;
  const bool isBest = verdict.confidence > work.best.act;
  if (verdict.status == qsf_Verdict::rejected && !isBest) return;
  const auto [left, top, scale] = work.sectionMapping;
  const qde_DetInfo hit({float(window.x) * scale + left, float(window.y) * scale + top, scale},
                        verdict.confidence, specs.tilt, specs.pan, specs.roll, channelIndex, 1);
  if (verdict.status != qsf_Verdict::rejected) work.hits.append(hit);
  if (isBest) work.best = hit;
}
