// Scales a vector to unit length; a zero vector stays.
#pragma once

#include "tensor/vector_map.h"

class kts_Normalizer : public kbs_ObjectImpl<kts_Normalizer, kts_VectorMap> {
 public:
  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
  void fields(kbs_FieldIo& io);
};
