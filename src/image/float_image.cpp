/*
 * Supplies the pixel rules for float images, and the operators and drawing that only they have.
 * Other pixel types pass through Convert before any arithmetic, so a complex pixel takes part with
 * its magnitude alone. Results stay unrounded and unclamped until draw() maps them to grey bytes.
 */
#include "image/float_image.h"

#include "image/byte_image.h"
#include "image/typed_image_class.h"

template <>
struct kim_ImageTraits<kim_FloatImage> {
  static constexpr bool mirrors = true;
  static constexpr const char* separator = ", ";

  struct Convert : kim_From<uint8_t, float, kbs_Complex, kbs_AbsPhase, int32_t> {
    float operator()(uint8_t pixel) const { return pixel; }
    float operator()(float pixel) const { return pixel; }
    // The phase is lost: {3, 4} becomes 5, and {-2, 0} becomes 2.
    float operator()(const kbs_Complex& pixel) const { return pixel.abs(); }
    float operator()(const kbs_AbsPhase& pixel) const { return pixel.abs; }
    // Above 2^24 not every integer fits a float: 16777217 becomes 16777216.
    float operator()(int32_t pixel) const { return float(pixel); }
  };
  using Section = kim_From<uint8_t, float, kbs_Complex, kbs_AbsPhase>;

  struct Add : Convert {
    void operator()(float& pixel, const auto& other) const { pixel += Convert()(other); }
  };
  struct Subtract : Convert {
    void operator()(float& pixel, const auto& other) const { pixel -= Convert()(other); }
  };
  struct Multiply : Convert {
    void operator()(float& pixel, const auto& other) const { pixel *= Convert()(other); }
  };

  struct Scaling : kim_ScalingRules<Scaling, float> {
    static float half(float a, float b) { return (a + b) * 0.5f; }
    // The sum is not divided by the weights, so they must add up to 1 to keep the brightness: 10
    // and 20 with 0.25 and 0.75 give 17.5.
    static float finish(float a, float b, float weightA, float weightB) {
      return a * weightA + b * weightB;
    }
  };
  struct Rotation {
    static constexpr bool centreInside = true;
    static float turned(float top, float bottom, float y) { return (1 - y) * top + bottom; }
  };
  struct Sampling {
    static float value(float pixel) { return pixel; }
    static float sampled(float value) { return value; }
  };
};

KIM_TYPED_IMAGE(kim_FloatImage, float);

// Here and in the two operators below, the work is done on a copy, so neither operand changes. The
// result has the size of the left image, and the right one needs at least as many pixels.
kim_FloatImage kim_FloatImage::operator+(const kim_Image& image) const {
  kim_FloatImage result(*this);
  result.add(image);
  return result;
}

kim_FloatImage kim_FloatImage::operator-(const kim_Image& image) const {
  kim_FloatImage result(*this);
  result.subtract(image);
  return result;
}

kim_FloatImage kim_FloatImage::operator*(const kim_Image& image) const {
  kim_FloatImage result(*this);
  result.multiply(image);
  return result;
}

void kim_FloatImage::draw(kgr_Graphics& graphics, int32_t x, int32_t y) const {
  // The search below starts from the first pixel, so there must be one.
  if (size() == 0) return;
  float low = *data();
  float high = *data();
  for (int32_t i = 1; i < size(); ++i) {
    low = std::min(low, data()[i]);
    high = std::max(high, data()[i]);
  }
  // If all pixels are equal, a range of 1 avoids dividing by 0, and the picture becomes black.
  const float range = high - low == 0 ? 1 : high - low;
  kim_ByteImage grey(width(), height());
  // With values from -1 to 4, a pixel of 1 becomes 2 * 255 / 5 = 102.
  for (int32_t i = 0; i < size(); ++i)
    grey.data()[i] = uint8_t(krt_toInt32((data()[i] - low) * 255.0f / range));
  grey.draw(graphics, x, y);
}
