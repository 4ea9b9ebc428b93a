// Describes a square patch, given row by row as a vector, by a ring of its magnitude spectrum. Each
// magnitude is weighted by its frequency, and the result has unit length.
#pragma once

#include "gabor/fft2d.h"
#include "image/soft_circle.h"
#include "kernel/basic/scratch.h"
#include "tensor/float_vec.h"
#include "tensor/vector_map.h"

class qop_SpectrumMap : public kts_VectorMap {
 public:
  // The side of the patch, a power of two from 8 on; -1 takes it from the length of the input.
  int32_t width = -1;
  float fMin = 0;           // radians per pixel, inclusive
  float fMax = 3.1415927f;  // exclusive

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    kim_SoftCircle window;
    kim_FloatImage patch;
    kim_FloatImage spectrum;
    kgc_Fft2D fft;
  };

  kbs_Scratch<Work> work_;
};

class qop_Fd2AbsVecMap : public kbs_ObjectImpl<qop_Fd2AbsVecMap, qop_SpectrumMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_SpectrumMap::fields(io); }
};

class qqc_Fd2AbsVecMap : public kbs_ObjectImpl<qqc_Fd2AbsVecMap, qop_SpectrumMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_SpectrumMap::fields(io); }
};

// Scales to unit length with the rounding of the spectral maps: the squares are added up in float,
// and the factor is computed in double.
void qop_normalizeSpectrum(kts_FloatVec& vec);
