#include "bitfeature/scan/bit_param.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qbf_BitParam, kbs_Object);

bool qbf_BitParam::operator==(const kbs_Object& other) const {
  const auto* param = kbs_maybe<qbf_BitParam>(&other);
  return param && sameRadii(*param);
}

void qbf_BitParam::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  if (version >= 101) {
    io("outer radius = ", outerRadius);
    io("inner radius = ", innerRadius);
  } else if (version == 100 || !io.isText()) {
    io("radius = ", outerRadius);
  }
}
