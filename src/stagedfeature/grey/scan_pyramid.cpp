#include "stagedfeature/grey/scan_pyramid.h"

#include "image/soft_border.h"
#include "kernel/runtime/convert.h"
#include "tensor/rect.h"

namespace {

constexpr int32_t largestBorderHeight = 31;
constexpr uint8_t midGrey = 128;

float largestScale(int32_t pixels, int32_t patchSide, int32_t border, bool useBorder) {
  const int64_t side = patchSide;
  return float(pixels) /
         float(useBorder ? std::max(side - 2 * int64_t(border) + 1, side >> 1) : side + 1);
}

kim_BorderFading fadingOf(float softening) {
  return {uint32_t(krt_toInt32(softening * 65536)),
          uint32_t(krt_toInt32(midGrey * (1.0 - softening) * 65536))};
}

// Moves the sums up by `rows` and continues them with the image rows from `nextImageRow` on.
template <auto integrateRow>
void slideUp(kim_IntImage& sums, int32_t rows, const kim_ByteImage& image, int32_t nextImageRow) {
  std::copy(sums.row(rows), sums.row(sums.height()), sums.row(0));
  for (int32_t y = sums.height() - rows; y < sums.height(); ++y)
    integrateRow(image.row(nextImageRow++), image.width(), kim_words(sums, y - 1) + 1,
                 kim_words(sums, y) + 1);
}

}  // namespace

void qlf_ScanPyramid::prepareImage(const qlf_GreyScanParam& param, const kim_ByteImage& image,
                                   const kts_IntRect& region, float minScale) {
  param_ = param;
  octaves_.start(image, region);
  const kim_ByteImage& first = octaves_.octaveImage();
  const bool useBorder = param.useBorderInEffMaxScale;
  effectiveMaxScale_ =
      std::min(largestScale(first.width(), param.patchSize.width, param.borderWidth, useBorder),
               largestScale(first.height(), param.patchSize.height, param.borderHeight, useBorder));
  octaves_.enlargeFor(minScale);
  setScale(minScale);
}

void qlf_ScanPyramid::setScale(float scale) {
  scale_ = scale;
  octaves_.setScale(scale);
  buildScaledImage();
}

void qlf_ScanPyramid::buildScaledImage() {
  const int32_t side = param_.borderWidth, top = param_.borderHeight;
  krt_require(top <= largestBorderHeight);
  octaves_.resample(scaled_, side, top, midGrey);
  if (param_.borderSoftening == 0 || scaled_.size() == 0) return;
  kim_fillSoftBorder({scaled_.data(), scaled_.width(), scaled_.height(), 1, side, side, top, top},
                     fadingOf(param_.borderSoftening));
}

void qlf_ScanPyramid::startSection(int32_t rows) {
  rows = std::min(rows, scaled_.height());
  kim_integralImages(scaled_.data(), scaled_.width(), rows, scaled_.width(), linear_, squared_);
  sectionFirstRow_ = 0;
}

void qlf_ScanPyramid::slideSection(int32_t top, int32_t rows) {
  rows = std::min(rows, scaled_.height() - top);
  if (top + rows <= sectionEnd()) return;
  const int32_t distance = std::min(top - sectionFirstRow_, scaled_.height() - sectionEnd());
  krt_require(distance >= 1 && distance < linear_.height());
  slideUp<kim_integralRow>(linear_, distance, scaled_, sectionEnd());
  slideUp<kim_squaredIntegralRow>(squared_, distance, scaled_, sectionEnd());
  sectionFirstRow_ += distance;
  krt_require(top + rows <= sectionEnd());
}

qlf_Patch qlf_ScanPyramid::windowAt(int32_t x, int32_t y) const {
  qlf_Patch window;
  window.width = param_.patchSize.width;
  window.height = param_.patchSize.height;
  window.imgWidth = scaled_.width();
  window.imgHeight = sectionEnd();
  window.intWidth = linear_.width();
  window.x = x;
  window.y = y;
  window.pixelCorner = scaled_.row(y) + x;
  window.linearCorner = kim_words(linear_, y - sectionFirstRow_) + x;
  window.squaredCorner = kim_words(squared_, y - sectionFirstRow_) + x;
  return window;
}
