#include "featurevector/operators/fd2_abs_map.h"

#include <cmath>

#include "featurevector/creator/patch_spectrum.h"
#include "featurevector/image_utils.h"
#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qop_Fd2AbsVecMap, qop_SpectrumMap);
KBS_CLASS(qqc_Fd2AbsVecMap, qop_SpectrumMap);

static void makeWindow(int32_t side, kim_FloatImage& window) {
  const int32_t half = side / 2;
  window.setSize(side, side);
  for (int32_t y = 0; y < side; ++y)
    for (int32_t x = 0; x < side; ++x)
      window(x, y) =
          qfr_softCircleWeight(half - x, half - y, float(half - side / 8), 8 / float(half));
}

void qop_normalizeSpectrum(kts_FloatVec& vec) {
  const float squares = kbs_dotProductFloat(vec.data(), vec.data(), vec.size());
  if (squares > 0) vec *= float(1 / std::sqrt(double(squares)));
}

// Unlike qfr_fermiWindowPatch, this rounds each weighted pixel to float.
void qop_SpectrumMap::fadeIntoMean(const kts_FloatVec& pixels, int32_t side) const {
  if (work_->window.width() != side) makeWindow(side, work_->window);
  float sum = 0;
  for (float pixel : pixels) sum += pixel;
  const double mean = sum / float(pixels.size());

  work_->patch.setSize(side, side);
  const float* weights = work_->window.data();
  float* patch = work_->patch.data();
  for (int32_t i = 0; i < pixels.size(); ++i)
    patch[i] = float((1 - double(weights[i])) * mean + double(pixels[i] * weights[i]));
}

void qop_SpectrumMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  const int32_t side = width == -1 ? krt_roundToInt32(std::sqrt(double(in.size()))) : width;
  qfr_requirePatchWidth(side);
  krt_require(side * side == in.size());
  fadeIntoMean(in, side);
  work_->fft.forward(work_->patch, work_->spectrum);

  const qfr_FrequencyBand band(fMin, fMax, side);
  out.setSize(0);
  qfr_forEachFrequency(work_->spectrum, [&](float radius, float magnitude) {
    if (band.contains(radius)) out.append(radius * magnitude);
  });
  qop_normalizeSpectrum(out);
}

void qop_SpectrumMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  if (io.reading() || !io.isText() || width != -1) io.optional("width = ", width);
  io("f min = ", fMin);
  io("f max = ", fMax);
}
