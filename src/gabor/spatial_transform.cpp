// spatial_kernel.cpp explains the kernels and their pyramid levels; this file applies them. All
// kernels of the same level and size cover the same section of the picture, so it is copied out
// only once, in the kernel's layout. A response is then two long dot products, for the real and the
// imaginary part. They are integer sums, so their order does not matter.
#include "gabor/spatial_transform.h"

#include <algorithm>
#include <cstring>

#include "gabor/jet_position.h"
#include "gabor/jet_similarity.h"
#include "image/pyramidal_image.h"
#include "image/typed_image.h"
#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_SpcTrafo, kbs_Object);

namespace {

// Bytes as 16-bit numbers, eight at a time; the last eight may overlap those before.
void widen(const uint8_t* in, int32_t count, int16_t* out) {
  typedef uint8_t Bytes __attribute__((vector_size(8)));
  typedef int16_t Shorts __attribute__((vector_size(16)));
  if (count < 8) {
    std::copy_n(in, count, out);
    return;
  }
  for (int32_t i = 0; i < count; i += 8) {
    const int32_t at = std::min(i, count - 8);
    Bytes bytes;
    std::memcpy(&bytes, in + at, sizeof bytes);
    const Shorts shorts = __builtin_convertvector(bytes, Shorts);
    std::memcpy(out + at, &shorts, sizeof shorts);
  }
}

// Copies a square of the image to `out`, wrapping around at the borders.
void cutSection(const kim_PixelImage<uint8_t>& image, int32_t left, int32_t top, int32_t side,
                int16_t* out) {
  const int32_t firstColumn = kgc_wrapped(left, image.width());
  int32_t y = kgc_wrapped(top, image.height());
  for (int32_t rows = side; rows > 0; --rows) {
    const uint8_t* row = image.row(y);
    int32_t column = firstColumn;
    for (int32_t missing = side; missing > 0; column = 0) {
      const int32_t count = std::min(missing, image.width() - column);
      widen(row + column, count, out);
      out += count;
      missing -= count;
    }
    if (++y == image.height()) y = 0;
  }
}

kbs_Complex times(const kbs_Complex& a, const kbs_Complex& b) {
  return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}

}  // namespace

void kgc_SpcTrafo::init(const kgc_GaborParam& bank, int32_t width, int32_t maxLevel) {
  bank.requireEnvelopes();
  const int32_t count = bank.kernelCount();
  size_ = width;
  kernelArr_.setSize(count);
  int32_t widest = 0;
  for (int32_t i = 0; i < count; ++i) {
    kernelArr_[i].init(bank.kArr[i], bank.sigmaArr[i], bank.precisionArr[i], width, maxLevel);
    widest = std::max(widest, kernelArr_[i].reKernel.size());
  }
  section_.setSize(widest);
  cue_.bank = bank;
  cue_.setSize(count);
}

const kgc_APhCue& kgc_SpcTrafo::compute(int32_t x, int32_t y, const kim_PyramidalImage& image,
                                        int32_t first, int32_t count) {
  krt_require(first >= 0 && count >= 0 && int64_t(first) + count <= kernelArr_.size());
  krt_require(image.width() > 0 && image.height() > 0);
  x = kgc_wrapped(x, image.width());
  y = kgc_wrapped(y, image.height());
  cue_.coeffArr.fill({});
  const kgc_SpcKernel* cutFor = nullptr;
  for (int32_t i = first; i < first + count; ++i) {
    const kgc_SpcKernel& kernel = kernelArr_[i];
    const int32_t side = kernel.reKernel.width();
    if (!cutFor || cutFor->level != kernel.level || cutFor->reKernel.width() != side) {
      const auto& level = kim_pixels<uint8_t>(image.level(kernel.level));
      krt_require(level.size() > 0);
      cutSection(level, (x >> kernel.level) - side / 2, (y >> kernel.level) - side / 2, side,
                 section_.data());
      cutFor = &kernel;
    }
    const int32_t pixels = kernel.reKernel.size();
    const int32_t re = kbs_dotProductShort(section_.data(), kernel.reKernel.data(), pixels);
    const int32_t im = kbs_dotProductShort(section_.data(), kernel.imKernel.data(), pixels);
    const int32_t inside = (1 << kernel.level) - 1;
    const kbs_Complex response = times(
        times({float(re) * kernel.scale, float(im) * kernel.scale}, kernel.xPhaseArr[x & inside]),
        kernel.yPhaseArr[y & inside]);
    cue_.coeffArr[i] = {response.abs(), kbs_Phase(response)};
  }
  return cue_;
}

const kgc_APhCue& kgc_SpcTrafo::jetRange(float x, float y, const kim_PyramidalImage& image,
                                         int32_t first, int32_t count) {
  const kgc_NearestPixel nearest(x, y);
  compute(nearest.x, nearest.y, image, first, count);
  nearest.movePhases(cue_.coeffArr.data() + first, cue_.bank.kArr.data() + first, count);
  return cue_;
}

const kgc_APhCue& kgc_SpcTrafo::jet(float x, float y, const kim_PyramidalImage& image) {
  jetRange(x, y, image, 0, kernelArr_.size());
  kgc_scaleToUnit(cue_.coeffArr.data(), cue_.size());
  return cue_;
}

bool kgc_SpcTrafo::operator==(const kbs_Object& other) const {
  const kgc_SpcTrafo* trafo = kbs_maybe<kgc_SpcTrafo>(&other);
  return trafo && size_ == trafo->size_;
}

void kgc_SpcTrafo::clear() {
  kernelArr_.clearArr();
  size_ = 0;
}

ksm_OutStream& kgc_SpcTrafo::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  krt_fatal();
}

ksm_InStream& kgc_SpcTrafo::read(ksm_InStream& in) {
  kbs_Object::read(in);
  krt_fatal();
}
