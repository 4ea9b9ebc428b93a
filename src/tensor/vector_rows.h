// The stream form that the arrays of float and of double vectors share, after their class header.
#pragma once

#include "kernel/basic/field_io.h"
#include "kernel/basic/tmpl_arr.h"
#include "kernel/basic/version.h"

// Text: a version line, "size = 2 (", one vector a line, " )".
template <class Vector>
ksm_OutStream& kts_writeRows(ksm_OutStream& out, const kbs_ClassId& owner,
                             const krt_TmplArr<Vector>& rows) {
  kbs_FieldIo io(out, owner);
  io.valueVersion(100);
  io.label("size = ");
  out.writeI32(rows.size());
  io.text(" (\n");
  for (int32_t i = 0; i < rows.size(); ++i) {
    if (i > 0) io.text(", \n");
    rows[i].write(out);
  }
  io.text(" )");
  return out;
}

// From the size on: the version line is missing in old files.
template <class Vector>
ksm_InStream& kts_readRows(ksm_InStream& in, krt_TmplArr<Vector>& rows) {
  constexpr uint64_t emptyRow = 10;  // bytes: the class header and the size
  if (in.isText()) in.expectKeyword("size =");
  rows.setSize(in.readCount(emptyRow));
  if (in.isText()) in.expectKeyword("(");
  for (int32_t i = 0; i < rows.size(); ++i) {
    if (i > 0 && in.isText()) in.expectKeyword(",");
    rows[i].read(in);
  }
  if (in.isText()) in.expectKeyword(")");
  return in;
}

template <class Vector>
ksm_InStream& kts_readVersionAndRows(ksm_InStream& in, const kbs_ClassId& owner,
                                     krt_TmplArr<Vector>& rows) {
  if (in.isText()) {
    in.expectKeyword(owner.name);
    in.expectKeyword("version = ");  // with its last blank, unlike most labels
  }
  kbs_Version version;
  version.read(in);
  kbs_Version(100).check(version);
  return kts_readRows(in, rows);
}

template <class Vector>
bool kts_nearRows(const krt_TmplArr<Vector>& a, const krt_TmplArr<Vector>& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](const Vector& x, const Vector& y) { return x.approxEqual(y); });
}
