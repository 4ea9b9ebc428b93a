/*
 * Rounds float points to integer ones, and reads and writes points and their arrays. Both array
 * readers go through readPoints, which tells the older beginnings of the data from the class
 * header and then reads the elements with the matching size label.
 */
#include "tensor/int_points.h"

#include "kernel/runtime/object_class.h"
#include "tensor/float2d_vec_arr.h"
#include "tensor/tuple_io.h"

KBS_CLASS(kts_Int2DVecArr, kbs_Object);
KBS_CLASS(kts_Int3DVecArr, kbs_Object);

kts_Int2DVec& kts_Int2DVec::setRounded(const kts_Float2DVec& p, kts_Rounding mode) {
  krt_require(mode >= kts_ROUND_NEAREST && mode <= kts_ROUND_UP);
  const auto rounded = [mode](float v) {
    // The sum is formed in double, because in single precision the largest float below 0.5 would
    // already be rounded up to 1. 2.5 gives 3 and -2.5 gives -2.
    if (mode == kts_ROUND_NEAREST) return krt_toInt32(std::floor(double(v) + 0.5));
    return krt_toInt32(mode == kts_ROUND_DOWN ? std::floor(v) : std::ceil(v));
  };
  x = rounded(p.x);
  y = rounded(p.y);
  return *this;
}

const kbs_ClassId& kts_Int2DVec::classId() const { return kbs_classByName("kts_Int2DVec"); }
ksm_OutStream& kts_Int2DVec::write(ksm_OutStream& out) const { return kts_writeTuple(out, x, y); }
ksm_InStream& kts_Int2DVec::read(ksm_InStream& in) { return kts_readTuple(in, x, y); }

const kbs_ClassId& kts_Int3DVec::classId() const { return kbs_classByName("kts_Int3DVec"); }
ksm_OutStream& kts_Int3DVec::write(ksm_OutStream& out) const {
  return kts_writeTuple(out, x, y, z);
}
ksm_InStream& kts_Int3DVec::read(ksm_InStream& in) { return kts_readTuple(in, x, y, z); }

kts_Int2DVecArr& kts_Int2DVecArr::operator=(const kts_Float2DVecArr& points) {
  convertFrom(points, [](const kts_Float2DVec& p) {
    return kts_Int2DVec(krt_toInt32(p.x), krt_toInt32(p.y));
  });
  return *this;
}

namespace {
// Old files have no class header: text begins with the point's name, binary with a zero number.
template <class Array>
ksm_InStream& readPoints(ksm_InStream& in, Array& array, const char* oldName, const char* oldSize) {
  kbs_ElementLabels labels{"size = ", "( ", ", "};
  if (in.isText() && in.peekKeyword(oldName)) {
    // This label contains the point's name, so the name must still be unread here; that is why it
    // was only peeked at.
    labels.size = oldSize;
  } else {
    int32_t start = 1;
    // Only four bytes that are really there and zero select the old binary form; the zero is then
    // consumed. Anything else is left in place for the class header.
    if (!in.isText() && in.peekBytes(&start, sizeof start) == sizeof start && start == 0)
      in.readI32(start);
    else
      array.kbs_Object::read(in);
  }
  kbs_readElements<typename Array::Element>(in, array, labels);
  return in;
}
}  // namespace

ksm_InStream& kts_Int2DVecArr::read(ksm_InStream& in) {
  return readPoints(in, *this, "Int2DVec", "Int2DVec array size = ");
}
ksm_InStream& kts_Int3DVecArr::read(ksm_InStream& in) {
  return readPoints(in, *this, "Int3DVec", "Int3DVec array size = ");
}
