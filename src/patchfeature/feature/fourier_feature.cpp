#include "patchfeature/feature/fourier_feature.h"

#include <bit>
#include <cmath>
#include <span>

#include "kernel/runtime/object_class.h"
#include "patchfeature/feature/table_bin.h"

KBS_CLASS(qpf_FourierFeature, qpf_SizedFeature);

namespace {

std::span<float> pixelsOf(kim_FloatImage& image) { return {image.data(), size_t(image.size())}; }

// 1 in the middle, falling softly to 0 at three quarters of the way to the edge.
void makeWindow(int32_t side, kim_FloatImage& window) {
  const int32_t centre = side / 2;
  const float radius = float(centre - centre / 4);
  const float steepness = 8.0f / float(centre);
  window.setSize(side, side);
  for (int32_t y = 0; y < side; ++y)
    for (int32_t x = 0; x < side; ++x) {
      const float distance =
          std::sqrt(float((centre - x) * (centre - x) + (centre - y) * (centre - y)));
      window(x, y) = float(1 / (1 + std::exp(double((distance - radius) * steepness))));
    }
}

// The transform takes the patch for periodic; a border of its mean leaves no edge in the spectrum.
void fadeToMean(const kim_FloatImage& window, std::span<float> pixels) {
  float sum = 0;
  for (const float pixel : pixels) sum += pixel;
  const float mean = sum / float(pixels.size());
  const float* weight = window.data();
  for (float& pixel : pixels) {
    pixel = float(mean * (1.0 - *weight) + double(pixel * *weight));
    ++weight;
  }
}

void standardise(std::span<float> pixels) {
  float sum = 0;
  float sumOfSquares = 0;
  for (const float pixel : pixels) {
    sum += pixel;
    sumOfSquares += pixel * pixel;
  }
  const float mean = sum / float(pixels.size());
  const float deviation = std::sqrt(sumOfSquares / float(pixels.size()) - mean * mean);
  const float invDev = deviation > 0 ? float(1.0 / deviation) : 0.0f;
  for (float& pixel : pixels) pixel = (pixel - mean) * invDev;
}

}  // namespace

float qpf_FourierFeature::activity(const uint8_t* patch, int32_t stride, float, float) const {
  if (frequencies() == 0) return 0;
  Work& work = *work_;
  const int32_t side = patchSize.width;
  if (work.window.width() != side) makeWindow(side, work.window);
  work.patch.setSize(side, side);
  for (int32_t y = 0; y < side; ++y)
    std::copy_n(patch + ptrdiff_t(y) * stride, side, work.patch.row(y));

  fadeToMean(work.window, pixelsOf(work.patch));
  standardise(pixelsOf(work.patch));
  work.fft.forward(work.patch, work.spectrum);

  const float* amplitudes = work.spectrum.data();
  float sum = 0;
  for (int64_t i = 0, end = frequencies(); i < end; ++i)
    sum += actArr[i * tblSize + qpf_tableBin(amplitudes[i] * facArr[i] - thrArr[i], tblSize)];
  return sum;
}

void qpf_FourierFeature::checkModel() const {
  const int64_t used = frequencies();
  if (used == 0) return;
  const int32_t side = patchSize.width;
  krt_require(side == patchSize.height && side >= 8 && std::has_single_bit(uint32_t(side)));
  krt_require(facArr.size() >= used && thrArr.size() >= used);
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
