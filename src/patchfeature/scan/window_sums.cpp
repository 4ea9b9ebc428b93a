#include "patchfeature/scan/window_sums.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "kernel/runtime/wide.h"

namespace {

// The sums of the windows along one row of an integral image.
class BoxSums {
 public:
  BoxSums(const kim_IntImage& integral, int32_t y, const qpf_Size& size)
      : top_(kim_words(integral, y)),
        bottom_(kim_words(integral, y + size.height)),
        width_(size.width) {}

  KRT_INLINE uint32_t operator[](ptrdiff_t x) const {
    return top_[x] - top_[x + width_] - bottom_[x] + bottom_[x + width_];
  }
  KRT_INLINE void copy(ptrdiff_t x, int32_t count, int32_t step, uint32_t* __restrict out) const {
    if (step == 1 && count >= 16)  // worth the compiler's lanes
      for (ptrdiff_t i = 0; i < count; ++i) out[i] = (*this)[x + i];
    else
      for (ptrdiff_t i = 0; i < count; ++i) out[i] = (*this)[x + i * step];
  }

 private:
  const uint32_t* top_;
  const uint32_t* bottom_;
  ptrdiff_t width_;
};

KRT_INLINE float contrastOf(uint32_t area, uint32_t sum, uint32_t squares) {
  return float(squares) * float(area) - float(sum) * float(sum);
}

// Exact, where the float contrast of a flat window can be rounded to more than 0.
KRT_INLINE bool isFlat(uint32_t area, uint32_t sum, uint32_t squares) {
  const uint64_t difference = uint64_t(area) * squares - uint64_t(sum) * sum;
  return (uint32_t(difference) | uint32_t(difference >> 32)) == 0;
}

KRT_INLINE float invDeviation(uint32_t area, float contrast) {
  return float(double(float(area)) / std::sqrt(double(contrast)));
}

}  // namespace

float qpf_contrastThreshold(const qpf_Size& window, float minDeviation) {
  const float limit = float(window.area()) * minDeviation;
  return limit * limit;
}

void qpf_WindowSums::build(const kim_ByteImage& image) {
  imageSize_ = {};
  kim_integralImages(image, sums_, squares_);
  imageSize_ = {image.width(), image.height()};
}

void qpf_WindowSums::clear() {
  imageSize_ = {};
  sums_.clear();
  squares_.clear();
}

qpf_Normalisation qpf_WindowSums::normalisation(int32_t x, int32_t y, const qpf_Size& size) const {
  return qpf_normalisation(BoxSums(sums_, y, size)[x], BoxSums(squares_, y, size)[x], size);
}

float qpf_WindowSums::activity(const qpf_Feature& feature, int32_t x, int32_t y,
                               const qpf_WindowTest& test) const {
  if (!hasRoom(x, y, test.size)) return qpf_NOT_JUDGED;
  const auto area = uint32_t(test.size.area());
  const uint32_t sum = BoxSums(sums_, y, test.size)[x];
  const uint32_t squares = BoxSums(squares_, y, test.size)[x];
  const float contrast = contrastOf(area, sum, squares);
  if (!(contrast > test.contrastThreshold) || isFlat(area, sum, squares)) return qpf_NOT_JUDGED;
  if (!feature.extent().fitsInto(roomAt(x, y))) return qpf_NOT_JUDGED;
  return feature.integralActivity(window(x, y), stride(), invDeviation(area, contrast));
}

void qpf_WindowBatch::start(const qpf_WindowSums& sums, const qpf_WindowTest& test) {
  sums_ = &sums;
  test_ = test;
  clear();
}

void qpf_WindowBatch::grow(int64_t size) {
  krt_require(size <= INT32_MAX / 2);
  const auto room = int32_t(2 * size);
  corners_.resize(room);
  pixelSums_.resize(room);
  squareSums_.resize(room);
  invDevs_.resize(room);
  fittingInvDevs_.resize(room);
}

void qpf_WindowBatch::addRow(int32_t x, int32_t y, int32_t count, int32_t step) {
  if (count > corners_.size() - size_) grow(int64_t(size_) + count);
  int32_t* corners = &corners_[size_];
  uint32_t* pixelSums = &pixelSums_[size_];
  uint32_t* squareSums = &squareSums_[size_];
  size_ += count;

  int32_t inside = 0;
  if (sums_->hasRoom(x, y, test_.size)) {
    const int32_t slack = sums_->roomAt(x, y).width - test_.size.width;
    inside = int64_t(count - 1) * step <= slack ? count : slack / step + 1;
    const int32_t corner = y * sums_->stride() + x;
    for (int32_t i = 0; i < inside; ++i) corners[i] = corner + i * step;
    BoxSums(sums_->sums_, y, test_.size).copy(x, inside, step, pixelSums);
    BoxSums(sums_->squares_, y, test_.size).copy(x, inside, step, squareSums);
  }
  // Windows outside the picture count as flat, so no feature gets to see them.
  for (int32_t i = inside; i < count; ++i) corners[i] = int32_t(pixelSums[i] = squareSums[i] = 0);
}

void qpf_WindowBatch::testContrast() {
  krt_wide([sums = pixelSums_.data(), squares = squareSums_.data(), invDevs = invDevs_.data(),
            area = uint32_t(test_.size.area()), threshold = test_.contrastThreshold,
            first = tested_, end = size_] {
    for (ptrdiff_t i = first; i < end; ++i) {
      const float contrast = contrastOf(area, sums[i], squares[i]);
      // A mask in place of a branch lets the compiler use lanes.
      const uint32_t mask =
          -(uint32_t(contrast > threshold) & uint32_t(!isFlat(area, sums[i], squares[i])));
      invDevs[i] =
          std::bit_cast<float>(std::bit_cast<uint32_t>(invDeviation(area, contrast)) & mask);
    }
  });
  tested_ = size_;
}

// A turned feature can be wider or higher than the window.
const float* qpf_WindowBatch::invDevsWhereFits(const qpf_Size& extent) {
  if (extent.fitsInto(test_.size)) return invDevs_.data();
  for (int32_t i = 0; i < size_; ++i)
    fittingInvDevs_[i] = extent.fitsInto(sums_->roomAt(x(i), y(i))) ? invDevs_[i] : 0;
  return fittingInvDevs_.data();
}

void qpf_WindowBatch::judge(const qpf_Feature& feature, float* activities) {
  testContrast();
  std::fill_n(activities, size_, qpf_NOT_JUDGED);
  feature.integralActivities({sums_->window(0, 0), sums_->stride(), size_, corners_.data(),
                              invDevsWhereFits(feature.extent())},
                             activities);
}
