/*
 * Applies the trained items of a mapper set to a float cue, and converts cues and vectors to the
 * precision in which they are stored. An item that the set lacks leaves the cue's value alone, so
 * callers put their defaults in before qfr_applyCueMapper.
 */
#include "cue/maker/cue_mapper.h"

#include "cue/compact/compact_cue.h"
#include "kernel/basic/value_objs.h"
#include "tensor/compact_vec.h"
#include "tensor/vector_map.h"

static constexpr int32_t floatBits = 32;

void qfr_applyCueMapper(const kbs_ObjectSet& mapper, kvc_FloatCue& cue) {
  if (mapper.contains(qfr_MAPPER_VECTOR_MAPS)) {
    const auto& maps = mapper.elementAs<kbs_ObjectCollection>(qfr_MAPPER_VECTOR_MAPS);
    // Each map takes the result of the one before. Elements are fetched by id, so the position
    // goes through idAt first.
    for (int32_t i = 0; i < maps.size(); ++i)
      cue.vec = maps.elementAs<kts_VectorMap>(maps.idAt(i)).map(cue.vec);
  }
  if (mapper.contains(qfr_MAPPER_FERMI_CENTER))
    cue.fermiCenter = mapper.elementAs<kbs_FloatObj>(qfr_MAPPER_FERMI_CENTER).value;
  if (mapper.contains(qfr_MAPPER_FERMI_FACTOR))
    cue.fermiFactor = mapper.elementAs<kbs_FloatObj>(qfr_MAPPER_FERMI_FACTOR).value;
}

void qfr_keepLeading(kts_FloatVec& vec, int32_t count) {
  // A vector is never lengthened: 5 elements stay 5 for a count of 8.
  if (count != -1) vec.resize(std::min(vec.size(), count));
}

krt_TmplPtr<kvc_Cue> qfr_cueWithBits(const kvc_FloatCue& cue, int32_t bits) {
  if (bits == floatBits) return krt_new<kvc_FloatCue>(cue);
  const auto compact = krt_new<kvc_CompactCue>();
  compact->set(cue, bits);
  return compact;
}

krt_TmplPtr<kbs_Object> qfr_vectorWithBits(const kts_FloatVec& vec, int32_t bits) {
  if (bits == floatBits) return vec.clone();
  return krt_new<kts_CompactVec>(vec, bits);
}
