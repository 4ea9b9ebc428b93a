// The integral images of a grey picture and of its squares, and the judging of windows on them.
#pragma once

#include "image/integral.h"
#include "patchfeature/feature/feature.h"

// The activity of a window that has too little contrast or no room in the picture.
inline constexpr float qpf_NOT_JUDGED = -1;

// Which windows reach a feature: those of this size whose contrast, that is their variance times
// the square of their area, is above the threshold.
struct qpf_WindowTest {
  qpf_Size size;
  float contrastThreshold;
};
// The threshold that admits the windows whose standard deviation exceeds `minDeviation`.
float qpf_contrastThreshold(const qpf_Size& window, float minDeviation);

// Positions are the upper left corners of windows. None makes these read outside the picture.
class qpf_WindowSums {
 public:
  void build(const kim_ByteImage& image);
  void clear();

  const qpf_Size& imageSize() const { return imageSize_; }
  int32_t stride() const { return imageSize_.width + 1; }
  qpf_Size roomAt(int32_t x, int32_t y) const {
    return {imageSize_.width - x, imageSize_.height - y};
  }
  // These two need a window that lies in the picture.
  const uint32_t* window(int32_t x, int32_t y) const { return kim_words(sums_, y) + x; }
  qpf_Normalisation normalisation(int32_t x, int32_t y, const qpf_Size& size) const;

  float activity(const qpf_Feature& feature, int32_t x, int32_t y,
                 const qpf_WindowTest& test) const;

 private:
  friend class qpf_WindowBatch;

  bool hasRoom(int32_t x, int32_t y, const qpf_Size& size) const {
    return x >= 0 && y >= 0 && size.area() > 0 && size.fitsInto(roomAt(x, y));
  }

  qpf_Size imageSize_;
  kim_IntImage sums_;
  kim_IntImage squares_;
};

// Gathers windows, so that a feature can judge many at once. Each gets the activity that
// qpf_WindowSums::activity gives it.
class qpf_WindowBatch {
 public:
  // Empties the batch. The sums must stay as they are while it is in use.
  void start(const qpf_WindowSums& sums, const qpf_WindowTest& test);
  void clear() { size_ = tested_ = 0; }
  // Adds `count` windows, `step` pixels apart, from (x, y) to the right.
  void addRow(int32_t x, int32_t y, int32_t count, int32_t step = 1);

  int32_t size() const { return size_; }
  // Of a window that lies in the picture.
  int32_t x(int32_t i) const { return corners_[i] % sums_->stride(); }
  int32_t y(int32_t i) const { return corners_[i] / sums_->stride(); }

  // Writes one activity for each window. Several features share the work of the contrast test.
  void judge(const qpf_Feature& feature, float* activities);

 private:
  void grow(int64_t size);
  void testContrast();
  const float* invDevsWhereFits(const qpf_Size& extent);

  const qpf_WindowSums* sums_ = nullptr;
  qpf_WindowTest test_{};
  int32_t size_ = 0;
  int32_t tested_ = 0;
  // All have room for at least size_ entries.
  krt_TmplArr<int32_t> corners_;
  krt_TmplArr<uint32_t> pixelSums_;
  krt_TmplArr<uint32_t> squareSums_;
  krt_TmplArr<float> invDevs_;
  krt_TmplArr<float> fittingInvDevs_;
};
