/*
 * Supplies the arithmetic, scaling and rotation rules that kim_TypedImage needs for 32-bit integer
 * pixels, then instantiates the class with them. Operands of other pixel types pass through
 * Convert before they are added or subtracted.
 */
#include "image/int_image.h"

#include "image/typed_image_class.h"

// Sums and products wrap around, so they are computed in unsigned arithmetic.
static int32_t wrappingSum(int32_t a, int32_t b) { return int32_t(uint32_t(a) + uint32_t(b)); }

template <>
struct kim_ImageTraits<kim_IntImage> {
  static constexpr bool mirrors = true;
  static constexpr const char* separator = " ";

  struct Convert : kim_From<uint8_t, float, int32_t> {
    int32_t operator()(int32_t pixel) const { return pixel; }
    int32_t operator()(float pixel) const { return krt_toInt32(pixel); }
  };
  using Section = Convert;

  struct Add : Convert {
    void operator()(int32_t& pixel, auto other) const {
      pixel = wrappingSum(pixel, Convert()(other));
    }
  };
  struct Subtract : Convert {
    void operator()(int32_t& pixel, auto other) const {
      pixel = int32_t(uint32_t(pixel) - uint32_t(Convert()(other)));
    }
  };
  struct Multiply : Convert {
    void operator()(int32_t& pixel, float other) const {
      // A float holds 24 significant bits, so pixels beyond 16777216 may be rounded before the
      // product is formed.
      pixel = krt_toInt32(float(pixel) * other);
    }
    // Exact modulo 2^32. Byte factors come here too, because promotion to int is preferred to
    // conversion to float.
    void operator()(int32_t& pixel, int32_t other) const {
      pixel = int32_t(uint32_t(pixel) * uint32_t(other));
    }
  };

  struct Scaling : kim_ScalingRules<Scaling, int32_t> {
    // Columns are averaged in integers, but rows in floats, which round large sums. The other image
    // classes use one formula for both.
    static void halveColumns(const int32_t* in, int32_t* out, int32_t count) {
      // The sum wraps before it is halved, and the division rounds towards zero: 3 and 4 give 3,
      // -3 and -4 give -3.
      for (int32_t i = 0; i < count; ++i) out[i] = wrappingSum(in[2 * i], in[2 * i + 1]) / 2;
    }
    static void halveRows(const int32_t* a, const int32_t* b, int32_t* out, int32_t count) {
      // The sum 33554435 becomes 33554436 as a float and gives 16777218, where halveColumns would
      // give 16777217. Half of a 32-bit sum is at most 2^30 in size, so the plain cast cannot
      // overflow.
      for (int32_t i = 0; i < count; ++i) out[i] = int32_t(float(wrappingSum(a[i], b[i])) * 0.5f);
    }
    static int32_t finish(float a, float b, float weightA, float weightB) {
      return krt_toInt32(a * weightA + b * weightB);
    }
  };
  struct Rotation {
    static constexpr bool centreInside = false;
    static int32_t turned(float top, float bottom, float y) {
      return kim_turnedInteger(top, bottom, y);
    }
  };
};

// Has to follow the traits, since a specialisation must be declared before its first use.
KIM_TYPED_IMAGE(kim_IntImage, int32_t);
