/*
 * Cuts a square patch out of an image and turns it into a magnitude spectrum, and converts
 * frequencies into radii within such a spectrum.
 */
#include "featurevector/creator/patch_spectrum.h"

#include <bit>
#include <numbers>

#include "featurevector/image_utils.h"
#include "image/face_side.h"

void qfr_requirePatchWidth(int32_t width) {
  krt_require(width >= 8 && width <= kim_MAX_FACE_SIDE && std::has_single_bit(uint32_t(width)));
}

kts_IntRect qfr_patchAround(const kts_Float2DVec& centre, int32_t width) {
  const int32_t half = width / 2;
  const int32_t x = int16_t(krt_roundToInt32(centre.x));
  const int32_t y = int16_t(krt_roundToInt32(centre.y));
  return {x - half, y - half, x + half, y + half};
}

const kim_FloatImage& qfr_PatchSpectrum::at(const kim_Image& image, const kts_Float2DVec& centre,
                                            int32_t width) {
  qfr_requirePatchWidth(width);
  patch_.assignSection(image, qfr_patchAround(centre, width));
  qfr_fermiWindowPatch(patch_);
  qfr_standardizePatch(patch_);
  fft_.forward(patch_, spectrum_);
  return spectrum_;
}

// A frequency of pi radians per pixel lies half a patch width from the zero frequency. With a
// width of 32, a lowest frequency of 0.5 becomes 0.5 / pi * 16 = 2.55 cells.
qfr_FrequencyBand::qfr_FrequencyBand(float lowest, float limit, int32_t patchWidth)
    : innerRadius_(float(lowest / std::numbers::pi * (patchWidth / 2))),
      outerRadius_(float(limit / std::numbers::pi * (patchWidth / 2))) {}
