// Points of the plane: landmarks, outlines.
#pragma once

#include "tensor/float2d_vec.h"

class kts_Float2DVecArr : public kbs_ValueArr<kts_Float2DVecArr, kts_Float2DVec> {
 public:
  kts_Float2DVecArr() = default;
  explicit kts_Float2DVecArr(int32_t size) : kbs_ValueArr(size) {}

  using kbs_Object::operator==;
  bool operator==(const kts_Float2DVecArr& other) const;  // point by point

  kbs_Object& copy(const kbs_Object& other) override;  // also from integer and 3D points
  ksm_InStream& read(ksm_InStream& in) override;
};
