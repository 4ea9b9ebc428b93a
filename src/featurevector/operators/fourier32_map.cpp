// The transform is a radix-2 FFT whose stages halve their results, so that they stay in 16 bits. It
// runs down the columns of a block, neighbouring columns side by side in the lanes of a register.
#include "featurevector/operators/fourier32_map.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "featurevector/operators/fd2_abs_map.h"
#include "image/byte_image.h"
#include "image/soft_circle.h"
#include "kernel/runtime/object_class.h"
#include "kernel/runtime/wide.h"

KBS_CLASS(qop_Fourier32ImgVecMap, kim_ImageVecMap);

namespace {

constexpr int32_t side = 32;
constexpr int32_t half = side / 2;
constexpr int32_t fullWeight = 16384;

constexpr int32_t bitReversed[side] = {0, 16, 8, 24, 4, 20, 12, 28, 2, 18, 10, 26, 6, 22, 14, 30,
                                       1, 17, 9, 25, 5, 21, 13, 29, 3, 19, 11, 27, 7, 23, 15, 31};
// 32768 sin(pi i / 16). The cosines begin at index 8.
constexpr int32_t sines[24] = {0,     6393,  12540,  18205,  23170,  27246,  30274,  32138,
                               32768, 32138, 30274,  27246,  23170,  18205,  12540,  6393,
                               0,     -6393, -12540, -18205, -23170, -27246, -30274, -32138};

struct Row {
  int16_t re[side];
  int16_t im[side];
};
using Block = std::array<Row, side>;
using Window = std::array<int16_t, side * side>;

Window makeWindow() {
  Window window;
  for (int32_t i = 0; i < side * side; ++i) {
    const float weight = kim_softCircleWeight(i % side - half, i / side - half, side);
    window[size_t(i)] = int16_t(krt_roundToInt32(weight * fullWeight));
  }
  return window;
}

// The transform leaves frequency 0 in its first row, a spectrum has it in the middle.
constexpr size_t uncentred(int32_t index) { return size_t((index + half) % side); }

// The first two stages, whose twiddle factors are 1 and -i.
KRT_INLINE void radix4(Row* rows, int32_t first, int32_t end) {
  const auto quarter = [](int32_t sum) { return int16_t((sum + 2) >> 2); };
  Row &a = rows[0], &b = rows[1], &c = rows[2], &d = rows[3];
  for (int32_t i = first; i < end; ++i) {
    const int32_t sumRe = a.re[i] + b.re[i], sumIm = a.im[i] + b.im[i];
    const int32_t diffRe = a.re[i] - b.re[i], diffIm = a.im[i] - b.im[i];
    const int32_t otherRe = c.re[i] + d.re[i], otherIm = c.im[i] + d.im[i];
    const int32_t turnedRe = c.im[i] - d.im[i], turnedIm = d.re[i] - c.re[i];
    a.re[i] = quarter(sumRe + otherRe);
    a.im[i] = quarter(sumIm + otherIm);
    b.re[i] = quarter(diffRe + turnedRe);
    b.im[i] = quarter(diffIm + turnedIm);
    c.re[i] = quarter(sumRe - otherRe);
    c.im[i] = quarter(sumIm - otherIm);
    d.re[i] = quarter(diffRe - turnedRe);
    d.im[i] = quarter(diffIm - turnedIm);
  }
}

// The sums are unsigned, since at the very end of the range they wrap around.
KRT_INLINE void butterfly(Row& a, Row& b, int32_t angle, int32_t first, int32_t end) {
  const int32_t cosine = sines[angle + 8];
  const int32_t sine = sines[angle];
  for (int32_t i = first; i < end; ++i) {
    const auto turnedRe = uint32_t(cosine * b.re[i] + sine * b.im[i]);
    const auto turnedIm = uint32_t(cosine * b.im[i] - sine * b.re[i]);
    const auto re = uint32_t((a.re[i] + 1) * 32768);
    const auto im = uint32_t((a.im[i] + 1) * 32768);
    a.re[i] = int16_t((re + turnedRe) >> 16);
    a.im[i] = int16_t((im + turnedIm) >> 16);
    b.re[i] = int16_t((re - turnedRe) >> 16);
    b.im[i] = int16_t((im - turnedIm) >> 16);
  }
}

// The rows must be in bit-reversed order.
void transformColumns(Row* rows, int32_t first, int32_t end) {
  krt_wide([=] {
    for (int32_t group = 0; group < side; group += 4) radix4(rows + group, first, end);
    for (int32_t distance = 4; distance < side; distance *= 2)
      for (int32_t group = 0; group < side; group += 2 * distance)
        for (int32_t k = 0; k < distance; ++k)
          butterfly(rows[group + k], rows[group + k + distance], k * (half / distance), first, end);
  });
}

// Fades the pixels into their mean, spreads them over the signed 16-bit range and transposes them.
void loadPixels(const kim_ByteImage& image, Block& block) {
  static const Window window = makeWindow();
  int32_t sum = 0;
  for (int32_t i = 0; i < side * side; ++i) sum += image.data()[i];
  const int32_t mean = sum * 256 / (side * side);

  for (int32_t y = 0; y < side; ++y) {
    for (int32_t x = 0; x < side; ++x) {
      const int32_t weight = window[size_t(y * side + x)];
      const int32_t own = (image(x, y) * weight + 32) >> 6;
      const int32_t background = (mean * (fullWeight - weight) + fullWeight / 2) >> 14;
      block[size_t(bitReversed[x])].re[y] = int16_t(own + background - 32768);
    }
  }
}

// Only the horizontal frequencies from `first` up to `end` are computed.
void transform(const kim_ByteImage& image, int32_t first, int32_t end, Block& spectrum) {
  Block horizontal = {};
  loadPixels(image, horizontal);
  transformColumns(horizontal.data(), 0, side);
  for (int32_t y = 0; y < side; ++y) {
    Row& row = spectrum[size_t(bitReversed[y])];
    for (int32_t x = first; x < end; ++x) {
      row.re[x] = horizontal[uncentred(x)].re[y];
      row.im[x] = horizontal[uncentred(x)].im[y];
    }
  }
  transformColumns(spectrum.data(), first, end);
}

double weightAt(float frequency) {
  const double fourRadii = frequency / std::numbers::pi * 64;
  return std::nearbyint(fourRadii * fourRadii);
}

}  // namespace

// Walks the upper half of the spectrum. Its right side is taken from the mirror image, so that only
// the left columns have to be transformed.
const qop_Fourier32ImgVecMap::Band& qop_Fourier32ImgVecMap::band() const {
  Band& band = *band_;
  if (band.fMin == fMin && band.fMax == fMax) return band;
  band = {fMin, fMax, {}, side, 0};
  const double lowest = weightAt(fMin);
  const double limit = weightAt(fMax);
  for (int32_t dy = half; dy > 0; --dy) {
    for (int32_t dx = -half; dx < half; ++dx) {
      const int32_t weight = 16 * (dx * dx + dy * dy);
      if (!(weight >= lowest && weight < limit)) continue;
      const int32_t x = half - std::abs(dx);
      band.frequencies.push_back({x, dx < 0 ? half - dy : (half + dy) % side, weight});
      band.firstX = std::min(band.firstX, x);
      band.endX = std::max(band.endX, x + 1);
    }
  }
  return band;
}

void qop_Fourier32ImgVecMap::map(const kim_Image& image, kts_FloatVec& out) const {
  const auto& patch = kbs_as<kim_ByteImage>(image);
  krt_require(patch.width() == side && patch.height() == side);
  const Band& selected = band();
  Block spectrum;
  transform(patch, selected.firstX, selected.endX, spectrum);

  out.setSize(int32_t(selected.frequencies.size()));
  float* next = out.data();
  for (const auto& [x, y, weight] : selected.frequencies) {
    const int64_t re = spectrum[uncentred(y)].re[x];
    const int64_t im = spectrum[uncentred(y)].im[x];
    *next++ = std::sqrt(float(re * re + im * im) * float(weight));
  }
  if (normalize) qop_normalizeSpectrum(out);
}

void qop_Fourier32ImgVecMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("f min = ", fMin);
  io("f max = ", fMax);
  io.optional("normalize = ", normalize);
}
