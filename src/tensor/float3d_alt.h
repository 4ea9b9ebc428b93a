// The affine map of space.
#pragma once

#include "tensor/affine_map.h"
#include "tensor/float2d_alt.h"
#include "tensor/float3d_mat.h"

class kts_Float3DAlt
    : public kts_AffineMap<kts_Float3DAlt, kts_VectorMap3D, kts_Float3DMat, kts_Float3DVec> {
 public:
  using kts_AffineMap::kts_AffineMap;  // (translation, matrix)
  kts_Float3DAlt() = default;
  explicit kts_Float3DAlt(const kts_Float2DAlt& map) { *this = map; }
  explicit kts_Float3DAlt(const kbs_Object& other) { copy(other); }

  kts_Float3DAlt& operator=(const kts_Float2DAlt& map);  // z stays as it is
  kts_Float3DAlt& set(const kts_Float3DVec& translation, const kts_Float3DMat& matrix) {
    vec = translation;
    mat = matrix;
    return *this;
  }
  kts_Float2DAlt float2DAlt() const {  // the part in the plane
    return {{vec.x, vec.y}, {mat.m00, mat.m01, mat.m10, mat.m11}};
  }

  kbs_Object& copy(const kbs_Object& other) override;  // also from a kts_Float2DAlt
  void fields(kbs_FieldIo& io);
};
