#include "cue/composite/twin_relators.h"

#include "cue/composite/twin_cue.h"
#include "cue/optional_relator.h"
#include "cue/template_form.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfh_TwinCue1Relator, kvc_Relator);
KBS_CLASS(qfh_TwinCue2Relator, kvc_Relator);
KBS_CLASS(qfh_TwinRelator, kvc_Relator);

namespace {

float firstScore(const kbs_ObjectRef& relator, const kvc_Cue& a, const kvc_Cue& b) {
  return kvc_relateWith(relator, kbs_as<qfh_TwinCue>(a).first.as<kvc_Cue>(),
                        kbs_as<qfh_TwinCue>(b).first.as<kvc_Cue>());
}

std::optional<float> secondScore(const kbs_ObjectRef& relator, const kvc_Cue& a, const kvc_Cue& b) {
  const kbs_ObjectRef& secondA = kbs_as<qfh_TwinCue>(a).second;
  const kbs_ObjectRef& secondB = kbs_as<qfh_TwinCue>(b).second;
  if (!secondA || !secondB) return std::nullopt;
  return kvc_relateWith(relator, secondA.as<kvc_Cue>(), secondB.as<kvc_Cue>());
}

// A place in a twin template where one of its halves begins.
class Half {
 public:
  Half(const kvc_TemplateReader& twin, int32_t start) : twin_(twin), start_(start) {
    twin.requireWords(start + 1);
  }

  bool present() const { return twin_[start_] != 0; }
  Half next() const { return {twin_, start_ + twin_.contained(start_).words()}; }

  // Fatal when either is absent.
  float score(const kvc_Relator& relator, const Half& other) const {
    return relator.relateMem(form(), wordsLeft(), other.form(), other.wordsLeft());
  }

 private:
  const uint32_t* form() const { return twin_.contained(start_).form(); }
  int32_t wordsLeft() const { return twin_.words() - start_; }

  const kvc_TemplateReader& twin_;
  int32_t start_;
};

}  // namespace

float qfh_TwinCue1Relator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  return firstScore(relator, a, b);
}

void qfh_TwinCue1Relator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("relator = ", relator);
}

float qfh_TwinCue2Relator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  return secondScore(relator, a, b).value_or(-1.0f);
}

void qfh_TwinCue2Relator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("relator = ", relator);
}

float qfh_TwinRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  return fusion.fuse(firstScore(firstRelator, a, b),
                     [&] { return secondScore(secondRelator, a, b); });
}

float qfh_TwinRelator::relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                                 int32_t bWords) const {
  const kvc_TemplateReader twinA(a, aWords), twinB(b, bWords);
  krt_require(twinA.classId() == qfh_TwinCue::descriptor().id &&
              twinB.classId() == twinA.classId() && secondRelator);
  const Half firstA(twinA, qfh_TwinCue::headerWords), firstB(twinB, qfh_TwinCue::headerWords);
  const float first = firstA.score(firstRelator.as<kvc_Relator>(), firstB);
  return fusion.fuse(first, [&]() -> std::optional<float> {
    const Half secondA = firstA.next(), secondB = firstB.next();
    if (!secondA.present() || !secondB.present()) return std::nullopt;
    return secondA.score(secondRelator.as<kvc_Relator>(), secondB);
  });
}

void qfh_TwinRelator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("rel 1 ref =  ", firstRelator);
  io("rel 2 ref =  ", secondRelator);
  fusion.fields(io, 13, 8);
}
