/*
 * Reads a range from the short text form, such as "[ 0.2, 0.8 ]", or through the base reader when
 * the stream is binary or the opening bracket is absent.
 */
#include "facerec/tracker/range.h"

#include "facerec/tracker/version_line.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qtr_Range, kbs_Object);

ksm_InStream& qtr_Range::read(ksm_InStream& in) {
  if (!in.isText() || !in.acceptKeyword("[")) return kbs_ObjectImpl::read(in);
  in.readFloat(min);
  in.expectKeyword(",");
  in.readFloat(max);
  in.expectKeyword("]");
  return in;
}

void qtr_Range::fields(kbs_FieldIo& io) {
  qtr_version(io, descriptor(), 100);
  io("min = ", min);
  io("max = ", max);
}
