#include "cue/compact/compact_relator.h"

#include "cue/compact/compact_cue.h"
#include "cue/compact/compact_form.h"
#include "cue/logistic.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kvc_CompactCueRelator, kvc_Relator);

static float mappedScore(kvc_SimMap simMap, float raw, float centerA, float centerB, float factorA,
                         float factorB) {
  const auto fermi = [&] { return kvc_fermiScore(raw, centerA, centerB, factorA, factorB); };
  switch (simMap) {
    case kvc_SM_RAW_SIM:
      return kvc_clampScore((raw + 1) * 0.5f);
    case kvc_SM_STD_FERMI_SIM:
      return kvc_clampScore(fermi());
    case kvc_SM_SOFT_FERMI_SIM:
      return kvc_clampScore(0.9f * fermi() + 0.05f * (raw + 1));
  }
  return 0;
}

float kvc_CompactCueRelator::relate(const kvc_Cue& aCue, const kvc_Cue& bCue) const {
  const auto& a = kbs_as<kvc_CompactCue>(aCue);
  const auto& b = kbs_as<kvc_CompactCue>(bCue);
  return mappedScore(simMap, a.rawSimilarity(b), a.fermiCenter, b.fermiCenter, a.fermiFactor,
                     b.fermiFactor);
}

float kvc_CompactCueRelator::relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                                       int32_t bWords) const {
  return kvc_compactRelateMem(a, aWords, b, bWords, simMap);
}

void kvc_CompactCueRelator::fields(kbs_FieldIo& io) {
  static constexpr kbs_EnumName rows[] = {{kvc_SM_RAW_SIM, "kvc_SM_RAW_SIM"},
                                          {kvc_SM_STD_FERMI_SIM, "kvc_SM_STD_FERMI_SIM"},
                                          {kvc_SM_SOFT_FERMI_SIM, "kvc_SM_SOFT_FERMI_SIM"}};
  static constexpr kbs_EnumNames names(rows);
  io.bareVersion(100);
  io("sim map = ", simMap, names);
}

float kvc_compactRelateMem(const uint32_t* aForm, int32_t aWords, const uint32_t* bForm,
                           int32_t bWords, kvc_SimMap simMap) {
  const kvc_CompactForm a(aForm, aWords), b(bForm, bWords);
  krt_require(a.formatId() == b.formatId() && a.size() == b.size());
  const float raw =
      float(kvc_packedProduct(a.codes(), b.codes())) * a.invNorm() * b.invNorm() * 4096;
  return mappedScore(simMap, raw, a.fermiCenter(), b.fermiCenter(), a.fermiFactor(),
                     b.fermiFactor());
}
