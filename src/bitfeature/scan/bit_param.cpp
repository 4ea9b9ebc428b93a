/*
 * Stores and compares the two box radii of the bit test and checks them against an image size.
 */
#include "bitfeature/scan/bit_param.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qbf_BitParam, kbs_Object);

bool qbf_BitParam::hasRoom(int64_t width, int64_t height) const {
  krt_require(innerRadius >= 0 && innerRadius < outerRadius);
  const int64_t side = int64_t(2) * outerRadius + 1;
  // Strict on both sides: outer radius 1 makes a box of 3, which needs at least 4 by 4.
  return side < width && side < height;
}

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
