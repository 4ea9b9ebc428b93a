// The affine map with a dense matrix.
#pragma once

#include "tensor/float_mat.h"
#include "tensor/matrix_alt.h"

class kts_FloatAlt : public kts_MatrixAlt<kts_FloatAlt, kts_FloatMat> {
 public:
  kbs_Object& copy(const kbs_Object& other) override;  // converts sparse and quantised ones
  bool operator==(const kbs_Object& other) const override;
  void clear() override;
  void fields(kbs_FieldIo& io);
};
