// Judges a square patch by its amplitude spectrum, with one lookup table for each frequency of the
// spectrum's first half. The side is a power of two from 8 on.
#pragma once

#include "gabor/fft2d.h"
#include "image/soft_circle.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/scratch.h"
#include "patchfeature/feature/feature.h"

class qpf_FourierFeature : public kbs_ObjectImpl<qpf_FourierFeature, qpf_SizedFeature> {
 public:
  // For each frequency, amplitude * factor - offset picks an entry of its table.
  kbs_FloatArr facArr;
  kbs_FloatArr thrArr;
  kbs_FloatArr actArr;
  int32_t tblSize = 0;

  // It normalises the patch itself and ignores `mean` and `invDev`.
  float activity(const uint8_t* patch, int32_t stride, float mean, float invDev) const override;

  void releaseBuffers() override { work_.reset(); }
  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    kim_SoftCircle window;
    kim_FloatImage patch;
    kim_FloatImage spectrum;
    kgc_Fft2D fft;
  };

  int64_t frequencies() const { return qpf_Size{patchSize.width, patchSize.height / 2}.area(); }
  void checkModel() const;

  kbs_Scratch<Work> work_;
};
