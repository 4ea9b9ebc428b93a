// A Gabor kernel is a short piece of a wave: a sine and a cosine with the wave vector k, faded out
// by a Gaussian bell whose width is sigma / |k|,
//
//   g(x) = |k|^2 / sigma^2  exp(-|k|^2 |x|^2 / (2 sigma^2))  (exp(i k . x) - mean).
//
// Laid over a picture and summed, it tells how strongly stripes of that direction and width show at
// that place (the magnitude of the complex sum), and where exactly they lie (its phase). Taking the
// mean away makes it blind to the brightness. Kernels of all lengths of k have the same shape, only
// larger or smaller; together, in several sizes and directions, they describe the texture around a
// point, much as the first cells of the visual cortex do.
//
// A kernel of long waves is applied to a coarse level of the pyramid instead. Measured in a
// level's own pixels, k doubles from level to level. The coarsest level with at least four pixels
// per wavelength is used, so all kernels cover about the same number of pixels. A point of the full
// picture lies somewhere inside a coarse pixel; its offset from the pixel's centre shifts the
// phase, by a factor for its column and one for its row.
//
// The picture's y grows downwards and that of k upwards, and a response is a correlation of the
// pixels with the conjugated kernel. Both are accounted for by mirroring the kernel's columns.
#include "gabor/spatial_kernel.h"

#include <algorithm>
#include <cmath>

#include "image/complex_image.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_SpcKernel, kbs_Object);

namespace {

// Samples g(x) with mirrored columns, and subtracts its mean.
void fillKernel(const kts_Float2DVec& k, float sigma, kim_ComplexImage& kernel) {
  const int32_t half = kernel.width() / 2;
  const double ratio = k.sqrNorm() / double(sigma * sigma);
  for (int32_t y = -half; y <= half; ++y) {
    kbs_Complex* pixel = kernel.row(y + half);
    for (int32_t x = half; x >= -half; --x) {
      const double angle = k.x * float(x) + k.y * float(y);
      const double height = ratio * std::exp(-(double(x) * x + double(y) * y) * ratio * 0.5);
      *pixel++ = {float(height * std::cos(angle)), float(height * std::sin(angle))};
    }
  }
  kbs_Complex sum;
  for (int32_t i = 0; i < kernel.size(); ++i) {
    sum.re += kernel.data()[i].re;
    sum.im += kernel.data()[i].im;
  }
  kernel.add(kbs_Complex(-(sum.re / float(kernel.size())), -(sum.im / float(kernel.size()))));
}

// exp(i k d) for the offset d of each full-resolution pixel from the centre of a coarse pixel.
void fillPhases(float k, kbs_ComplexArr& phases) {
  const float toCentre = k * (float(phases.size() - 1) * 0.5f);
  const kbs_Complex step(std::cos(k), std::sin(k));
  kbs_Complex phase(std::cos(toCentre), -std::sin(toCentre));
  for (kbs_Complex& entry : phases) {
    entry = phase;
    phase = {phase.re * step.re - phase.im * step.im, phase.re * step.im + phase.im * step.re};
  }
}

}  // namespace

void kgc_SpcKernel::init(const kts_Float2DVec& waveVector, float envelope, float extent,
                         int32_t width, int32_t highest) {
  if (width == size && waveVector == k && envelope == sigma && extent == precision &&
      highest == maxLevel && reKernel.size() > 0)
    return;
  const double absSquare = waveVector.sqrNorm();
  krt_require(std::isfinite(absSquare) && absSquare > 0);
  krt_require(std::isfinite(envelope * envelope) && envelope * envelope > 0);
  krt_require(std::isfinite(extent) && extent >= 0);
  k = waveVector;
  sigma = envelope;
  precision = extent;
  size = width;
  maxLevel = highest;

  // The largest |k|^2: (pi / 2)^2, or four pixels per wavelength, plus a little for rounding.
  constexpr double longestSquare = 2.4676478403823667;
  kts_Float2DVec levelK = k;
  for (level = 0; level < maxLevel; ++level) {
    const kts_Float2DVec doubled = levelK + levelK;
    if (doubled.sqrNorm() > longestSquare) break;
    levelK = doubled;
  }
  const int32_t levelSize = level < 32 ? size >> level : 0;
  krt_require(levelSize >= 1);

  const double reach = 0.77 * precision * std::sqrt(2 * double(sigma * sigma) / levelK.sqrNorm());
  const int32_t fitted = reach >= levelSize - 1 ? levelSize - 1 : int32_t(reach) + 1;
  const int32_t side = fitted | 1;
  kim_ComplexImage kernel(side, side);
  fillKernel(levelK, sigma, kernel);

  // The centre tap is scaled to this integer: at most 32767, and small enough for a response to fit
  // into 32 bits.
  const float finest = float(std::min(8388608 / (int64_t(side) * side), int64_t(32767)));
  const float centre = kernel(side / 2, side / 2).re;
  scale = finest > 0 ? centre / finest : 0;
  const float limit = 32767 * scale;
  if (limit > 0) {
    for (int32_t i = 0; i < kernel.size(); ++i) {
      kbs_Complex& value = kernel.data()[i];
      value = {std::clamp(value.re, -limit, limit), std::clamp(value.im, -limit, limit)};
    }
    reKernel.assignRange(kernel, 1, -limit, limit);
    imKernel.assignRange(kernel, 2, -limit, limit);
  } else {  // such as a kernel of one pixel, which is 0 once its mean is subtracted
    reKernel.setSize(side, side);
    imKernel.setSize(side, side);
    reKernel.fill(0);
    imKernel.fill(0);
  }

  xPhaseArr.setSize(1 << level);
  yPhaseArr.setSize(1 << level);
  fillPhases(k.x, xPhaseArr);
  fillPhases(-k.y, yPhaseArr);
}

bool kgc_SpcKernel::operator==(const kbs_Object& other) const {
  const kgc_SpcKernel* kernel = kbs_maybe<kgc_SpcKernel>(&other);
  return kernel && k == kernel->k && sigma == kernel->sigma && precision == kernel->precision &&
         scale == kernel->scale && size == kernel->size && level == kernel->level &&
         maxLevel == kernel->maxLevel;
}

void kgc_SpcKernel::clear() {
  reKernel.clear();
  imKernel.clear();
  xPhaseArr.clear();
  yPhaseArr.clear();
  sigma = precision = scale = 0;
  size = level = maxLevel = 0;
}

ksm_OutStream& kgc_SpcKernel::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  krt_fatal();
}

ksm_InStream& kgc_SpcKernel::read(ksm_InStream& in) {
  kbs_Object::read(in);
  krt_fatal();
}
