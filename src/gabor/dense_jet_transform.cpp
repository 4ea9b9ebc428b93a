// The spectrum gives the responses of a kernel on a coarse grid, `step` pixels apart. They are
// interpolated bilinearly, first vertically and then along the rows. The responses come
// demodulated, without the kernel's carrier wave, so their phases change slowly and can be
// interpolated the shorter way round. The carrier is then added back as a phase for each column and
// row.
//
// The table of jets is filled kernel by kernel, so at first each row of pixels holds all values of
// the first kernel, then those of the next. At the end every row is transposed into jets.
#include "gabor/dense_jet_transform.h"

#include <algorithm>
#include <bit>

#include "gabor/dense_jet_image.h"
#include "gabor/jet_similarity.h"
#include "gabor/phase_math.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhHomTrf, kvc_Trafo);
KBS_CLASS(kgc_AbsHomTrf, kvc_Trafo);

namespace {

struct Grid {
  int32_t shift;  // log2 of the distance between grid points, in pixels
  int32_t step() const { return 1 << shift; }
};

// The carrier wave that a kernel's responses lack, in 16-bit phase units.
struct Wave {
  Wave(const kts_Float2DVec& k, const Grid& grid, int32_t imageSide)
      : gridColumn(kgc_phaseFromRadians(k.x * float(grid.step()))),
        column(kgc_phaseFromRadians(k.x)),
        ky(k.y),
        side(imageSide) {}
  uint16_t row(int32_t y) const { return kgc_phaseFromRadians(float(side - y) * ky); }

  uint16_t gridColumn;
  uint16_t column;
  float ky;
  int32_t side;
};

// The change of phase per pixel between two grid points.
int32_t slope(const kbs_AbsPhase& from, const kbs_AbsPhase& to, const Grid& grid) {
  return int16_t(uint16_t(to.phase.value - from.phase.value)) >> grid.shift;
}

float between(float a, float b, int32_t i, const Grid& grid) {
  const float t = float(i) / float(grid.step());
  return (1 - t) * a + t * b;
}
kbs_AbsPhase between(const kbs_AbsPhase& a, const kbs_AbsPhase& b, int32_t i, const Grid& grid) {
  return {between(a.abs, b.abs, i, grid),
          kbs_Phase(uint16_t(a.phase.value + slope(a, b, grid) * i))};
}

// The pixels from one grid point up to the next.
void fillPixels(float from, float to, const Grid& grid, const Wave&, uint32_t, float* out) {
  const float change = (to - from) / float(grid.step());
  for (int32_t i = 0; i < grid.step(); ++i, from += change) out[i] = from;
}
void fillPixels(const kbs_AbsPhase& from, const kbs_AbsPhase& to, const Grid& grid,
                const Wave& wave, uint32_t wavePhase, kbs_AbsPhase* out) {
  const float change = (to.abs - from.abs) / float(grid.step());
  const uint32_t turn = uint32_t(slope(from, to, grid)) + wave.column;
  float abs = from.abs;
  uint32_t phase = from.phase.value + wavePhase;
  for (int32_t i = 0; i < grid.step(); ++i, abs += change, phase += turn)
    out[i] = {abs, kbs_Phase(uint16_t(phase))};
}

// Interpolates a response to the picture's full size and writes row y to out + y * stride. `row` is
// scratch space for one row of the grid.
template <class Coeff>
void spread(const kim_PixelImage<Coeff>& response, const kts_Float2DVec& kOffset, int32_t side,
            Coeff* row, Coeff* out, int64_t stride) {
  const int32_t points = response.width();
  if (points == side) {  // already at full resolution, and not demodulated
    for (int32_t y = 0; y < side; ++y) std::copy_n(response.row(y), side, out + y * stride);
    return;
  }
  const Grid grid = {std::countr_zero(uint32_t(side / points))};
  const Wave wave(kOffset, grid, side);
  for (int32_t y = 0; y < side; ++y, out += stride) {
    const Coeff* upper = response.row(y >> grid.shift);
    const Coeff* lower = response.row(((y >> grid.shift) + 1) & (points - 1));
    for (int32_t i = 0; i < points; ++i)
      row[i] = between(upper[i], lower[i], y & (grid.step() - 1), grid);
    uint32_t wavePhase = wave.row(y);
    for (int32_t i = 0; i < points; ++i, wavePhase += wave.gridColumn)
      fillPixels(row[i], row[(i + 1) & (points - 1)], grid, wave, wavePhase,
                 out + (i << grid.shift));
  }
}

// Transposes a row from kernel order to jet order, and scales each jet to length 1.
template <class Coeff>
void orderRow(Coeff* row, int32_t pixels, int32_t kernels, Coeff* work) {
  for (int32_t i = 0; i < kernels; ++i)
    for (int32_t x = 0; x < pixels; ++x)
      work[int64_t(x) * kernels + i] = row[int64_t(i) * pixels + x];
  for (int32_t x = 0; x < pixels; ++x) kgc_scaleToUnit(work + int64_t(x) * kernels, kernels);
  std::copy_n(work, int64_t(pixels) * kernels, row);
}

}  // namespace

template <class Self, class Image, class Response>
const kbs_ClassId& kgc_DenseJetTrafo<Self, Image, Response>::cueImageClass() const {
  return Image::descriptor();
}

template <class Self, class Image, class Response>
void kgc_DenseJetTrafo<Self, Image, Response>::transform(const kim_Image& image,
                                                         kvc_CueImage& out) {
  using Coeff = typename Image::Jet::Coeff;
  Image& target = kbs_as<Image>(out);
  const int32_t side = image.width();
  krt_require(image.height() == side);
  this->prepare(side);
  this->frqTrafo_.forward(image, this->spectrum_);
  target.init(side, side, this->bank());
  const int32_t kernels = this->bank().kernelCount();
  if (kernels == 0) return;

  const int64_t rowSize = int64_t(side) * kernels;
  Coeff* table = target.jets().row(0);
  krt_TmplArr<Coeff> row;
  row.setSize(int32_t(rowSize));
  for (int32_t i = 0; i < kernels; ++i) {
    this->frqTrafo_.response(i, this->spectrum_, response_);
    spread<Coeff>(response_, this->frqTrafo_.kernel(i).kOffset, side, row.data(),
                  table + int64_t(i) * side, rowSize);
  }
  for (int32_t y = 0; y < side; ++y) orderRow(table + y * rowSize, side, kernels, row.data());
}

template class kgc_DenseJetTrafo<kgc_APhHomTrf, kgc_APhHomCueImg, kim_AbsPhaseImage>;
template class kgc_DenseJetTrafo<kgc_AbsHomTrf, kgc_AbsHomCueImg, kim_FloatImage>;
