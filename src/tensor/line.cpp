/*
 * Intersects two lines, and writes or reads a line as two labelled fields.
 */
#include "tensor/line.h"

#include <cfloat>

#include "kernel/basic/field_io.h"

double kts_Line::intersect(const kts_Line& other) const {
  const kts_Double2DVec normal(-other.direction.y, other.direction.x);
  // The normal is at right angles to the other line, whose own parameter thus drops out. From (0,
  // 0) along (1, 0) to the line from (3, -1) along (0, 1), t is -3 / -1 = 3.
  const double slope = direction.dot(normal);
  if (std::fabs(slope) < 1.0 / FLT_MAX) return FLT_MAX;
  return (other.start - start).dot(normal) / slope;
}

const kbs_ClassId& kts_Line::classId() const { return kbs_classByName("kts_Line"); }

ksm_OutStream& kts_Line::write(ksm_OutStream& out) const {
  kts_Line line = *this;
  kbs_FieldIo io(out, classId());
  io("start = ", line.start);
  io("direction = ", line.direction);
  return out;
}

ksm_InStream& kts_Line::read(ksm_InStream& in) {
  kbs_FieldIo io(in, classId());
  io("start = ", start);
  io("direction = ", direction);
  return in;
}
