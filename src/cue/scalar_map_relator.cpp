/*
 * Combines an optional inner relator with an optional trained map: with a map the score comes from
 * the similarity vector, without one from a plain comparison.
 */
#include "cue/scalar_map_relator.h"

#include "cue/cue.h"
#include "kernel/runtime/object_class.h"
#include "tensor/scalar_map.h"

KBS_CLASS(qfr_ScalarMapRelator, kvc_Relator);

float qfr_ScalarMapRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  const auto* inner = relator.asOptional<kvc_Relator>();
  const auto* map = scalarMap.asOptional<kts_ScalarMap>();
  float score;
  if (map) {
    if (inner)
      inner->similarityVector(a, b, similarities_);
    else
      a.similarityVector(b, similarities_);
    score = map->map(similarities_);
  } else {
    score = inner ? inner->relate(a, b) : a.similarity(b);
  }
  // The offset comes first: score 0.5, offset 0.1 and factor 2 give 1.2.
  return (score + simOffset) * simFactor;
}

void qfr_ScalarMapRelator::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("relator = ", relator);
  io("scl map = ", scalarMap);
  // Version 100 has neither value, so both keep what they had.
  if (version >= 101) {
    io("sim offset = ", simOffset);
    io("sim factor = ", simFactor);
  }
}
