/*
 * Moves a window over one region of a picture and scores it from the sums that setImage builds.
 * setImage has to come first, because setRegion clips against the size of those sums. Both restart
 * the window in the region's corner, from where next and nextRow move it on.
 */
#include "patchfeature/landmark/local_scanner.h"

#include <algorithm>

#include "kernel/runtime/object_class.h"

KBS_CLASS(qpf_LocalScanner, kbs_Object);

qpf_LocalScanner& qpf_LocalScanner::operator=(const qpf_LocalScanner& other) {
  patchWidth = other.patchWidth;
  patchHeight = other.patchHeight;
  return *this;
}

void qpf_LocalScanner::setImage(const kim_ByteImage& image) {
  sums_.build(image);
  setRegion({0, 0, image.width(), image.height()});
}

void qpf_LocalScanner::setRegion(const kts_IntRect& region) {
  const qpf_Size& image = sums_.imageSize();
  region_.intersect(region, {0, 0, image.width, image.height});
  x_ = region_.vecMin.x;
  y_ = region_.vecMin.y;
}

bool qpf_LocalScanner::next(int32_t step) {
  // In a region from 0 to 100 a patch of 24 must start below 76, so the last x is 75.
  if (int64_t(x_) + step >= int64_t(region_.vecMax.x) - patchWidth) return nextRow(step);
  x_ += step;
  return true;
}

bool qpf_LocalScanner::nextRow(int32_t step) {
  if (int64_t(y_) + step >= int64_t(region_.vecMax.y) - patchHeight) return false;
  x_ = region_.vecMin.x;
  y_ += step;
  return true;
}

const krt_TmplArr<float>& qpf_LocalScanner::rowActivities(const qpf_Feature& feature,
                                                          float minVar) {
  // Counts what next(1) would visit: from x_ = 0 in that region, 76 windows. The lower limit of 1
  // keeps the current window in the result when the region is too narrow.
  const auto windows =
      int32_t(std::clamp<int64_t>(int64_t(region_.vecMax.x) - patchWidth - x_, 1, INT32_MAX));
  invDevs_.setSize(windows);
  activities_.setSize(windows);
  sums_.invDeviations(x_, y_, windows, {{patchWidth, patchHeight}, minVar}, invDevs_.data());
  sums_.activities(feature, x_, y_, windows, invDevs_.data(), activities_.data());
  return activities_;
}

void qpf_LocalScanner::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("patch width =   ", patchWidth);
  io("patch height =  ", patchHeight);
}
