/*
 * Sets the rules for pixels of magnitude and phase and instantiates the image class that uses
 * them. Both comparison and multiplication treat the phase as a 16-bit number that wraps.
 */
#include "image/abs_phase_image.h"

#include "image/typed_image_class.h"
#include "kernel/basic/near.h"

template <>
struct kim_ImageTraits<kim_AbsPhaseImage> {
  static constexpr bool mirrors = true;
  static constexpr const char* separator = ", ";

  struct Convert : kim_From<uint8_t, float, kbs_Complex, kbs_AbsPhase> {
    // A negative float becomes its absolute value with phase 0, not with phase pi.
    kbs_AbsPhase operator()(float pixel) const { return {std::fabs(pixel), kbs_Phase(0)}; }
    kbs_AbsPhase operator()(const kbs_Complex& pixel) const {
      return {pixel.abs(), kbs_Phase(pixel)};
    }
    kbs_AbsPhase operator()(const kbs_AbsPhase& pixel) const { return pixel; }
  };
  using Section = Convert;

  static bool same(const kbs_AbsPhase& a, const kbs_AbsPhase& b) {
    // The difference wraps, so 65535 and 2 are 3 apart and count as equal.
    const int16_t turn = int16_t(uint16_t(b.phase.value - a.phase.value));
    return kts_near(a.abs, b.abs) && turn >= -9 && turn <= 9;
  }

  struct Multiply : Convert {
    void operator()(kbs_AbsPhase& pixel, const auto& other) const {
      // The operand takes the form of magnitude and phase first. Phases then add modulo 65536, so
      // 60000 and 10000 give 4464.
      const kbs_AbsPhase factor = Convert()(other);
      pixel.abs *= factor.abs;
      pixel.phase.value = uint16_t(pixel.phase.value + factor.phase.value);
    }
  };
};

KIM_TYPED_IMAGE(kim_AbsPhaseImage, kbs_AbsPhase);
