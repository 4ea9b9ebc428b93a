/*
 * Supplies the pixel rules from which the shared typed image code builds the grey image:
 * conversion, arithmetic, scaling, rotation and sampling. Beside these, two assignments map a
 * chosen range of complex or short values linearly to grey. Sampling through a map first makes
 * sure that the source is a separate grey image, then computes the output row by row from mapped
 * points.
 */
#include "image/byte_image.h"

#include "image/byte_rows.h"
#include "image/complex_part.h"
#include "image/typed_image_class.h"
#include "image/yuv.h"

// Keeps the value modulo 256: 300 becomes 44 and -1 becomes 255.
static uint8_t lowByte(int32_t value) { return uint8_t(value); }
static uint8_t lowByte(float value) { return uint8_t(krt_toInt32(value)); }

template <>
struct kim_ImageTraits<kim_ByteImage> {
  static constexpr bool mirrors = true;
  static constexpr const char* separator = " ";

  struct Convert : kim_From<uint8_t, float, kbs_Complex, kbs_RGB, int32_t, int16_t> {
    uint8_t operator()(uint8_t pixel) const { return pixel; }
    uint8_t operator()(float pixel) const { return lowByte(pixel); }
    uint8_t operator()(const kbs_Complex& pixel) const { return lowByte(pixel.abs()); }
    uint8_t operator()(const kbs_RGB& pixel) const { return kim_grey(pixel); }
    uint8_t operator()(int32_t pixel) const { return lowByte(pixel); }
    uint8_t operator()(int16_t pixel) const { return lowByte(int32_t(pixel)); }
  };
  using Section = kim_From<uint8_t, float>;

  struct Add : kim_From<uint8_t, float, int32_t> {
    // The other operand is cut to a byte before the addition, and the sum wraps: 200 + 100 gives
    // 44.
    void operator()(uint8_t& pixel, auto other) const { pixel = uint8_t(pixel + Convert()(other)); }
  };
  struct Subtract : kim_From<uint8_t, float, int32_t> {
    void operator()(uint8_t& pixel, auto other) const { pixel = uint8_t(pixel - Convert()(other)); }
  };
  struct Multiply : kim_From<uint8_t, float, int32_t> {
    // A float factor is applied before truncation, so 101 * 0.5 gives 50. An integer factor takes
    // the overload below, which cuts the factor to its low byte and wraps the product.
    void operator()(uint8_t& pixel, float other) const { pixel = lowByte(float(pixel) * other); }
    void operator()(uint8_t& pixel, auto other) const { pixel = uint8_t(pixel * lowByte(other)); }
  };

  using Scaling = kim_ByteScaling;
  struct Rotation {
    static constexpr bool centreInside = true;
    static uint8_t turned(float top, float bottom, float y) {
      return lowByte(kim_turnedInteger(top, bottom, y));
    }
  };
  struct Sampling {
    static float value(uint8_t pixel) { return pixel; }
    // Interpolated values are rounded here, whereas Convert truncates.
    static uint8_t sampled(float value) { return lowByte(krt_roundToInt32(value)); }
  };
};

KIM_TYPED_IMAGE(kim_ByteImage, uint8_t);

kim_Image& kim_ByteImage::assign(const kim_Image& image) {
  // An image with a luminance plane is converted from that plane alone, so the compression type
  // also comes from the plane if it is a byte image.
  if (const kim_Image* luminance = image.luminance()) return assign(*luminance);
  if (image.type() == kim_BYTE_IMAGE)
    compressionType = static_cast<const kim_ByteImage&>(image).compressionType;
  return kim_TypedImage::assign(image);
}

void kim_ByteImage::assignComplex(const kim_Image& image, int32_t part, float low, float high) {
  krt_require(part >= 1 && part <= 3);
  // With low = 0 and high = 2 the factor is 127.5, so the value 1 becomes 127. `high` must differ
  // from `low`.
  const float factor = 255.0f / (high - low);
  kim_From<kbs_Complex, kbs_AbsPhase>::visit(image, [&](const auto& source) {
    setSize(source.width(), source.height());
    for (int32_t i = 0; i < size(); ++i) {
      const float value = kim_complexPart(source.data()[i], part);
      data()[i] = lowByte((value - low) * factor);
    }
  });
}

void kim_ByteImage::assignRange(const kim_Image& shortImage, float low, float high) {
  const kim_PixelImage<int16_t>& source = kim_pixels<int16_t>(shortImage);
  const float factor = 255.0f / (high - low);
  setSize(source.width(), source.height());
  for (int32_t i = 0; i < size(); ++i)
    data()[i] = lowByte((float(source.data()[i]) - low) * factor);
}

kim_ByteImage& kim_ByteImage::sampleMap(const kim_Image& image, const kts_VectorMap2D& map,
                                        int32_t width, int32_t height) {
  // The target is resized before the source is read, so an image can't be sampled into itself. The
  // temporary copy solves this and also turns other pixel types into grey.
  if (&image == this || image.type() != kim_BYTE_IMAGE)
    return sampleMap(kim_ByteImage(image), map, width, height);
  const kim_PixelImage<uint8_t>& source = kim_pixels<uint8_t>(image);
  setSize(width, height);
  // There is no pixel to sample, so the result is black at the requested size.
  if (source.size() == 0) {
    fill(0);
    return *this;
  }
  const kim_Sampler<kim_ImageTraits<kim_ByteImage>::Sampling, uint8_t> sample(source);
  krt_TmplArr<kts_Float2DVec> points(width);
  for (int32_t y = 0; y < height; ++y) {
    // Afterwards points[x] is the position in the source that belongs to the new pixel (x, y).
    map.mapRow(y, width, points.data());
    uint8_t* out = row(y);
    for (int32_t x = 0; x < width; ++x) out[x] = sample(points[x].x, points[x].y);
  }
  return *this;
}
