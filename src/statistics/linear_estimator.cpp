/*
 * Gives the two classes their stream form and compares results. One `fields` describes both
 * reading and writing, so labels and their order are the format.
 */
#include "statistics/linear_estimator.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kst_LinearEstimator, kbs_Object);
KBS_CLASS(kst_FloatLinEstResult, kbs_Object);

// Unlike most version lines, these must have the blank before the number.
static void versionLine(kbs_FieldIo& io, const char* label) {
  io.exactLabel(label);
  io.inlineVersion(100);
  io.lineEnd();
}

void kst_LinearEstimator::fields(kbs_FieldIo& io) {
  versionLine(io, "kst_LinearEstimator version = ");
}

void kst_FloatLinEstResult::fields(kbs_FieldIo& io) {
  versionLine(io, "kst_FloatLinEstResult version = ");
  io("in offset vector =  ", inOffset);
  io("out offset vector = ", outOffset);
  io("matrix =            ", matrix);
}

bool kst_FloatLinEstResult::operator==(const kbs_Object& other) const {
  const auto* result = kbs_maybe<kst_FloatLinEstResult>(&other);
  // Another class gives null and compares unequal. Being approximate, this equality is not
  // transitive: a == b and b == c don't imply a == c.
  return result && inOffset.approxEqual(result->inOffset) &&
         outOffset.approxEqual(result->outOffset) && matrix.approxEqual(result->matrix);
}
