// The centre-surround test: is the box around a sample brighter than a larger box around it?
#pragma once

#include "kernel/runtime/object_impl.h"

class qbf_BitParam : public kbs_ObjectImpl<qbf_BitParam, kbs_Object> {
 public:
  qbf_BitParam() = default;
  qbf_BitParam(int32_t outer, int32_t inner) : outerRadius(outer), innerRadius(inner) {}

  // A box is 2 * radius + 1 samples wide and high. Scanning needs 0 <= inner < outer.
  int32_t outerRadius = 1;
  int32_t innerRadius = 0;

  bool sameRadii(const qbf_BitParam& other) const {
    return outerRadius == other.outerRadius && innerRadius == other.innerRadius;
  }
  // Whether the outer box is smaller than the image. Fatal unless the radii are in that order.
  bool hasRoom(int64_t width, int64_t height) const;

  bool operator==(const kbs_Object& other) const override;
  void fields(kbs_FieldIo& io);
};
