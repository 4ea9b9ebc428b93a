// The responses of Gabor kernels all over a picture, by way of its spectrum.
#pragma once

#include "gabor/fft2d.h"
#include "gabor/frequency_kernel.h"
#include "gabor/gabor_param.h"

class kgc_FrqTrafo : public kbs_ObjectImpl<kgc_FrqTrafo, kbs_Object> {
 public:
  kgc_FrqTrafo() = default;
  // A copy has to be prepared before use.
  kgc_FrqTrafo(const kgc_FrqTrafo& other) : kgc_FrqTrafo() { *this = other; }
  kgc_FrqTrafo& operator=(const kgc_FrqTrafo& other);

  // For square pictures whose side is a power of two.
  void init(const kgc_GaborParam& bank, int32_t imageWidth);
  int32_t imageWidth() const { return imageWidth_; }
  int32_t kernelCount() const { return kernelArr_.size(); }
  const kgc_FrqKernel& kernel(int32_t i) const { return kernelArr_[i]; }

  void forward(const kim_Image& image, kim_ComplexImage& spectrum);
  // The response of kernel i on its coarse grid, demodulated by its kOffset (frequency_kernel.cpp).
  // The class of `out` selects complex numbers, magnitudes with phases, or magnitudes alone.
  void response(int32_t i, const kim_ComplexImage& spectrum, kim_Image& out);

  bool operator==(const kbs_Object& other) const override;  // true for any kgc_FrqTrafo
  void clear() override;

  // There is no stream form: `write` and `read` are fatal after the class header.
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 private:
  int32_t imageWidth_ = 0;
  krt_TmplArr<kgc_FrqKernel> kernelArr_;
  krt_TmplArr<kgc_Fft2D> fftArr_;  // for the sides 1, 2, 4, ...
  kim_ComplexImage product_;
};
