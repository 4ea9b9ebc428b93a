#include "facerec/quality/quality_measures.h"

#include <bit>

#include "image/face_side.h"

kts_IntRect qfr_pixelsCovering(const kts_FloatRect& box, int32_t margin, const kim_Image& image) {
  const auto clipped = [](float corner, int32_t offset, int32_t size) {
    return std::isnan(corner)
               ? 0
               : int32_t(std::clamp<double>(std::trunc(double(corner)) + offset, 0, size));
  };
  return {clipped(box.vecMin.x, -margin, image.width()),
          clipped(box.vecMin.y, -margin, image.height()),
          clipped(box.vecMax.x, margin + 1, image.width()),
          clipped(box.vecMax.y, margin + 1, image.height())};
}

qfr_GreyLevels qfr_GreyLevels::inside(const kts_FloatPolygon& outline, const kim_ByteImage& image) {
  qfr_GreyLevels levels;
  qfr_forPixelsInside(outline, qfr_areaOf(image), [&](int32_t x, int32_t y) {
    const int32_t level = image(x, y);
    ++levels.histogram[level];
    levels.min = std::min(levels.min, level);
    levels.max = std::max(levels.max, level);
  });
  return levels;
}

int32_t qfr_GreyLevels::levelBits() const {
  const auto used =
      std::count_if(histogram.begin(), histogram.end() - 1, [](int32_t n) { return n > 10; });
  return int32_t(std::bit_width(uint32_t(used)));
}

int32_t qfr_GreyLevels::rangeBits() const {
  return int32_t(std::bit_width(uint32_t(std::max(max - min, 0))));
}

void qfr_LandmarkLevels::add(const kim_ByteImage& image, const kts_Float3DVec& landmark) {
  const kts_Float2DVec point(landmark);
  const kts_IntRect area = qfr_pixelsCovering({point, point}, 1, image);
  for (int32_t y = area.vecMin.y; y < area.vecMax.y; ++y) {
    for (int32_t x = area.vecMin.x; x < area.vecMax.x; ++x) {
      const int64_t level = image(x, y);
      ++count_;
      sum_ += level;
      sumOfSquares_ += level * level;
      max_ = std::max(max_, level);
    }
  }
}

void qfr_FrequencyBands::prepare(int32_t side, int32_t low, int32_t middle, int32_t high) {
  krt_require(side >= 8 && side <= kim_MAX_FACE_SIDE && std::has_single_bit(uint32_t(side)));
  signal_.setSize(side, side);
  bands_.setSize(side, side);
  for (int32_t y = 0; y < side; ++y) {
    for (int32_t x = 0; x < side; ++x) {
      const auto radius = float(kts_Float2DVec(float(x - side / 2), float(y - side / 2)).norm());
      const auto between = [&](int32_t a, int32_t b) {
        return float(a) < radius && radius < float(b);
      };
      bands_(x, y) = between(low, middle)    ? LOW_TO_MIDDLE
                     : between(middle, high) ? MIDDLE_TO_HIGH
                                             : REST;
    }
  }
}

float qfr_FrequencyBands::ratio(const kim_ByteImage& image, const kts_FloatPolygon& outline) {
  krt_require(image.width() == side() && image.height() == side());
  const kts_IntRect area = qfr_areaOf(image);
  int64_t count = 0, sum = 0;
  qfr_forPixelsInside(outline, area, [&](int32_t x, int32_t y) {
    ++count;
    sum += image(x, y);
  });
  const float mean = float(sum) / float(count);
  signal_.fill(0);
  qfr_forPixelsInside(outline, area,
                      [&](int32_t x, int32_t y) { signal_(x, y) = float(image(x, y)) - mean; });

  fft_.forward(signal_, spectrum_);
  float magnitudes[3] = {};
  for (int32_t i = 0; i < spectrum_.size(); ++i) {
    const kbs_Complex& sample = spectrum_.data()[i];
    magnitudes[bands_.data()[i]] += std::sqrt(sample.re * sample.re + sample.im * sample.im);
  }
  return magnitudes[MIDDLE_TO_HIGH] / (magnitudes[LOW_TO_MIDDLE] + magnitudes[REST]);
}
