// The affine map of the plane: alignments between a picture and a model.
#pragma once

#include "tensor/affine_map.h"
#include "tensor/float2d_mat.h"

class kts_Float3DAlt;

class kts_Float2DAlt
    : public kts_AffineMap<kts_Float2DAlt, kts_VectorMap2D, kts_Float2DMat, kts_Float2DVec> {
 public:
  using kts_AffineMap::kts_AffineMap;  // (translation, matrix)
  kts_Float2DAlt() = default;
  explicit kts_Float2DAlt(const kts_Float3DAlt& map);  // its part in the plane

  kts_Float2DAlt& initRotation(float angle, const kts_Float2DVec& centre) {
    mat.initRotation(angle);
    return fix(centre);
  }

  kbs_Object& copy(const kbs_Object& other) override;  // also from a kts_Float3DAlt
  void fields(kbs_FieldIo& io);
};
