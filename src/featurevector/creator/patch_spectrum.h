// The fine texture around a landmark, as the magnitude spectrum of a square patch.
#pragma once

#include <cmath>

#include "gabor/fft2d.h"
#include "image/float_image.h"
#include "tensor/rect.h"

// Fatal unless the width is a power of two from 8 to kim_MAX_FACE_SIDE.
void qfr_requirePatchWidth(int32_t width);

// The square around the nearest pixel. An odd width counts as the even one below it.
kts_IntRect qfr_patchAround(const kts_Float2DVec& centre, int32_t width);

// Keep one as work state: its buffers and tables serve the next patch too.
class qfr_PatchSpectrum {
 public:
  // Cuts the patch out around the nearest pixel, windows and standardises it, and transforms it.
  // Beyond the borders the image repeats its edge. The next call overwrites the result.
  const kim_FloatImage& at(const kim_Image& image, const kts_Float2DVec& centre, int32_t width);

 private:
  kim_FloatImage patch_;
  kim_FloatImage spectrum_;
  kgc_Fft2D fft_;
};

// Calls visit(radius, magnitude) row by row for all cells above the zero frequency; the lower half
// only mirrors them. The radius is the distance from the zero frequency, in cells.
template <class Visit>
void qfr_forEachFrequency(const kim_FloatImage& spectrum, const Visit& visit) {
  const int32_t half = spectrum.width() / 2;
  for (int32_t y = 0; y < half; ++y) {
    for (int32_t x = 0; x < spectrum.width(); ++x) {
      const float dx = float(half - x);
      const float dy = float(half - y);
      visit(std::sqrt(dx * dx + dy * dy), spectrum(x, y));
    }
  }
}

// The ring of a spectrum between two frequencies, given in radians per pixel.
class qfr_FrequencyBand {
 public:
  qfr_FrequencyBand(float lowest, float limit, int32_t patchWidth);
  bool contains(float radius) const { return radius >= innerRadius_ && radius < outerRadius_; }

 private:
  float innerRadius_;
  float outerRadius_;
};
