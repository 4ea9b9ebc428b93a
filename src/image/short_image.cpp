#include "image/short_image.h"

#include "image/byte_image.h"
#include "image/complex_part.h"
#include "image/typed_image_class.h"
#include "image/yuv.h"

template <>
struct kim_ImageTraits<kim_ShortImage> {
  static constexpr bool mirrors = true;
  static constexpr const char* separator = " ";

  struct Convert : kim_From<uint8_t, float, kbs_Complex, kbs_RGB, int32_t, int16_t> {
    int16_t operator()(int32_t pixel) const { return int16_t(pixel); }
    int16_t operator()(float pixel) const { return int16_t(krt_toInt32(pixel)); }
    int16_t operator()(const kbs_Complex& pixel) const { return (*this)(pixel.abs()); }
    int16_t operator()(const kbs_RGB& pixel) const { return kim_grey(pixel); }
  };
  using Section = kim_From<uint8_t, float, int16_t>;
  using Operand = kim_From<uint8_t, float, int32_t, int16_t>;

  struct Add : Operand {
    void operator()(int16_t& pixel, auto other) const { pixel = int16_t(pixel + Convert()(other)); }
  };
  struct Subtract : Operand {
    void operator()(int16_t& pixel, auto other) const { pixel = int16_t(pixel - Convert()(other)); }
  };
  struct Multiply : Operand {
    void operator()(int16_t& pixel, float other) const { pixel = Convert()(float(pixel) * other); }
    void operator()(int16_t& pixel, int32_t other) const {
      pixel = int16_t(pixel * Convert()(other));
    }
  };

  struct Scaling : kim_ScalingRules<Scaling, int16_t> {
    static int16_t half(int16_t a, int16_t b) { return int16_t((a + b + 1) >> 1); }
    static int16_t finish(float a, float b, float weightA, float weightB) {
      return int16_t(int32_t(a * weightA + b * weightB));
    }
  };
  struct Rotation {
    static constexpr bool centreInside = false;
    static int16_t turned(float top, float bottom, float y) {
      return int16_t(kim_turnedInteger(top, bottom, y));
    }
  };
};

KIM_TYPED_IMAGE(kim_ShortImage, int16_t);

kim_Image& kim_ShortImage::assign(const kim_Image& image) {
  if (const kim_Image* luminance = image.luminance()) return assign(*luminance);
  return kim_TypedImage::assign(image);
}

// Values from complex pixels are truncated, those from absolute-phase pixels are rounded.
static int32_t toInt(const kbs_Complex&, float value, float centre, float factor) {
  return krt_toInt32((value - centre) * factor);
}
static int32_t toInt(const kbs_AbsPhase&, float value, float centre, float factor) {
  return krt_toInt32(std::floor((double(value) - double(centre)) * double(factor) + 0.5));
}

void kim_ShortImage::assignRange(const kim_Image& image, int32_t part, float low, float high) {
  krt_require(part >= 1 && part <= 3);
  const float centre = (low + high) * 0.5f;
  const float factor = 65534.0f / (high - low);
  kim_From<kbs_Complex, kbs_AbsPhase>::visit(image, [&](const auto& source) {
    setSize(source.width(), source.height());
    for (int32_t i = 0; i < size(); ++i) {
      const auto& pixel = source.data()[i];
      data()[i] = int16_t(toInt(pixel, kim_complexPart(pixel, part), centre, factor));
    }
  });
}

void kim_ShortImage::draw(kgr_Graphics& graphics, int32_t x, int32_t y) const {
  if (size() == 0) return;
  kim_ByteImage grey;
  grey.assignRange(*this, 0, 255);
  grey.draw(graphics, x, y);
}

void kim_ShortImage::drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                                int32_t height) const {
  if (size() == 0) return;
  kim_ShortImage scaled;
  scaled.scale(*this, width, height);
  scaled.draw(graphics, x, y);
}
