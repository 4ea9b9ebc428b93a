/*
 * Lets the dense affine map take over sparse and quantised maps by expanding them into itself, and
 * compares and clears its matrix and vector together.
 */
#include "tensor/float_alt.h"

#include "kernel/runtime/object_class.h"
#include "tensor/compact_mat.h"
#include "tensor/sparse_mat.h"

KBS_CLASS(kts_FloatAlt, kts_VectorMap);

kbs_Object& kts_FloatAlt::copy(const kbs_Object& other) {
  if (const auto* sparse = kbs_maybe<kts_SparseAlt>(&other))
    sparse->expand(*this);
  else if (const auto* compact = kbs_maybe<kts_CompactAlt>(&other))
    compact->expand(*this);
  else
    kbs_ObjectImpl::copy(other);
  return *this;
}

bool kts_FloatAlt::operator==(const kbs_Object& other) const {
  const auto* alt = kbs_maybe<kts_FloatAlt>(&other);
  // An object that is no dense map gives false before its parts are touched.
  return alt && mat.approxEqual(alt->mat) && vec.approxEqual(alt->vec);
}

void kts_FloatAlt::clear() {
  mat.clear();
  vec.clear();
}

void kts_FloatAlt::fields(kbs_FieldIo& io) { altFields(io); }
