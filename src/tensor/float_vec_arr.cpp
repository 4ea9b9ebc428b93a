/*
 * Compares, writes and reads an array of float vectors. write puts out the class header, the
 * version, the size and then the rows; read checks the version and leaves the rest to readRows,
 * which a derived class can also call for input that begins at the size. The keywords of both
 * directions have to agree, or text that was written can't be read back.
 */
#include "tensor/float_vec_arr.h"

#include "kernel/basic/version.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kts_FloatVecArr, kts_VectorMap);

void kts_FloatVecArr::map(const kts_FloatVec&, kts_FloatVec&) const { krt_fatal(); }

bool kts_FloatVecArr::operator==(const kbs_Object& other) const {
  const auto* array = kbs_maybe<kts_FloatVecArr>(&other);
  // Given both ends, std::equal also compares the lengths, so arrays of different size are unequal
  // and neither is overrun.
  return array && std::equal(begin(), end(), array->begin(), array->end(),
                             [](const auto& a, const auto& b) { return a.approxEqual(b); });
}

ksm_OutStream& kts_FloatVecArr::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  if (out.isText()) out.writeText("kts_FloatVecArr version = ");
  kbs_Version(100).write(out);
  if (out.isText()) out.writeText("\nsize = ");
  out.writeI32(size());
  if (out.isText()) out.writeText(" (\n");
  for (int32_t i = 0; i < size(); ++i) {
    if (i > 0 && out.isText()) out.writeText(", \n");
    (*this)[i].write(out);
  }
  if (out.isText()) out.writeText(" )");
  return out;
}

ksm_InStream& kts_FloatVecArr::read(ksm_InStream& in) {
  kbs_Object::read(in);
  if (in.isText()) in.expectKeyword("kts_FloatVecArr version = ");
  kbs_Version version;
  version.read(in);
  kbs_Version(100).check(version);
  readRows(in);
  return in;
}

void kts_FloatVecArr::readRows(ksm_InStream& in) {
  constexpr uint64_t emptyRow = 10;  // bytes: the class header and the size
  if (in.isText()) in.expectKeyword("size =");
  setSize(in.readCount(emptyRow));
  if (in.isText()) in.expectKeyword("(");
  for (int32_t i = 0; i < size(); ++i) {
    // Commas stand between rows, so none is expected before the first.
    if (i > 0 && in.isText()) in.expectKeyword(",");
    (*this)[i].read(in);
  }
  if (in.isText()) in.expectKeyword(")");
}
