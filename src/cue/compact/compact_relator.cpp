/*
 * Turns the dot product of two compact cues or templates into a score. The product is scaled by
 * both norms to a raw similarity, the logistic value follows from that, and the similarity map
 * picks or mixes the two. Pairs go through this directly; a gallery goes through a probe object
 * that collects products and maps them in batches, so a partly filled last batch needs a closing
 * call.
 */
#include "cue/compact/compact_relator.h"

#include "cue/compact/compact_cue.h"
#include "cue/gallery.h"
#include "cue/logistic.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kvc_CompactCueRelator, kvc_Relator);

static float mappedScore(kvc_SimMap simMap, float raw, float fermi) {
  switch (simMap) {
    case kvc_SM_RAW_SIM:
      return kvc_clampScore((raw + 1) * 0.5f);
    case kvc_SM_STD_FERMI_SIM:
      return kvc_clampScore(fermi);
    case kvc_SM_SOFT_FERMI_SIM:
      // The weights keep the full range: raw 1 with fermi 1 gives 0.9 + 0.1 = 1, raw -1 with fermi
      // 0 gives 0.
      return kvc_clampScore(0.9f * fermi + 0.05f * (raw + 1));
  }
  return 0;
}

float kvc_CompactCueRelator::relate(const kvc_Cue& aCue, const kvc_Cue& bCue) const {
  const auto& a = kbs_as<kvc_CompactCue>(aCue);
  const auto& b = kbs_as<kvc_CompactCue>(bCue);
  const float raw = a.rawSimilarity(b);
  return mappedScore(
      simMap, raw, kvc_fermiScore(raw, a.fermiCenter, b.fermiCenter, a.fermiFactor, b.fermiFactor));
}

float kvc_CompactCueRelator::relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                                       int32_t bWords) const {
  return kvc_compactRelateMem(a, aWords, b, bWords, simMap);
}

void kvc_CompactCueRelator::relateGallery(const uint32_t* probe, const kvc_Gallery& gallery,
                                          float* scores) const {
  kvc_CompactProbe scorer(probe, simMap);
  kvc_forEachTemplate(probe, gallery, [&](uint32_t i, const uint32_t* tmpl, int32_t) {
    scorer.add(tmpl, scores[i]);
  });
  // Of 40 templates, 32 are scored inside add and the last 8 only here.
  scorer.finish();
}

void kvc_CompactCueRelator::fields(kbs_FieldIo& io) {
  static constexpr kbs_EnumName rows[] = {{kvc_SM_RAW_SIM, "kvc_SM_RAW_SIM"},
                                          {kvc_SM_STD_FERMI_SIM, "kvc_SM_STD_FERMI_SIM"},
                                          {kvc_SM_SOFT_FERMI_SIM, "kvc_SM_SOFT_FERMI_SIM"}};
  static constexpr kbs_EnumNames names(rows);
  io.bareVersion(100);
  io("sim map = ", simMap, names);
}

static void requireComparable(const kvc_CompactForm& a, const kvc_CompactForm& b) {
  // The product loop runs over one side's size, so the sizes must agree before it reads the
  // other's codes.
  krt_require(a.formatId() == b.formatId() && a.size() == b.size());
}

static float rawSimilarity(float product, float invNormA, float invNormB) {
  // The product is a sum of values shifted down by 12 bits, and 4096 undoes that.
  return product * invNormA * invNormB * 4096;
}

float kvc_compactRelateMem(const uint32_t* aForm, int32_t aWords, const uint32_t* bForm,
                           int32_t bWords, kvc_SimMap simMap) {
  const kvc_CompactForm a(aForm, aWords), b(bForm, bWords);
  requireComparable(a, b);
  const float raw =
      rawSimilarity(float(kvc_packedProduct(a.codes(), b.codes())), a.invNorm(), b.invNorm());
  return mappedScore(
      simMap, raw,
      kvc_fermiScore(raw, a.fermiCenter(), b.fermiCenter(), a.fermiFactor(), b.fermiFactor()));
}

// codes_ is built from probe_, so probe_ must stay declared before it.
kvc_CompactProbe::kvc_CompactProbe(const uint32_t* probe, kvc_SimMap simMap)
    : probe_(probe), codes_(probe_.codes()), simMap_(simMap) {}

void kvc_CompactProbe::add(const uint32_t* tmpl, float& score) {
  const kvc_CompactForm other(tmpl);
  requireComparable(probe_, other);
  const int32_t i = waiting_++;
  invNorms_[i] = other.invNorm();
  centers_[i] = other.fermiCenter();
  factors_[i] = other.fermiFactor();
  // Only the address is kept, so the score's place must stay valid until the batch is finished.
  scores_[i] = &score;
  products_[i] = float(codes_.product(other.codes()));
  if (waiting_ == batchSize) finish();
}

void kvc_CompactProbe::finish() {
  const float invNorm = probe_.invNorm(), center = probe_.fermiCenter(),
              factor = probe_.fermiFactor();
  float raws[batchSize], fermis[batchSize];
  // Runs over the whole batch even when fewer wait: the other slots hold zeros or earlier values,
  // and their results are dropped because the last loop stops at waiting_.
  for (int32_t i = 0; i < batchSize; ++i) {
    raws[i] = rawSimilarity(products_[i], invNorm, invNorms_[i]);
    fermis[i] = kvc_fermiArgument(raws[i], center, centers_[i], factor, factors_[i]);
  }
  kvc_logistics(fermis, batchSize);
  for (int32_t i = 0; i < waiting_; ++i) *scores_[i] = mappedScore(simMap_, raws[i], fermis[i]);
  waiting_ = 0;
}
