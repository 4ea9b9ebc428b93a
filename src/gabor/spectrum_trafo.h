// The base of the transforms that compute the jets of a whole picture by way of its spectrum. The
// picture must be square, its side a power of two.
#pragma once

#include "cue/trafo.h"
#include "gabor/frequency_transform.h"
#include "kernel/basic/field_io.h"

template <class Self>
class kgc_SpectrumTrafo : public kbs_ObjectImpl<Self, kvc_Trafo> {
 public:
  kgc_SpectrumTrafo() = default;
  // The kernels, made for the pictures at hand, are not copied.
  kgc_SpectrumTrafo(const kgc_SpectrumTrafo& other) : kgc_SpectrumTrafo() { *this = other; }
  kgc_SpectrumTrafo& operator=(const kgc_SpectrumTrafo& other) {
    setBank(other.bank_);
    return *this;
  }

  const kgc_GaborParam& bank() const { return bank_; }
  void setBank(const kgc_GaborParam& bank) {
    bank_ = bank;
    prepared_ = false;
  }

  // The banks must be equal, and so must the picture widths if both transforms have been used.
  bool matches(const kvc_Trafo& other) const override {
    const Self* trafo = kbs_maybe<Self>(&other);
    return trafo && bank_ == trafo->bank_ &&
           (!prepared_ || !trafo->prepared_ ||
            frqTrafo_.imageWidth() == trafo->frqTrafo_.imageWidth());
  }
  bool operator==(const kbs_Object& other) const override {
    const Self* trafo = kbs_maybe<Self>(&other);
    return trafo && this->matches(*trafo);
  }

 protected:
  void bankFields(kbs_FieldIo& io) {
    io.version(100);
    io("gabor param = ", bank_);
    if (io.reading()) prepared_ = false;
  }

  // Kernels and tables serve all pictures of a width.
  void prepare(int32_t width) {
    if (prepared_ && frqTrafo_.imageWidth() == width) return;
    frqTrafo_.init(bank_, width);
    prepared_ = true;
  }

  kgc_FrqTrafo frqTrafo_;
  kim_ComplexImage spectrum_;

 private:
  kgc_GaborParam bank_;
  bool prepared_ = false;
};
