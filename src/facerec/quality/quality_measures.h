// The measures of a face's picture that the quality filter is made of. Pixels outside an image
// don't count.
#pragma once

#include "gabor/fft2d.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "image/float_image.h"

// Calls visit(x, y) for the pixels of the area that lie inside the outline, row by row.
template <class Visit>
void qfr_forPixelsInside(const kts_FloatPolygon& outline, const kts_IntRect& area,
                         const Visit& visit) {
  if (area.isEmpty()) return;
  krt_TmplArr<float> crossings;
  for (int32_t y = area.vecMin.y; y < area.vecMax.y; ++y) {
    outline.crossings(float(y), crossings);
    if (crossings.size() == 0) continue;
    for (int32_t x = area.vecMin.x; x < area.vecMax.x; ++x) {
      const auto isAhead = [x](float crossing) { return crossing >= float(x); };
      if (std::count_if(crossings.begin(), crossings.end(), isAhead) % 2 == 1) visit(x, y);
    }
  }
}

inline kts_IntRect qfr_areaOf(const kim_Image& image) {
  return {0, 0, image.width(), image.height()};
}

// The pixels of the image from one corner to the other, both included and cut to integers, and so
// many more on each side. None for NaN.
kts_IntRect qfr_pixelsCovering(const kts_FloatRect& box, int32_t margin, const kim_Image& image);

struct qfr_GreyLevels {
  kbs_IntArr histogram{256};
  int32_t min = 255;
  int32_t max = 0;

  static qfr_GreyLevels inside(const kts_FloatPolygon& outline, const kim_ByteImage& image);

  int32_t levelBits() const;  // of the number of levels below 255 that more than 10 pixels have
  int32_t rangeBits() const;  // of max - min
};

// The grey levels of the 3 x 3 pixels around some landmarks.
class qfr_LandmarkLevels {
 public:
  void add(const kim_ByteImage& image, const kts_Float3DVec& landmark);

  float mean() const { return float(sum_) / float(count_); }  // NaN without pixels
  float variance() const { return float(sumOfSquares_) / float(count_) - mean() * mean(); }
  bool exceeds(int64_t level) const { return count_ > 0 && max_ > level; }

 private:
  int64_t count_ = 0;
  int64_t sum_ = 0;
  int64_t sumOfSquares_ = 0;
  int64_t max_ = 0;
};

// Divides the spectrum of a square image into rings.
class qfr_FrequencyBands {
 public:
  // The side is a power of two from 8 on; the radii are in samples of the spectrum.
  void prepare(int32_t side, int32_t low, int32_t middle, int32_t high);
  int32_t side() const { return bands_.width(); }

  // The magnitudes between the middle and the high radius, relative to all others. Only what lies
  // inside the outline counts, less its mean.
  float ratio(const kim_ByteImage& image, const kts_FloatPolygon& outline);

 private:
  enum Band : uint8_t { LOW_TO_MIDDLE, MIDDLE_TO_HIGH, REST };

  kim_ByteImage bands_;
  kim_FloatImage signal_;
  kim_ComplexImage spectrum_;
  kgc_Fft2D fft_;
};
