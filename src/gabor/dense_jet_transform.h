// The transforms that compute a jet for every pixel of a picture.
#pragma once

#include "gabor/spectrum_trafo.h"
#include "image/abs_phase_image.h"
#include "kernel/basic/number_arrs.h"

class kgc_APhHomCueImg;
class kgc_AbsHomCueImg;

template <class Self, class Image, class Response>
class kgc_DenseJetTrafo : public kgc_SpectrumTrafo<Self> {
 public:
  const kbs_ClassId& cueImageClass() const override;
  // The picture must be square, its side a power of two from 8 on. All jets have length 1.
  void transform(const kim_Image& image, kvc_CueImage& out) override;

 private:
  Response response_;
};

class kgc_APhHomTrf : public kgc_DenseJetTrafo<kgc_APhHomTrf, kgc_APhHomCueImg, kim_AbsPhaseImage> {
 public:
  void fields(kbs_FieldIo& io) { bankFields(io); }
};

class kgc_AbsHomTrf : public kgc_DenseJetTrafo<kgc_AbsHomTrf, kgc_AbsHomCueImg, kim_FloatImage> {
 public:
  void fields(kbs_FieldIo& io) { bankFields(io); }
};

extern template class kgc_DenseJetTrafo<kgc_APhHomTrf, kgc_APhHomCueImg, kim_AbsPhaseImage>;
extern template class kgc_DenseJetTrafo<kgc_AbsHomTrf, kgc_AbsHomCueImg, kim_FloatImage>;
