// Describes a grey patch of 32 x 32 pixels by a ring of its magnitude spectrum, as
// qop_Fd2AbsVecMap does, but in 16-bit fixed point and in an order of its own.
#pragma once

#include <vector>

#include "image/preprocess/image_vec_map.h"
#include "kernel/basic/scratch.h"

class qop_Fourier32ImgVecMap : public kbs_ObjectImpl<qop_Fourier32ImgVecMap, kim_ImageVecMap> {
 public:
  float fMin = 0;         // radians per pixel, inclusive
  float fMax = 0;         // exclusive
  bool normalize = true;  // to unit length

  using kim_ImageVecMap::map;
  void map(const kim_Image& image, kts_FloatVec& out) const override;  // any other image is fatal
  void fields(kbs_FieldIo& io);

 private:
  struct Frequency {
    int32_t x, y;    // in the spectrum, whose zero frequency lies at (16, 16)
    int32_t weight;  // the square of four times its radius
  };
  struct Band {
    float fMin = 0, fMax = 0;  // the limits for which the frequencies were selected
    std::vector<Frequency> frequencies;
    int32_t firstX = 0, endX = 0;  // the columns of the spectrum that hold them
  };

  const Band& band() const;

  kbs_Scratch<Band> band_;
};
