/*
 * Streams a window size as labelled fields, but on reading tries the short form first.
 */
#include "stagedfeature/feature/patch_size.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_PatchSize, qsf_PatchSize);
KBS_CLASS(qlf_PatchSize, qsf_PatchSize);

bool qsf_PatchSize::readShortForm(ksm_InStream& in) {
  // A binary stream is never probed for the parenthesis. Once it has been taken, the rest of the
  // short form is demanded, with no way back to the full one.
  if (!in.isText() || !in.acceptKeyword("(")) return false;
  in.readI32(width);
  in.expectKeyword(",");
  in.readI32(height);
  in.expectKeyword(")");
  return true;
}

void qcf_PatchSize::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("width =  ", width);
  io("height = ", height);
}

ksm_InStream& qcf_PatchSize::read(ksm_InStream& in) {
  return readShortForm(in) ? in : kbs_ObjectImpl::read(in);
}

void qlf_PatchSize::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("width =           ", width);
  io("height =          ", height);
}

ksm_InStream& qlf_PatchSize::read(ksm_InStream& in) {
  return readShortForm(in) ? in : kbs_ObjectImpl::read(in);
}
