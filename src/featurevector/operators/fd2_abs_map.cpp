/*
 * Copies the input into a square scratch image, fades and transforms it, and gathers the band's
 * weighted magnitudes in the order in which qfr_forEachFrequency visits them.
 */
#include "featurevector/operators/fd2_abs_map.h"

#include <algorithm>
#include <cmath>

#include "featurevector/creator/patch_spectrum.h"
#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qop_Fd2AbsVecMap, qop_SpectrumMap);
KBS_CLASS(qqc_Fd2AbsVecMap, qop_SpectrumMap);

void qop_normalizeSpectrum(kts_FloatVec& vec) {
  const float squares = kbs_dotProductFloat(vec.data(), vec.data(), vec.size());
  // An all-zero vector stays as it is, since a division by its length would turn it into NaN.
  if (squares > 0) vec *= float(1 / std::sqrt(double(squares)));
}

void qop_SpectrumMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  // A length of 256 gives 16. So does 260, whose root is 16.12, and the comparison of 16 * 16 with
  // the length then rejects it.
  const int32_t side = width == -1 ? krt_roundToInt32(std::sqrt(double(in.size()))) : width;
  qfr_requirePatchWidth(side);
  krt_require(side * side == in.size());
  work_->patch.setSize(side, side);
  std::copy(in.begin(), in.end(), work_->patch.data());
  work_->window.fadeIntoMean(work_->patch);
  work_->fft.forward(work_->patch, work_->spectrum);

  const qfr_FrequencyBand band(fMin, fMax, side);
  // The input has been copied by now, so in and out may be the same vector.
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
