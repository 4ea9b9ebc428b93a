// What the affine maps x -> mat * x + vec have in common, whatever stores their matrix. An empty
// part counts as absent: the other alone is the result.
#pragma once

#include "tensor/float_vec.h"
#include "tensor/vector_map.h"

template <class Self, class Mat>
class kts_MatrixAlt : public kbs_ObjectImpl<Self, kts_VectorMap> {
 public:
  Mat mat;
  kts_FloatVec vec;

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override {
    mat.map(in, out);
    out += vec;
  }

 protected:
  void altFields(auto& io) {
    io.bareVersion(100);
    io("mat = ", mat);
    io("vec = ", vec);
  }
};
