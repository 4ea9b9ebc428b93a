// The kernels of spatial_kernel.cpp in the spectrum. The Fourier transform of a Gaussian times a
// wave is again a Gaussian bell, centred on the wave vector k:
//
//   G(w) = 2 pi (exp(-sigma^2 |w - k|^2 / (2 |k|^2)) - exp(-sigma^2 (|w|^2 + |k|^2) / (2 |k|^2)))
//
// The second bell lies around the zero frequency and cancels the first one there: the kernel does
// not see the brightness.
//
// To filter a whole picture, its spectrum is multiplied by the kernel's and transformed back. As
// the bell is narrow, only a square around k matters. The inverse transform of that square alone
// gives the response on a coarser grid and demodulated: it lacks the wave of the square's centre,
// kOffset. Nothing else is lost.
//
// A picture of n pixels a side has the frequencies from -n/2 to n/2 - 1, in steps of 2 pi / n. Its
// spectrum shows them from left to right and, as y grows downwards and that of k upwards, from the
// bottom to the top.
#include "gabor/frequency_kernel.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <utility>

#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_FrqKernel, kbs_Object);

// Shifts the range of `length` that starts at `low` into [0, size). Returns the change of `low`.
static int32_t moveInside(int32_t& low, int32_t length, int32_t size) {
  const int32_t inside = std::clamp(low, 0, size - length);
  return inside - std::exchange(low, inside);
}

void kgc_FrqKernel::init(const kts_Float2DVec& waveVector, float envelope, float extent,
                         int32_t width) {
  const float absSquare = float(waveVector.sqrNorm());
  const float sigmaSquare = envelope * envelope;
  krt_require(std::isfinite(absSquare) && absSquare > 0);
  krt_require(std::isfinite(sigmaSquare) && sigmaSquare > 0);
  krt_require(std::isfinite(extent) && extent >= 0);
  krt_require(width > 0 && std::has_single_bit(uint32_t(width)));
  k = waveVector;
  sigma = envelope;
  precision = extent;
  imageWidth = width;

  const double step = 2 * std::numbers::pi / width;
  const double reach =
      std::sqrt(2 * double(absSquare) / (step * step * double(sigmaSquare))) * precision;
  const int32_t needed = std::max(int32_t(std::min(reach, double(width))) + 1, width / 8);
  const int32_t side = int32_t(std::min(std::bit_ceil(uint32_t(needed)), uint32_t(width)));
  widthExp = std::countr_zero(uint32_t(side));
  kernel.setSize(side, side);

  // The square is centred on k, truncated to the grid, and then shifted to fit into the spectrum.
  const int32_t half = side / 2;
  const auto gridPoint = [&](float component) {
    return int32_t(std::clamp(component / step, -double(width), double(width)));
  };
  const int32_t x = gridPoint(k.x);
  const int32_t y = gridPoint(k.y);
  int32_t left = x - half + width / 2;
  int32_t top = width / 2 - y - half;
  kOffset = {float(x * step), float(y * step)};
  if (const int32_t moved = moveInside(left, 2 * half, width))
    kOffset.x = float(kOffset.x + moved * step);
  if (const int32_t moved = moveInside(top, 2 * half, width))
    kOffset.y = float(kOffset.y - moved * step);
  section = kts_IntRect(left, top, left + 2 * half, top + 2 * half);

  const double factor = -double(sigmaSquare) / (2 * double(absSquare));
  double wy = kOffset.y + half * step;
  for (int32_t row = 0; row < side; ++row, wy -= step) {
    double wx = kOffset.x - half * step;
    for (int32_t column = 0; column < side; ++column, wx += step) {
      const double dx = wx - k.x;
      const double dy = wy - k.y;
      kernel(column, row) = float(2 * std::numbers::pi *
                                  (std::exp(factor * (dx * dx + dy * dy)) -
                                   std::exp(factor * (wx * wx + wy * wy + absSquare))));
    }
  }
}

bool kgc_FrqKernel::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

void kgc_FrqKernel::clear() {
  kernel.clear();
  sigma = precision = 0;
  widthExp = imageWidth = 0;
}

void kgc_FrqKernel::fields(kbs_FieldIo& io) {
  io.version(100);
  io("kernel =      ", kernel);
  io("k =           ", k);
  io("sigma =       ", sigma);
  io("precision =   ", precision);
  io("k offset =    ", kOffset);
  io("width exp =   ", widthExp);
  io("section =     ", section);
  io("image width = ", imageWidth);
}
