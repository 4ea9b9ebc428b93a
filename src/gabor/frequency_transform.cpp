/*
 * Filters a square picture with the Gabor kernels of a bank by multiplying spectra. `init` has to
 * come first, as it prepares the kernels and the transforms. `forward` then makes the picture's
 * spectrum, and `response` uses it for one kernel at a time: it cuts out the kernel's section,
 * multiplies, and transforms the product back at the section's own size.
 */
#include "gabor/frequency_transform.h"

#include <bit>

#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_FrqTrafo, kbs_Object);

kgc_FrqTrafo& kgc_FrqTrafo::operator=(const kgc_FrqTrafo& other) {
  // The transforms are not copied, so `forward` is fatal in a fresh copy until `init` has run.
  imageWidth_ = other.imageWidth_;
  kernelArr_ = other.kernelArr_;
  return *this;
}

void kgc_FrqTrafo::init(const kgc_GaborParam& bank, int32_t imageWidth) {
  krt_require(imageWidth > 0 && std::has_single_bit(uint32_t(imageWidth)));
  bank.requireEnvelopes();
  imageWidth_ = imageWidth;
  kernelArr_.setSize(bank.kernelCount());
  for (int32_t i = 0; i < kernelCount(); ++i)
    kernelArr_[i].init(bank.kArr[i], bank.sigmaArr[i], bank.precisionArr[i], imageWidth);
  // Entry e serves the side 2^e and so keeps its tables: a width of 128 needs 8 entries, the last
  // for the whole picture.
  fftArr_.setSize(std::countr_zero(uint32_t(imageWidth)) + 1);
}

void kgc_FrqTrafo::forward(const kim_Image& image, kim_ComplexImage& spectrum) {
  krt_require(image.width() == imageWidth_ && fftArr_.size() > 0);
  fftArr_[fftArr_.size() - 1].forward(image, spectrum);
}

void kgc_FrqTrafo::response(int32_t i, const kim_ComplexImage& spectrum, kim_Image& out) {
  krt_require(i >= 0 && i < kernelCount() && spectrum.width() == imageWidth_);
  const kgc_FrqKernel& kernel = kernelArr_[i];
  krt_require(kernel.widthExp < fftArr_.size());
  product_.assignSection(spectrum, kernel.section);
  product_.multiply(kernel.kernel);
  fftArr_[kernel.widthExp].inverse(product_, out);
}

bool kgc_FrqTrafo::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

void kgc_FrqTrafo::clear() {
  kernelArr_.clearArr();
  fftArr_.clearArr();
  product_.clear();
}

ksm_OutStream& kgc_FrqTrafo::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  krt_fatal();
}

ksm_InStream& kgc_FrqTrafo::read(ksm_InStream& in) {
  kbs_Object::read(in);
  krt_fatal();
}
