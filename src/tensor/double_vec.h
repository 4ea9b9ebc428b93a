// Vectors in double precision.
#pragma once

#include "kernel/basic/number_arrs.h"

class kts_DoubleVec : public kbs_ObjectImpl<kts_DoubleVec, kbs_DoubleArr> {
 public:
  kts_DoubleVec() = default;
  explicit kts_DoubleVec(int32_t size) { setSize(size); }

  kbs_Object& copy(const kbs_Object& other) override;  // also from the other vectors, not arrays
  kts_DoubleVec& normalize();                          // a zero vector stays
};
