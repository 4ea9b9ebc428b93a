// Three small features with trained data for every pixel of the patch, stored row by row.
#pragma once

#include "kernel/basic/float_arr.h"
#include "kernel/basic/number_arrs.h"
#include "patchfeature/feature/feature.h"

// Each normalised pixel adds its weight when it is above its threshold, and subtracts it otherwise.
class qpf_PixelFeature : public kbs_ObjectImpl<qpf_PixelFeature, qpf_SizedFeature> {
 public:
  kbs_FloatArr thrArr;
  kbs_FloatArr wgtArr;

  float activity(const uint8_t* patch, int32_t stride, float mean, float invDev) const override;
  void fields(kbs_FieldIo& io);
};

// Each normalised pixel adds an entry of its own table: the one at (pixel - thr) * fac.
class qpf_NdpFeature : public kbs_ObjectImpl<qpf_NdpFeature, qpf_SizedFeature> {
 public:
  int32_t hSize = 0;  // the entries of one table
  float thr = 0;
  float fac = 0;
  kbs_FloatArr wgtArr;

  float activity(const uint8_t* patch, int32_t stride, float mean, float invDev) const override;
  void fields(kbs_FieldIo& io);
};

// One weighted sum of the normalised pixels, less a threshold, squashed to within +-postFac.
class qpf_LogisticFeature : public kbs_ObjectImpl<qpf_LogisticFeature, qpf_SizedFeature> {
 public:
  kbs_ByteArr data;  // the weights
  float ffc = 0;     // their common factor
  float sum = 0;     // their total times that factor, which takes the patch's mean out
  float thr = 0;
  float postFac = 1;

  float activity(const uint8_t* patch, int32_t stride, float mean, float invDev) const override;
  void fields(kbs_FieldIo& io);
};
