/*
 * Supplies the per-pixel rules with which the shared typed-image code is instantiated for
 * three-byte colour pixels: conversion from grey, sums and differences that saturate, and float
 * arithmetic for sampling. Two operations are then adapted before the base class gets them.
 * Assignment sends luminance-chrominance pictures down a path of their own, and scaling changes
 * the target size when the section is empty.
 */
#include "image/rgb_byte_image.h"

#include "image/colour_convert.h"
#include "image/colour_scaling.h"
#include "image/segm_lc_byte_image.h"
#include "image/typed_image_class.h"

template <>
struct kim_ImageTraits<kim_RGBByteImage> {
  static constexpr bool mirrors = true;
  static constexpr const char* separator = ", ";

  struct Convert : kim_From<uint8_t, kbs_RGB> {
    kbs_RGB operator()(uint8_t grey) const { return {grey, grey, grey}; }
    kbs_RGB operator()(const kbs_RGB& pixel) const { return pixel; }
  };
  using Section = kim_From<kbs_RGB>;

  struct Add : kim_From<kbs_RGB> {
    // The operands are promoted to int, so the sum cannot wrap before it is limited: 200 + 100 is
    // 300 and is stored as 255.
    static uint8_t sum(uint8_t a, uint8_t b) { return uint8_t(std::min(a + b, 255)); }
    void operator()(kbs_RGB& pixel, const kbs_RGB& other) const {
      pixel = {sum(pixel.r, other.r), sum(pixel.g, other.g), sum(pixel.b, other.b)};
    }
  };
  struct Subtract : kim_From<kbs_RGB> {
    // As an int the difference can go below zero: 50 - 80 is -30 and is stored as 0.
    static uint8_t difference(uint8_t a, uint8_t b) { return uint8_t(std::max(a - b, 0)); }
    void operator()(kbs_RGB& pixel, const kbs_RGB& other) const {
      pixel = {difference(pixel.r, other.r), difference(pixel.g, other.g),
               difference(pixel.b, other.b)};
    }
  };

  using Scaling = kim_RGBScaling;
  struct Sampling {
    struct Value {
      float r, g, b;
      Value operator*(float f) const { return {r * f, g * f, b * f}; }
      Value operator+(const Value& v) const { return {r + v.r, g + v.g, b + v.b}; }
    };
    static Value value(const kbs_RGB& p) { return {float(p.r), float(p.g), float(p.b)}; }
    static kbs_RGB sampled(const Value& v) {
      // Nothing is limited here, so the weights must keep each channel within 0 to 255, as
      // non-negative weights with a sum of 1 do.
      return {uint8_t(krt_roundToInt32(v.r)), uint8_t(krt_roundToInt32(v.g)),
              uint8_t(krt_roundToInt32(v.b))};
    }
  };
};

// The traits above have to be declared before this line, since a specialisation must precede the
// first use that would instantiate the template.
KIM_TYPED_IMAGE(kim_RGBByteImage, kbs_RGB);

kim_Image& kim_RGBByteImage::assign(const kim_Image& image) {
  // The type test comes first because the cast below is valid for this one type only.
  if (image.type() != kim_SEGM_LC_BYTE_IMAGE) return kim_TypedImage::assign(image);
  fromSegmLC(static_cast<const kim_SegmLCByteImage&>(image));
  return *this;
}

void kim_RGBByteImage::fromSegmLC(const kim_SegmLCByteImage& image) {
  setSize(image.width(), image.height());
  // These rows deliver one (u, v) pair per pixel with ratio and offsets already applied, so the
  // loop can treat both planes as equally large.
  kim_ChromaRows pairs = image.chromaRows();
  for (int32_t y = 0; y < filledRows(); ++y)
    kim_toRGB(image.y().row(y), pairs.row(y), row(y), width());
}

// An empty section gives an empty image here, not a black one.
kts_IntRect kim_RGBByteImage::scale(const kim_Image& image, const kts_IntRect& section,
                                    int32_t width, int32_t height) {
  const kts_Int2DVec size = kim_sectionSize(section);
  // One zero side is enough: a section of 0 x 5 with a target of 100 x 100 is passed on with a
  // target of 0 x 0.
  if (size.x == 0 || size.y == 0) width = height = 0;
  return kim_TypedImage::scale(image, section, width, height);
}
