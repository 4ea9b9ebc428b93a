/*
 * Copies the input and normalizes the copy, so a separate input keeps its length.
 */
#include "tensor/normalizer.h"

#include "kernel/runtime/object_class.h"
#include "tensor/float_vec.h"

KBS_CLASS(kts_Normalizer, kts_VectorMap);

void kts_Normalizer::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  out = in;
  out.normalize();
}

void kts_Normalizer::fields(kbs_FieldIo& io) { io.bareVersion(100); }
