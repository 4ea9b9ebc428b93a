/*
 * Supplies the pixel rules for images of complex numbers: conversion, comparison and arithmetic.
 * The arithmetic first converts the other pixel with Convert, so a real value acts as a number
 * with imaginary part 0; only a float factor skips that step and scales both parts directly.
 */
#include "image/complex_image.h"

#include "image/typed_image_class.h"
#include "kernel/basic/near.h"

template <>
struct kim_ImageTraits<kim_ComplexImage> {
  static constexpr bool mirrors = false;
  static constexpr const char* separator = ", ";

  struct Convert : kim_From<uint8_t, float, kbs_Complex, kbs_AbsPhase> {
    kbs_Complex operator()(float pixel) const { return {pixel, 0}; }
    kbs_Complex operator()(const kbs_Complex& pixel) const { return pixel; }
    kbs_Complex operator()(const kbs_AbsPhase& pixel) const { return kbs_Complex(pixel); }
  };
  using Section = Convert;

  // Compares the parts separately, so equal magnitudes with different phases are not the same.
  static bool same(const kbs_Complex& a, const kbs_Complex& b) {
    return kts_near(a.re, b.re) && kts_near(a.im, b.im);
  }

  struct Add : kim_From<uint8_t, kbs_Complex, kbs_AbsPhase> {
    void operator()(kbs_Complex& pixel, const auto& other) const {
      const kbs_Complex value = Convert()(other);
      pixel.re += value.re;
      pixel.im += value.im;
    }
  };
  struct Subtract : Convert {
    void operator()(kbs_Complex& pixel, const auto& other) const {
      const kbs_Complex value = Convert()(other);
      pixel.re -= value.re;
      pixel.im -= value.im;
    }
  };
  struct Multiply : Convert {
    void operator()(kbs_Complex& pixel, float other) const {
      pixel = {pixel.re * other, pixel.im * other};
    }
    void operator()(kbs_Complex& pixel, const auto& other) const {
      const kbs_Complex value = Convert()(other);
      // Both parts are computed before the pixel changes, as each needs its old values: {1, 2}
      // times {3, 4} gives 3 - 8 = -5 and 4 + 6 = 10.
      pixel = {value.re * pixel.re - value.im * pixel.im,
               pixel.re * value.im + value.re * pixel.im};
    }
  };
};

KIM_TYPED_IMAGE(kim_ComplexImage, kbs_Complex);

kim_Image& kim_ComplexImage::add(const kbs_Complex& value) {
  // Through the reference, a first pixel of 3 would become 6, and all later pixels would get 6
  // added.
  const kbs_Complex summand = value;  // it may be one of the pixels
  for (int32_t i = 0; i < size(); ++i) {
    data()[i].re += summand.re;
    data()[i].im += summand.im;
  }
  return *this;
}
