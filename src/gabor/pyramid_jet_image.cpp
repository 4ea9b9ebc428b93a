/*
 * Interpolates jets from stored filter responses whose grids may get coarser from kernel to
 * kernel. After `init` the caller fills the responses, and `finish` checks them before the first
 * cueAt; reading goes through the same two steps. For each kernel, cueAt locates the point in a
 * Cell between four responses and blends their magnitudes. Images with phases also interpolate the
 * phase, guided by the change expected per pixel. The jet is then scaled to unit length in the
 * shared cue_.
 */
#include "gabor/pyramid_jet_image.h"

#include <bit>
#include <cmath>

#include "gabor/jet_position.h"
#include "gabor/jet_similarity.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhPyrCueImg, kvc_CueImage);
KBS_CLASS(kgc_AbsPyrCueImg, kvc_CueImage);

namespace {

// The four responses around a point, and where it lies between them.
struct Cell {
  // x and y are in units of 1 / `steps` of the grid's spacing; `steps` is a power of two.
  Cell(int64_t x, int64_t y, int64_t steps, int32_t side)
      : xStep(int32_t(x & (steps - 1))),
        yStep(int32_t(y & (steps - 1))),
        fx(float(xStep) / float(steps)),
        fy(float(yStep) / float(steps)) {
    // Shifts and masks make negative positions wrap as well, where a division would round towards
    // 0. With 4 steps and a side of 8, x = -3 gives xStep 1, left 7 and right 0: a quarter of the
    // way from the last column to the first.
    const int shift = std::countr_zero(uint64_t(steps));
    left = int32_t((x >> shift) & (side - 1));
    top = int32_t((y >> shift) & (side - 1));
    right = (left + 1) & (side - 1);
    bottom = (top + 1) & (side - 1);
  }

  int32_t left, top, right, bottom;
  int32_t xStep, yStep;
  float fx, fy;

  template <class Coeff>
  float magnitude(const kim_PixelImage<Coeff>& response) const {
    const Coeff* upper = response.row(top);
    const Coeff* lower = response.row(bottom);
    return (kgc_magnitude(upper[right]) * fx + kgc_magnitude(upper[left]) * (1 - fx)) * (1 - fy) +
           (kgc_magnitude(lower[right]) * fx + kgc_magnitude(lower[left]) * (1 - fx)) * fy;
  }
};

// The change of phase per pixel from a to b, which are `pixels` apart, unwrapped around the
// expected change `step`.
uint32_t slope(uint32_t a, uint32_t b, uint32_t step, int32_t pixels) {
  // Only the deviation from the expected change is read as signed, so the whole change may exceed
  // half a turn as long as the deviation does not. With a step of 20000 over 4 pixels, 80000 is
  // expected, which is 14464 modulo a turn; if b - a is 14864, the rest is 400 and the slope
  // 20100. The shift needs `pixels` to be a power of two, and rounds down.
  const int16_t rest = int16_t(uint16_t(b - a - step * uint32_t(pixels)));
  return uint32_t(rest >> std::countr_zero(uint32_t(pixels))) + step;
}

// Interpolates the phase in a cell: upwards from its lower row in both columns, then to the right.
uint16_t phaseIn(const Cell& cell, const kim_AbsPhaseImage& response, uint32_t stepX,
                 uint32_t stepY, int32_t pixels) {
  const auto inColumn = [&](int32_t column) {
    const uint32_t upper = response(column, cell.top).phase.value;
    const uint32_t lower = response(column, cell.bottom).phase.value;
    // yStep counts from the upper row, so pixels - yStep remain from the lower one, and stepY is
    // the change for one pixel upwards. At yStep 0 this arrives at the upper phase, less the few
    // units that `slope` rounded away.
    return lower + slope(lower, upper, stepY, pixels) * uint32_t(pixels - cell.yStep);
  };
  const uint32_t left = inColumn(cell.left);
  const uint32_t right = inColumn(cell.right);
  // The sums may run over many turns; unsigned arithmetic wraps, and the cast keeps the phase
  // within one.
  return uint16_t(left + slope(left, right, stepX, pixels) * uint32_t(cell.xStep));
}

}  // namespace

template <class Self, class Jets, class Response>
void kgc_PyramidJetImage<Self, Jets, Response>::init(int32_t width, int32_t height,
                                                     const kgc_GaborParam& bank) {
  // `finish` accepts no side larger than the one before it, so the kernels must be ordered to
  // match.
  krt_require(bank.decreasing);
  width_ = width;
  height_ = height;
  cue_.bank = bank;
  cue_.setSize(bank.kernelCount());
  responses_.setSize(bank.kernelCount());
}

template <class Self, class Jets, class Response>
void kgc_PyramidJetImage<Self, Jets, Response>::finish() {
  int32_t largest = width_;
  for (const Response& response : responses_) {
    const int32_t side = response.width();
    krt_require(side > 0 && side <= largest && response.height() == side);
    // Powers of two make width_ / side exact and let Cell and `slope` use masks and shifts. For a
    // width of 256, sides of 256, 128, 128 and 64 pass, but 64 followed by 128 does not.
    krt_require(std::has_single_bit(uint32_t(width_)) && std::has_single_bit(uint32_t(side)));
    largest = side;
  }
}

template <class Self, class Jets, class Response>
void kgc_PyramidJetImage<Self, Jets, Response>::sizeFields(kbs_FieldIo& io) {
  io.version(100);
  io("width =  ", width_);
  io("height = ", height_);
  io("gabor param = ", cue_.bank);
}

template <class Self, class Jets, class Response>
void kgc_PyramidJetImage<Self, Jets, Response>::responseFields(kbs_FieldIo& io) {
  if (io.reading()) {
    // A bank with more kernels than there are bytes left cannot be followed by all its responses.
    // This is checked before `init` makes room for them.
    krt_require(cue_.bank.kernelCount() <= io.in().bytesLeft());
    init(width_, height_, cue_.bank);
  }
  io.label("float image arr:");
  io.lineEnd();
  for (Response& response : responses_) io.value(response);
}

void kgc_APhPyrCueImg::finish() {
  kgc_PyramidJetImage::finish();
  // The offsets must have been set by now. Surplus ones are ignored.
  krt_require(kOffsetArr_.size() >= responses_.size());
  phaseSteps_.setSize(responses_.size());
  // A negative offset becomes the equivalent positive phase: -1 radian is -10430, stored as 55106.
  for (int32_t i = 0; i < phaseSteps_.size(); ++i)
    phaseSteps_[i] = {kgc_phaseFromRadians(kOffsetArr_[i].x),
                      kgc_phaseFromRadians(kOffsetArr_[i].y)};
}

const kgc_APhCue& kgc_APhPyrCueImg::cueAt(float x, float y) const {
  const int32_t column = krt_roundToInt32(x);
  const int32_t row = krt_roundToInt32(y);
  for (int32_t i = 0; i < responses_.size(); ++i) {
    const kim_AbsPhaseImage& response = responses_[i];
    const int32_t pixels = width_ / response.width();
    // With the spacing in pixels as `steps`, xStep and yStep count whole pixels, as phaseIn needs.
    // For a width of 256 and a side of 64, column 130 gives left 32 and xStep 2.
    const Cell cell(column, row, pixels, response.width());
    const PhaseStep& step = phaseSteps_[i];
    cue_.coeffArr[i] = {cell.magnitude(response),
                        kbs_Phase(phaseIn(cell, response, step.x, step.y, pixels))};
  }
  kgc_scaleToUnit(cue_.coeffArr.data(), cue_.size());
  return cue_;
}

kvc_CueCollection& kgc_APhPyrCueImg::cues(const kge_Cluster2D&, kvc_CueCollection&) const {
  krt_fatal();
}

void kgc_APhPyrCueImg::fields(kbs_FieldIo& io) {
  sizeFields(io);
  io.label("k offset arr:");
  io.lineEnd();
  io.value(kOffsetArr_);  // the next label follows on the same line
  responseFields(io);
  // The phase steps are not stored, so they are derived again once offsets and responses are
  // there.
  if (io.reading()) finish();
}

const kgc_AbsCue& kgc_AbsPyrCueImg::cueAt(float x, float y) const {
  const int32_t steps = subPixelPrecision_ ? 256 : 1;  // per pixel
  const int32_t column = krt_roundToInt32(double(x) * steps);
  const int32_t row = krt_roundToInt32(double(y) * steps);
  for (int32_t i = 0; i < responses_.size(); ++i) {
    const kim_FloatImage& response = responses_[i];
    const int32_t side = response.width();
    // Here a step is a fraction of a pixel. With sub-pixel precision, a width of 256 and a side of
    // 64, a cell has 1024 steps: x = 10.5 becomes column 2688, which gives left 2 and fx 0.625.
    const Cell cell(column, row, int64_t(width_ / side) * steps, side);
    cue_.coeffArr[i] = cell.magnitude(response);
  }
  // Unlike jets with phases, these are scaled in single precision.
  const float squares = kgc_absProduct(cue_.coeffArr.data(), cue_.coeffArr.data(), cue_.size());
  // A jet of zeros stays as it is, since it has no length to divide by.
  if (squares > 0) {
    const float factor = 1 / std::sqrt(squares);
    for (float& coeff : cue_.coeffArr) coeff *= factor;
  }
  return cue_;
}

kvc_CueCollection& kgc_AbsPyrCueImg::cues(const kge_Cluster2D& points,
                                          kvc_CueCollection& out) const {
  fillJets(points, cue_.bank, kbs_as<kgc_AbsHomCueArr>(out));
  return out;
}

void kgc_AbsPyrCueImg::fields(kbs_FieldIo& io) {
  sizeFields(io);
  io("sub pixel precision = ", subPixelPrecision_);
  responseFields(io);
  if (io.reading()) finish();
}

// The header declares these two instantiations extern, and the template's members are defined only
// here, so another kind of response needs its own line in both places.
template class kgc_PyramidJetImage<kgc_APhPyrCueImg, kgc_APhHomCueArr, kim_AbsPhaseImage>;
template class kgc_PyramidJetImage<kgc_AbsPyrCueImg, kgc_AbsHomCueArr, kim_FloatImage>;
