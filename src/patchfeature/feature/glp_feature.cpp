/*
 * Finds how well small templates match the patch at fixed places and turns each match into a
 * score. For each template, correlation gives a value that doesn't depend on brightness or
 * contrast, activity scales and shifts it, and a table entry is added to the sum. checkModel runs
 * after reading and establishes the sizes and places that both methods take for granted.
 */
#include "patchfeature/feature/glp_feature.h"

#include <cmath>

#include "kernel/runtime/object_class.h"
#include "patchfeature/feature/table_bin.h"

KBS_CLASS(qpf_GlpFeature, qpf_SizedFeature);

// The integer sums and products wrap around for templates of more than 257 pixels.
float qpf_GlpFeature::correlation(const uint8_t* patch, int32_t stride, int32_t element) const {
  const int64_t area = templateSize.area();
  if (area == 0) return 0;
  const uint8_t* model = &ptcArr[element * area];
  // With a patch width of 24, an index of 50 means row 2, column 2.
  const int32_t top = idxArr[element] / patchSize.width;
  const int32_t left = idxArr[element] % patchSize.width;

  uint32_t sumX = 0, sumY = 0, sumXX = 0, sumYY = 0, sumXY = 0;
  for (int32_t row = 0; row < templateSize.height; ++row, model += templateSize.width) {
    const uint8_t* pixels = patch + ptrdiff_t(top + row) * stride + left;
    for (int32_t column = 0; column < templateSize.width; ++column) {
      const uint32_t x = pixels[column];
      const uint32_t y = model[column];
      sumX += x;
      sumY += y;
      sumXX += x * x;
      sumYY += y * y;
      sumXY += x * y;
    }
  }
  const auto n = uint32_t(area);
  // Both products become floats before the subtraction, because a covariance can be negative and
  // an unsigned difference would wrap around. Pixels 10, 20 against a template 1, 3 give 2 * 70 -
  // 30 * 4 = 20, the spread is sqrt(4 * 100) = 20, and the correlation is 1.
  const float covariance = float(n * sumXY) - float(sumX * sumY);
  const float spread = std::sqrt(float(n * sumYY - sumY * sumY) * float(n * sumXX - sumX * sumX));
  // A flat template or flat pixels have no spread. They count as uncorrelated, and activity still
  // looks up the entry for 0.
  return spread > 0 ? covariance / spread : 0;
}

float qpf_GlpFeature::activity(const uint8_t* patch, int32_t stride, float, float) const {
  float sum = 0;
  for (int32_t i = 0; i < idxArr.size(); ++i) {
    const float response = correlation(patch, stride, i) * facArr[i] - thrArr[i];
    sum += actArr[i * tblSize + qpf_tableBin(response, tblSize)];
  }
  return sum;
}

void qpf_GlpFeature::checkModel() const {
  const int32_t elements = idxArr.size();
  if (elements == 0) return;
  // correlation divides by the patch width, so it must not be 0. Dividing the array size by
  // `elements` avoids a product that could overflow.
  krt_require(patchSize.width >= 1 && tblSize >= 1 && actArr.size() / elements >= tblSize);
  krt_require(facArr.size() >= elements && thrArr.size() >= elements);
  krt_require(ptcArr.size() / elements >= templateSize.area());
  for (const int16_t first : idxArr) {
    krt_require(first >= 0);
    if (templateSize.area() == 0) continue;
    const int64_t lastRow = int64_t(templateSize.height - 1) * patchSize.width;
    // This bounds the index of the template's last pixel. For a 4 x 4 template in a 24 x 24 patch,
    // first + 72 + 4 <= 576 allows places up to 500, which is row 20, column 20.
    krt_require(first + lastRow + templateSize.width <= patchSize.area());
  }
}

void qpf_GlpFeature::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("ptc arr =      ", ptcArr);
  io("idx arr =      ", idxArr);
  io("fac arr =      ", facArr);
  io("thr arr =      ", thrArr);
  io("act arr =      ", actArr);
  io("width =        ", templateSize.width);
  io("height =       ", templateSize.height);
  io("patch width =  ", patchSize.width);
  io("patch height = ", patchSize.height);
  io("tbl size =     ", tblSize);
  if (io.reading()) checkModel();
}
