/*
 * Steps a window through a picture, position by position and scale by scale. `init` has to come
 * first: it loads the region, works out the largest usable scale and goes to the lowest one. Each
 * change of scale resamples the picture with its border, rebuilds the integral images from it and
 * puts the window back at the origin. The other methods read that shared state, so positions and
 * sums only hold until the next change of scale.
 */
#include "patchfeature/scan/sat_scanner.h"

#include <algorithm>

#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/scan/roll_estimator.h"

KBS_CLASS(qpf_SatScanner, kbs_Object);

static constexpr uint8_t borderGrey = 128;
static constexpr int32_t highestBorder = 31;

// The target keeps its own picture, sums, scale and position, so it needs an `init` before it
// scans with the new parameters.
qpf_SatScanner& qpf_SatScanner::operator=(const qpf_SatScanner& other) {
  qpf_SatScanParam::operator=(other);
  return *this;
}

void qpf_SatScanner::init(const kim_ByteImage& image, const kts_IntRect& region) {
  krt_require(minScale >= 1);
  pyramid_->start(image, region);
  const kim_ByteImage& scanned = pyramid_->octaveImage();
  // The extra 1 leaves the window room to be strictly smaller than the picture. A picture 250 wide
  // and a patch 24 wide allow scales up to 10, where 25 pixels remain. The border isn't counted.
  maxUsableScale_ = std::min(float(scanned.width()) / (float(patchWidth) + 1),
                             float(scanned.height()) / (float(patchHeight) + 1));
  if (maxScale >= 0) maxUsableScale_ = std::min(maxUsableScale_, maxScale);
  // The lowest scale is set even if it exceeds the usable one, so callers have to compare the
  // sizes before they scan.
  setScale(minScale);
}

void qpf_SatScanner::setScale(float scale) {
  krt_require(patchWidth >= 1 && patchHeight >= 1 && borderHeight <= highestBorder);
  scale_ = scale;
  pyramid_->setScale(scale);
  pyramid_->resample(scaledImage_, borderWidth, borderHeight, borderGrey);
  // The sums are taken from the picture just resampled, so the order matters. A position from the
  // old scale would mean another place, hence the reset.
  sums_.build(scaledImage_);
  resetPosition();
}

bool qpf_SatScanner::nextScale() {
  const float next = scale_ * scaleStep;
  if (next >= maxUsableScale_) return false;
  // A step of 1 or less would keep the caller's loop over the scales from ending.
  krt_require(next > scale_);
  setScale(next);
  return true;
}

// The sums are formed in 64 bits so that a large step can't overflow. In a picture 30 wide with a
// patch of 24 and a step of 4, x takes the values 0 and 4, then the next row begins. At the end
// the position stays where it was.
bool qpf_SatScanner::nextPosition(int32_t step) {
  if (int64_t(x_) + step < int64_t(paddedWidth()) - patchWidth) {
    x_ += step;
    return true;
  }
  if (int64_t(y_) + step >= int64_t(paddedHeight()) - patchHeight) return false;
  x_ = 0;
  y_ += step;
  return true;
}

bool qpf_SatScanner::setPosition(int32_t x, int32_t y) {
  // Subtracting from the picture's size can't overflow once x and y are known not to be negative,
  // whereas adding the patch to a huge x could.
  if (x < 0 || y < 0 || patchWidth > paddedWidth() - x || patchHeight >= paddedHeight() - y)
    return false;
  x_ = x;
  y_ = y;
  return true;
}

bool qpf_SatScanner::moveToWindow(const kts_Float3DVec& corner) {
  const float scale = corner.z;
  krt_require(scale >= scale_);
  if (scale > scale_ && scale <= maxUsableScale_) setScale(scale);
  int32_t x, y;
  positionAt(corner, scale, x, y);
  return setPosition(x, y);
}

void qpf_SatScanner::scanPosition(const kts_Float3DVec& corner, int32_t& x, int32_t& y) const {
  positionAt(corner, scale_, x, y);
}

// Adding the border may wrap around. The position is then negative, so it is still refused.
void qpf_SatScanner::positionAt(const kts_Float3DVec& corner, float scale, int32_t& x,
                                int32_t& y) const {
  // A corner at 30 with scale 2 and a border of 6 lies at 15 + 6 = 21, and `regionCorner` leads
  // from 21 back to 30.
  x = int32_t(uint32_t(krt_roundToInt32(corner.x / scale)) + uint32_t(borderWidth));
  y = int32_t(uint32_t(krt_roundToInt32(corner.y / scale)) + uint32_t(borderHeight));
}

float qpf_SatScanner::estimateRoll(const qpf_RollEstimator& estimator, int32_t x, int32_t y,
                                   float centre, float width, float* bestActivity) const {
  krt_require(x >= 0 && y >= 0 && patchSize().area() > 0);
  const qpf_Size room = sums_.roomAt(x, y);
  krt_require(patchSize().fitsInto(room));
  // The contrast is measured once over the upright patch and serves for the features of all rolls.
  // `room` lets the estimator skip those that would reach beyond the picture.
  const float invDev = sums_.normalisation(x, y, patchSize()).invDev;
  return estimator.estimate(sums_.window(x, y), sums_.stride(), invDev, centre, width, bestActivity,
                            room);
}

void qpf_SatScanner::releaseBuffers() {
  pyramid_.reset();
  scaledImage_.clear();
  sums_.clear();
}

void qpf_SatScanner::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("patch width =   ", patchWidth);
  io("patch height =  ", patchHeight);
  io("min scale =     ", minScale);
  io("max scale =     ", maxScale);
  io("scale step =    ", scaleStep);
  io("border width =  ", borderWidth);
  io("border height = ", borderHeight);
}
