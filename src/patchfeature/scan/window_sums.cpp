/*
 * Builds integral images of a picture and of its squared pixels, and derives the contrast and
 * inverse deviation of windows from them. activity() judges one window completely, while
 * invDeviations() and activities() split the work for a row. These three check the room in
 * imageSize_ before they touch the tables, so build() has to come first for a window to be judged.
 */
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

  // Unsigned wrap-around cancels out, so the result is right whenever the window's own sum fits in
  // 32 bits. For the picture 1 2 / 3 4, the right column gives 0 - 0 - 4 + 10 = 6.
  KRT_INLINE uint32_t operator[](ptrdiff_t x) const {
    return top_[x] - top_[x + width_] - bottom_[x] + bottom_[x + width_];
  }

 private:
  const uint32_t* top_;
  const uint32_t* bottom_;
  ptrdiff_t width_;
};

// Pixels 0, 0, 2, 2 have the sum 4 and the squares 8, so the contrast is 8 * 4 - 4 * 4 = 16.
// invDeviation() turns that into 4 / 4 = 1, the inverse of their standard deviation.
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
  // Squaring the limit here spares a root for each window: 400 pixels and a deviation of 5 give
  // 2000 * 2000 = 4000000.
  const float limit = float(window.area()) * minDeviation;
  return limit * limit;
}

void qpf_WindowSums::build(const kim_ByteImage& image) {
  // The size is emptied first and set last, so no window fits while the tables are incomplete.
  imageSize_ = {};
  kim_integralImages(image, sums_, squares_);
  imageSize_ = {image.width(), image.height()};
}

void qpf_WindowSums::clear() {
  imageSize_ = {};
  sums_.clear();
  squares_.clear();
}

int32_t qpf_WindowSums::windowsThatFit(int32_t x, int32_t y, int32_t count,
                                       const qpf_Size& size) const {
  if (x < 0 || y < 0 || !size.fitsInto(roomAt(x, y))) return 0;
  // With 10 columns left and a window 8 wide, 10 - 8 + 1 = 3 positions fit.
  return int32_t(std::min<int64_t>(count, int64_t(roomAt(x, y).width) - size.width + 1));
}

qpf_Normalisation qpf_WindowSums::normalisation(int32_t x, int32_t y, const qpf_Size& size) const {
  return qpf_normalisation(BoxSums(sums_, y, size)[x], BoxSums(squares_, y, size)[x], size);
}

float qpf_WindowSums::activity(const qpf_Feature& feature, int32_t x, int32_t y,
                               const qpf_WindowTest& test) const {
  const auto area = uint32_t(test.size.area());
  if (area == 0 || windowsThatFit(x, y, 1, test.size) == 0) return qpf_NOT_JUDGED;
  const uint32_t sum = BoxSums(sums_, y, test.size)[x];
  const uint32_t squares = BoxSums(squares_, y, test.size)[x];
  const float contrast = contrastOf(area, sum, squares);
  if (!(contrast > test.contrastThreshold) || isFlat(area, sum, squares)) return qpf_NOT_JUDGED;
  // The feature may be larger than the tested window, so it needs a room check of its own.
  if (!feature.extent().fitsInto(roomAt(x, y))) return qpf_NOT_JUDGED;
  return feature.integralActivity(window(x, y), stride(), invDeviation(area, contrast));
}

void qpf_WindowSums::invDeviations(int32_t x, int32_t y, int32_t count, const qpf_WindowTest& test,
                                   float* invDevs) const {
  const auto area = uint32_t(test.size.area());
  const int32_t inside = area == 0 ? 0 : windowsThatFit(x, y, count, test.size);
  std::fill(invDevs + inside, invDevs + count, 0.0f);
  if (inside == 0) return;

  const BoxSums sums(sums_, y, test.size);
  const BoxSums squares(squares_, y, test.size);
  const float threshold = test.contrastThreshold;
  krt_wide([=] {
    for (ptrdiff_t i = 0; i < inside; ++i) {
      const uint32_t sum = sums[x + i];
      const uint32_t square = squares[x + i];
      const float contrast = contrastOf(area, sum, square);
      // A mask in place of a branch lets the compiler use lanes.
      const uint32_t mask =
          -(uint32_t(contrast > threshold) & uint32_t(!isFlat(area, sum, square)));
      // The division also runs for windows that fail, where it can give infinity or NaN. The zero
      // mask turns those bits into 0.0f.
      invDevs[i] =
          std::bit_cast<float>(std::bit_cast<uint32_t>(invDeviation(area, contrast)) & mask);
    }
  });
}

void qpf_WindowSums::activities(const qpf_Feature& feature, int32_t x, int32_t y, int32_t count,
                                const float* invDevs, float* activities) const {
  std::fill_n(activities, count, qpf_NOT_JUDGED);
  const qpf_Size extent = feature.extent();
  // An extent of 0 is raised to 1, since 2 remaining columns would otherwise count as 3 positions.
  const int32_t inside =
      windowsThatFit(x, y, count, {std::max(extent.width, 1), std::max(extent.height, 1)});
  if (inside > 0) feature.integralActivities({window(x, y), stride(), inside, invDevs}, activities);
}
