// The trained part of a maker of float templates. Model files hold it as a kbs_ObjectSet, in which
// every item is optional.
#pragma once

#include "cue/float_cue.h"
#include "kernel/basic/object_set.h"

enum qfr_CueMapperItem : int32_t {
  qfr_MAPPER_VECTOR_MAPS = 1,   // a collection of kts_VectorMap, applied in its order
  qfr_MAPPER_FERMI_CENTER = 2,  // kbs_FloatObj
  qfr_MAPPER_FERMI_FACTOR = 3,  // kbs_FloatObj
  qfr_MAPPER_FORMAT_BITS = 4,   // kbs_IntObj
  qfr_MAPPER_UNSUPPORTED = 8,
};

// Maps the cue's vector, and sets its centre and its factor.
void qfr_applyCueMapper(const kbs_ObjectSet& mapper, kvc_FloatCue& cue);

// Keeps at most `count` leading elements. -1 keeps all, any other negative count none.
void qfr_keepLeading(kts_FloatVec& vec, int32_t count);

// The cue as it is stored: a copy for 32 bits, else a kvc_CompactCue of 2 to 16 bits a value.
krt_TmplPtr<kvc_Cue> qfr_cueWithBits(const kvc_FloatCue& cue, int32_t bits);
// The same for a bare vector: a kts_FloatVec or a kts_CompactVec.
krt_TmplPtr<kbs_Object> qfr_vectorWithBits(const kts_FloatVec& vec, int32_t bits);
