// Treats a vector as a small grey picture, row by row from 0 (black) to 1 (white), and lets a
// classifier of rectangle features judge it.
#pragma once

#include "image/byte_image.h"
#include "image/int_image.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"
#include "tensor/scalar_map.h"

class qfh_RFScalarMap : public kbs_ObjectImpl<qfh_RFScalarMap, kts_ScalarMap> {
 public:
  kbs_ObjectRef feature;  // a krf_ScanFeature

  // The vector must have an element for each pixel of the feature's patch.
  float map(const kts_FloatVec& x) const override;

  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    kim_ByteImage image;
    kim_IntImage integral;
  };
  kbs_Scratch<Work> work_;
};
