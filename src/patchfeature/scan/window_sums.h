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

  // The same in two steps for `count` windows from (x, y) to the right, so that several features
  // can share the first. A window that fails the test gets the inverse deviation 0, and the caller
  // may rule out further ones in that way.
  void invDeviations(int32_t x, int32_t y, int32_t count, const qpf_WindowTest& test,
                     float* invDevs) const;
  void activities(const qpf_Feature& feature, int32_t x, int32_t y, int32_t count,
                  const float* invDevs, float* activities) const;

 private:
  int32_t windowsThatFit(int32_t x, int32_t y, int32_t count, const qpf_Size& size) const;

  qpf_Size imageSize_;
  kim_IntImage sums_;
  kim_IntImage squares_;
};
