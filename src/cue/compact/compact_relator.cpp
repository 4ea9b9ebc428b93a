#include "cue/compact/compact_relator.h"

#include "cue/compact/compact_cue.h"
#include "cue/gallery.h"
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

void kvc_CompactCueRelator::relateGallery(const uint32_t* probe, const kvc_Gallery& gallery,
                                          float* scores) const {
  const kvc_CompactProbe prepared(probe, simMap);
  kvc_scoreEach(probe, gallery, scores,
                [&](const uint32_t* tmpl, int32_t words) { return prepared.score(tmpl, words); });
}

void kvc_CompactCueRelator::fields(kbs_FieldIo& io) {
  static constexpr kbs_EnumName rows[] = {{kvc_SM_RAW_SIM, "kvc_SM_RAW_SIM"},
                                          {kvc_SM_STD_FERMI_SIM, "kvc_SM_STD_FERMI_SIM"},
                                          {kvc_SM_SOFT_FERMI_SIM, "kvc_SM_SOFT_FERMI_SIM"}};
  static constexpr kbs_EnumNames names(rows);
  io.bareVersion(100);
  io("sim map = ", simMap, names);
}

static float productScore(kvc_SimMap simMap, int64_t product, const kvc_CompactForm::Calibration& a,
                          const kvc_CompactForm::Calibration& b) {
  const float raw = float(product) * a.invNorm * b.invNorm * 4096;
  return mappedScore(simMap, raw, a.fermiCenter, b.fermiCenter, a.fermiFactor, b.fermiFactor);
}

float kvc_compactRelateMem(const uint32_t* aForm, int32_t aWords, const uint32_t* bForm,
                           int32_t bWords, kvc_SimMap simMap) {
  const kvc_CompactForm a(aForm, aWords), b(bForm, bWords);
  krt_require(a.formatId() == b.formatId() && a.size() == b.size());
  return productScore(simMap, kvc_packedProduct(a.codes(), b.codes()), a.calibration(),
                      b.calibration());
}

kvc_CompactProbe::kvc_CompactProbe(const uint32_t* tmpl, kvc_SimMap simMap)
    : form_(tmpl, int32_t(tmpl[0] >> 2)),
      calibration_(form_.calibration()),
      codes_(form_.codes()),
      simMap_(simMap) {}

float kvc_CompactProbe::score(const uint32_t* tmpl, int32_t words) const {
  const kvc_CompactForm other(tmpl, words);
  krt_require(other.formatId() == form_.formatId() && other.size() == form_.size());
  return productScore(simMap_, codes_.product(other.codes()), calibration_, other.calibration());
}
