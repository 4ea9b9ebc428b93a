// The affine map x -> mat * x + vec. An empty part counts as absent: the other alone is the result.
#pragma once

#include "tensor/float_mat.h"

class kts_FloatAlt : public kbs_ObjectImpl<kts_FloatAlt, kts_VectorMap> {
 public:
  kts_FloatMat mat;
  kts_FloatVec vec;

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;

  kbs_Object& copy(const kbs_Object& other) override;  // converts sparse and quantised ones
  bool operator==(const kbs_Object& other) const override;
  void clear() override;
  void fields(kbs_FieldIo& io);
};
