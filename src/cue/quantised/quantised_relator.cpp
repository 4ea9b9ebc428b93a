/*
 * Turns two quantised templates into a score, either from cue objects or straight from their
 * memory forms. Both ways multiply the correlation by the stored inverse norms, calibrate it
 * linearly and, if set, apply a logistic map and then a factor for equal image stamps. The
 * correlation works on weights derived from the trained data, so prepare must follow a change of
 * data or settings; assignment and reading see to that, and scoring is refused before it.
 */
#include "cue/quantised/quantised_relator.h"

#include <bit>
#include <cmath>

#include "cue/logistic.h"
#include "cue/quantised/quantised_cue.h"
#include "cue/template_form.h"
#include "kernel/basic/object_set.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qqc_Relator, kvc_Relator);

// Equals the id of qqc_Cue in the class table, which memWrite puts into word 1; the two must
// change together.
static constexpr uint32_t templateClass = 0x423002;

qqc_Relator& qqc_Relator::operator=(const qqc_Relator& other) {
  if (this == &other) return *this;
  prepared_ = false;
  data_ = other.data_;
  trmThrArr_ = other.trmThrArr_;
  settings_ = other.settings_;
  prepare();
  return *this;
}

// Raises the weights to a power, which evens them out or spreads them, and restores their mean.
static void unbias(kbs_FloatArr& weights, float exponent) {
  const float meanBefore = weights.mean();
  // Weights 1 and 3 with exponent 0.5 become 1 and 1.732, and the factor 2 / 1.366 makes them
  // 1.464 and 2.536, again with mean 2. Exponent 1 keeps the weights, and 0 makes them equal.
  for (float& weight : weights) weight = float(std::pow(double(weight), double(exponent)));
  const float factor = meanBefore / weights.mean();
  for (float& weight : weights) weight *= factor;
}

void qqc_Relator::prepare() {
  const auto& data = data_.as<kbs_ObjectSet>();
  // A local array, because data_ must keep the trained weights: it is what fields writes and what
  // assignment prepares from, so storing the result of unbias there would apply the exponent
  // twice.
  kbs_FloatArr weights = data.ref(0).as<kbs_FloatArr>();
  const int32_t bits = data.ref(1).as<kbs_IntObj>().value;
  if (settings_.applyInternalDelta) internalDelta_ = data.ref(2).as<kbs_FloatObj>().value;
  unbias(weights, settings_.unbiasExp);
  correlation_.prepare(weights, bits, settings_.groupFraction, internalDelta_);
  prepared_ = true;
}

bool qqc_Relator::acceptsFirst(const kbs_ClassId& cueClass) const {
  return cueClass.isKindOf(qqc_Cue::descriptor());
}

bool qqc_Relator::acceptsSecond(const kbs_ClassId& cueClass) const {
  return cueClass.isKindOf(qqc_Cue::descriptor());
}

float qqc_Relator::rawRelate(const qqc_Cue& a, const qqc_Cue& b) const {
  // Longer templates pass, and their further words are ignored; shorter ones would be read past
  // their end.
  krt_require(prepared_ && a.data.size() >= correlation_.words() &&
              b.data.size() >= correlation_.words());
  return correlation_(a.words(), b.words(), trmThrArr_);
}

float qqc_Relator::relate(const kvc_Cue& aCue, const kvc_Cue& bCue) const {
  const auto& a = kbs_as<qqc_Cue>(aCue);
  const auto& b = kbs_as<qqc_Cue>(bCue);
  const double norms = a.invNorm * b.invNorm;
  const float calibrated =
      float(rawRelate(a, b) * norms * settings_.simFactor + settings_.simDelta);
  if (!settings_.logisticMap) return calibrated;
  const float score = kvc_logistic(calibrated);
  // With the default threshold of 0.98, a score of 0.9 for equal stamps is multiplied by the
  // factor, while one of 0.99 is kept.
  const bool samePicture = a.imageStamp == b.imageStamp && settings_.imageStampThr > score;
  return samePicture ? score * settings_.imageStampFactor : score;
}

float qqc_Relator::relateMem(const uint32_t* aForm, int32_t aWords, const uint32_t* bForm,
                             int32_t bWords) const {
  krt_require(prepared_);
  // The header and the data words that the correlation may read.
  const int32_t leastWords = qqc_Cue::headerWords + correlation_.words();
  const kvc_TemplateReader a(aForm, aWords, leastWords), b(bForm, bWords, leastWords);
  const int32_t format = settings_.cueFormatId;
  krt_require(a.classId() == templateClass && b.classId() == templateClass && a[3] == b[3] &&
              (format == -1 || a[3] == uint32_t(format)) && a[4] == b[4] &&
              a[5] == uint32_t(correlation_.bits()) && b[5] == a[5]);

  const float raw =
      correlation_(a.from(qqc_Cue::headerWords), b.from(qqc_Cue::headerWords), trmThrArr_);
  const double norms = std::bit_cast<float>(a[7]) * std::bit_cast<float>(b[7]);
  const float calibrated = float(norms * raw * settings_.simFactor + settings_.simDelta);
  if (!settings_.logisticMap) return calibrated;
  const float score = kvc_logistic(calibrated);
  return kvc_clampScore(a[8] == b[8] ? score * settings_.imageStampFactor : score);
}

uint32_t qqc_Relator::imageStamp(const kvc_Cue& cue) const {
  return kbs_as<qqc_Cue>(cue).imageStamp;
}

uint32_t qqc_Relator::imageStampMem(const uint32_t* tmpl, int32_t words) const {
  const kvc_TemplateReader form(tmpl, words, qqc_Cue::headerWords);
  krt_require(form.classId() == templateClass);
  return form[8];
}

void qqc_Relator::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(102);
  io("data =           ", data_);
  io("trm thr arr =    ", trmThrArr_);
  io("unbias exp =     ", settings_.unbiasExp);
  io("group fraction = ", settings_.groupFraction);
  // Version 100 has neither this field nor the stamp threshold, 101 only the threshold; a field
  // left out keeps the value the object had.
  if (version >= 102) io("apply internal delta = ", settings_.applyInternalDelta);
  io("sim factor =     ", settings_.simFactor);
  io("sim delta =      ", settings_.simDelta);
  io("logistic map =   ", settings_.logisticMap);
  io("image stamp factor = ", settings_.imageStampFactor);
  if (version >= 101) io("image stamp thr = ", settings_.imageStampThr);
  io("cue format id =  ", settings_.cueFormatId);
  // This has to follow the last field, since prepare uses the data, exponent and group fraction
  // just read.
  if (io.reading()) {
    prepared_ = false;
    prepare();
  }
}
