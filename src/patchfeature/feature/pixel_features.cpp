/*
 * Evaluates three kinds of features that visit each pixel of the patch once. They share one loop,
 * which hands every pixel to a small function together with its index in the patch; that index
 * finds the pixel's trained data whatever the stride of the image is. Two of them normalise each
 * pixel on its own, while the third adds up integers and normalises the total. The array sizes are
 * checked on reading, not during the evaluation.
 */
#include "patchfeature/feature/pixel_features.h"

#include "kernel/basic/squash.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/feature/table_bin.h"

KBS_CLASS(qpf_PixelFeature, qpf_SizedFeature);
KBS_CLASS(qpf_NdpFeature, qpf_SizedFeature);
KBS_CLASS(qpf_LogisticFeature, qpf_SizedFeature);

// The sum of term(pixel, its index in the patch), row by row.
template <class Sum, class Term>
static Sum sumOverPixels(const uint8_t* patch, int32_t stride, const qpf_Size& size,
                         const Term& term) {
  Sum sum = 0;
  if (size.area() == 0) return sum;
  for (ptrdiff_t y = 0; y < size.height; ++y)
    for (ptrdiff_t x = 0; x < size.width; ++x)
      sum += term(patch[y * stride + x], y * size.width + x);
  return sum;
}

float qpf_PixelFeature::activity(const uint8_t* patch, int32_t stride, float mean,
                                 float invDev) const {
  return sumOverPixels<float>(patch, stride, patchSize, [&](uint8_t pixel, ptrdiff_t i) {
    // A pixel exactly at its threshold counts as below it and subtracts its weight.
    return (float(pixel) - mean) * invDev > thrArr[i] ? wgtArr[i] : -wgtArr[i];
  });
}

void qpf_PixelFeature::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("thr arr = ", thrArr);
  io("wgt arr = ", wgtArr);
  io("patch width =  ", patchSize.width);
  io("patch height = ", patchSize.height);
  if (io.reading())
    krt_require(thrArr.size() >= patchSize.area() && wgtArr.size() >= patchSize.area());
}

float qpf_NdpFeature::activity(const uint8_t* patch, int32_t stride, float mean,
                               float invDev) const {
  return sumOverPixels<float>(patch, stride, patchSize, [&](uint8_t pixel, ptrdiff_t i) {
    // The table of pixel i starts at i * hSize. With thr = -2 and fac = 4, a normalised pixel of
    // 0.5 is looked up at (0.5 + 2) * 4 = 10.
    return wgtArr[i * hSize + qpf_tableBin(((float(pixel) - mean) * invDev - thr) * fac, hSize)];
  });
}

void qpf_NdpFeature::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("h size =       ", hSize);
  io("thr =          ", thr);
  io("fac =          ", fac);
  io("patch width =  ", patchSize.width);
  io("patch height = ", patchSize.height);
  io("wgt arr =      ", wgtArr);
  // hSize is tested first because the division after it needs a divisor above 0. An empty patch
  // needs no tables, so it passes with any hSize.
  if (io.reading() && patchSize.area() > 0)
    krt_require(hSize >= 1 && wgtArr.size() / hSize >= patchSize.area());
}

float qpf_LogisticFeature::activity(const uint8_t* patch, int32_t stride, float mean,
                                    float invDev) const {
  const auto product = sumOverPixels<uint32_t>(
      patch, stride, patchSize,
      [&](uint8_t pixel, ptrdiff_t i) { return uint32_t(pixel * data[i]); });
  // This equals normalising every pixel first, but needs one multiplication by invDev. Take
  // weights 1, 3, ffc 0.5, sum 2 and pixels 10, 20 with mean 15 and invDev 0.2: (70 * 0.5 - 15 *
  // 2) * 0.2 = 1, the same as -1 * 0.5 + 1 * 1.5.
  const double normalised = (double(product) * ffc - double(mean * sum)) * invDev;
  return float(kbs_squash(float(normalised) - thr) * postFac);
}

void qpf_LogisticFeature::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("data =         ", data);
  io("ffc =          ", ffc);
  io("sum =          ", sum);
  io("thr =          ", thr);
  io("patch width =  ", patchSize.width);
  io("patch height = ", patchSize.height);
  io("post fac =     ", postFac);
  if (io.reading()) krt_require(data.size() >= patchSize.area());
}
