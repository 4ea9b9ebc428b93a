/*
 * Scores a square patch by adding up one table entry for each frequency in the first half of its
 * spectrum. The pixels are copied into a scratch image, windowed, standardised and transformed,
 * and each step works on the result of the one before. The arrays are checked once, after reading,
 * and the evaluation relies on their sizes.
 */
#include "patchfeature/feature/fourier_feature.h"

#include <bit>
#include <cmath>
#include <span>

#include "kernel/runtime/object_class.h"
#include "patchfeature/feature/table_bin.h"

KBS_CLASS(qpf_FourierFeature, qpf_SizedFeature);

// Unlike qfr_standardizePatch, this rounds the deviation to float before inverting it.
static void standardise(kim_FloatImage& patch) {
  const std::span<float> pixels(patch.data(), size_t(patch.size()));
  float sum = 0;
  float sumOfSquares = 0;
  for (const float pixel : pixels) {
    sum += pixel;
    sumOfSquares += pixel * pixel;
  }
  const float mean = sum / float(pixels.size());
  const float deviation = std::sqrt(sumOfSquares / float(pixels.size()) - mean * mean);
  // A flat patch gets 0 here, so its pixels all become 0 instead of being divided by 0.
  const float invDev = deviation > 0 ? float(1.0 / deviation) : 0.0f;
  for (float& pixel : pixels) pixel = (pixel - mean) * invDev;
}

float qpf_FourierFeature::activity(const uint8_t* patch, int32_t stride, float, float) const {
  if (frequencies() == 0) return 0;
  Work& work = *work_;
  const int32_t side = patchSize.width;
  work.patch.setSize(side, side);
  for (int32_t y = 0; y < side; ++y)
    std::copy_n(patch + ptrdiff_t(y) * stride, side, work.patch.row(y));

  work.window.fadeIntoMean(work.patch);
  // The window has changed the pixels, so the mean and deviation must be taken after it.
  standardise(work.patch);
  work.fft.forward(work.patch, work.spectrum);

  const float* amplitudes = work.spectrum.data();
  float sum = 0;
  for (int64_t i = 0, end = frequencies(); i < end; ++i)
    sum += actArr[i * tblSize + qpf_tableBin(amplitudes[i] * facArr[i] - thrArr[i], tblSize)];
  return sum;
}

void qpf_FourierFeature::checkModel() const {
  const int64_t used = frequencies();
  // A model without frequencies may be read, because activity answers 0 for it before it touches
  // any array.
  if (used == 0) return;
  const int32_t side = patchSize.width;
  krt_require(side == patchSize.height && side >= 8 && std::has_single_bit(uint32_t(side)));
  krt_require(facArr.size() >= used && thrArr.size() >= used);
  // A side of 8 has 8 * 4 = 32 frequencies, so tables of 16 entries need 512 floats in actArr.
  krt_require(tblSize >= 1 && actArr.size() >= used * tblSize);
}

void qpf_FourierFeature::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("fac arr =      ", facArr);
  io("thr arr =      ", thrArr);
  io("act arr =      ", actArr);
  io("patch width =  ", patchSize.width);
  io("patch height = ", patchSize.height);
  io("tbl size =     ", tblSize);
  if (io.reading()) checkModel();
}
