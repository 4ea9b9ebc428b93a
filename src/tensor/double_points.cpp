#include "tensor/double_points.h"

#include "kernel/runtime/class_id.h"
#include "tensor/tuple_io.h"

const kbs_ClassId& kts_Double2DVec::classId() const { return kbs_classByName("kts_Double2DVec"); }
ksm_OutStream& kts_Double2DVec::write(ksm_OutStream& out) const { return kts_writeTuple(out, x, y); }
ksm_InStream& kts_Double2DVec::read(ksm_InStream& in) { return kts_readTuple(in, x, y); }

const kbs_ClassId& kts_Double3DVec::classId() const { return kbs_classByName("kts_Double3DVec"); }
ksm_OutStream& kts_Double3DVec::write(ksm_OutStream& out) const {
  return kts_writeTuple(out, x, y, z);
}
ksm_InStream& kts_Double3DVec::read(ksm_InStream& in) { return kts_readTuple(in, x, y, z); }

const kbs_ClassId& kts_Double2DMat::classId() const { return kbs_classByName("kts_Double2DMat"); }
ksm_OutStream& kts_Double2DMat::write(ksm_OutStream& out) const {
  using Row = kts_RowIo<const double, 2>;
  return kts_writeTuple(out, Row{{&xx, &xy}}, Row{{&yx, &yy}});
}
ksm_InStream& kts_Double2DMat::read(ksm_InStream& in) {
  kts_RowIo<double, 2> rows[] = {{{&xx, &xy}}, {{&yx, &yy}}};
  return kts_readTuple(in, rows[0], rows[1]);
}

const kbs_ClassId& kts_Double3DMat::classId() const { return kbs_classByName("kts_Double3DMat"); }
ksm_OutStream& kts_Double3DMat::write(ksm_OutStream& out) const {
  const auto row = [this](int i) {
    return kts_RowIo<const double, 3>{{&m[i][0], &m[i][1], &m[i][2]}};
  };
  return kts_writeTuple(out, row(0), row(1), row(2));
}
ksm_InStream& kts_Double3DMat::read(ksm_InStream& in) {
  const auto row = [this](int i) { return kts_RowIo<double, 3>{{&m[i][0], &m[i][1], &m[i][2]}}; };
  kts_RowIo<double, 3> rows[] = {row(0), row(1), row(2)};
  return kts_readTuple(in, rows[0], rows[1], rows[2]);
}
