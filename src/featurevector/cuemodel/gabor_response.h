// The response of a grey image to one Gabor kernel of any wave vector, at one point. It is computed
// from the pixels in fixed point, without preparing the kernel or filtering the image.
#pragma once

#include <array>

#include "image/byte_image.h"
#include "kernel/basic/number_arrs.h"
#include "tensor/float2d_vec.h"

// Tables and work rows. Nothing of them is stored or copied.
class qfv_Gabor : public kbs_ObjectImpl<qfv_Gabor, kbs_Object> {
 public:
  qfv_Gabor() = default;
  qfv_Gabor(const qfv_Gabor&) : qfv_Gabor() {}
  qfv_Gabor& operator=(const qfv_Gabor&) { return *this; }

  kbs_ShortArr sineTable;                    // 1024 sin(2 pi i / 256)
  kbs_ShortArr gaussTable;                   // 1024 exp(-t^2) with t = (i - 512) / 128
  std::array<uint32_t, 256> waveTable = {};  // the cosine, and in the upper half the sine
  kbs_ShortArr rowWeights;                   // the envelope along x
  kbs_ShortArr columnWeights;                // and along y
  bool initialised = false;

  void init();  // fills the tables, unless they are filled
  void clear() override;
  void fields(kbs_FieldIo& io);
};

// The wave vector is in radians per pixel. The envelope has a deviation of sigma / |wave| pixels
// and ends where it falls to exp(-logPrecision). Only pixels inside the image count, less their
// mean. Without a wave vector or a sigma the response is 0.
kbs_Complex qfv_gaborResponse(qfv_Gabor& tables, const kim_ByteImage& image,
                              const kts_Float2DVec& point, const kts_Float2DVec& wave, float sigma,
                              float logPrecision);
