#include "stagedfeature/angle_map.h"

#include <cmath>

#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_AngleMap, qsf_AngleMap);
KBS_CLASS(qlf_AngleMap, qsf_AngleMap);

namespace {

struct Anchor {
  float input;
  float output;
};

template <class Share>
float interpolate(Anchor from, Anchor to, float input) {
  if (from.input == to.input) return from.output;
  const float t = (input - from.input) / (to.input - from.input);
  return float(from.output * (1.0 - t) + Share(to.output) * t);
}

}  // namespace

template <class Share>
float qsf_AngleMap::mapAngle(float angle) const {
  if (srcArr.size() == 0) return angle;
  const float magnitude = std::fabs(angle);
  int32_t next = 0;
  while (next < srcArr.size() && !(srcArr[next] > magnitude)) ++next;
  const Anchor from = next > 0 ? Anchor{srcArr[next - 1], dstArr[next - 1]} : Anchor{0, 0};
  const Anchor to = next < srcArr.size() ? Anchor{srcArr[next], dstArr[next]} : Anchor{90, 90};
  const float mapped = interpolate<Share>(from, to, magnitude);
  return angle > 0 ? mapped : -mapped;
}

float qcf_AngleMap::map(float angle) const { return mapAngle<float>(angle); }

float qlf_AngleMap::map(float angle) const { return mapAngle<double>(angle); }

void qsf_AngleMap::mapFields(kbs_FieldIo& io) {
  io.bareVersion(100);
  if (io.reading() && io.isText() && io.in().acceptKeyword("anchor list:"))
    return readAnchorList(io.in());
  io("src arr = ", srcArr);
  io("dst arr = ", dstArr);
  if (io.reading()) krt_require(dstArr.size() >= srcArr.size());
}

void qsf_AngleMap::readAnchorList(ksm_InStream& in) {
  srcArr.clear();
  dstArr.clear();
  while (!in.acceptKeyword("end_of_list")) {
    Anchor anchor;
    in.readFloat(anchor.input);
    in.expectKeyword("->");
    in.readFloat(anchor.output);
    srcArr.append(anchor.input);
    dstArr.append(anchor.output);
  }
}
