/*
 * Scores two packed jet arrays, given as cue objects or as template words, by averaging the scores
 * of their jets. relate() and relateMem() walk through lists until a single array stands on each
 * side, then both end in score(). That hands the first array to the scorer as its probe and runs
 * the second against it. The probe, the wave vectors, the scorer and the unpacking buffer are
 * mutable and survive between const calls, so one object can run only one comparison at a time.
 */
#include "gabor/compact_jet_relator.h"

#include <cstring>

#include "cue/template_form.h"
#include "gabor/compact_jet_array.h"
#include "gabor/jet_array_relator.h"
#include "gabor/reduced_jet_array.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhCompactCueArrRelator, kvc_Relator);

kbs_Object& kgc_APhCompactCueArrRelator::copy(const kbs_Object& other) {
  const auto* relator = kbs_maybe<kgc_DispCueArrThrRelator>(&other);
  if (!relator) return kbs_ObjectImpl::copy(other);
  // Only the threshold is taken over; useDispSim keeps the value it had.
  threshold = relator->threshold;
  // Zero levels and directions match no array that gets past the empty check in score(), so the
  // next comparison rebuilds the wave vectors from its own layout.
  waves_ = {};
  return *this;
}

// These are the kinds that withPacked() can open, so a further packed kind has to be added in both
// places.
static bool isPackedClass(const kbs_ClassId& cueClass) {
  return cueClass.isKindOf(kgc_APhCompactCueArr::descriptor()) ||
         cueClass.isKindOf(kgc_APhReducedCueArr::descriptor());
}
bool kgc_APhCompactCueArrRelator::acceptsFirst(const kbs_ClassId& cueClass) const {
  return isPackedClass(cueClass);
}
bool kgc_APhCompactCueArrRelator::acceptsSecond(const kbs_ClassId& cueClass) const {
  return isPackedClass(cueClass);
}

void kgc_APhCompactCueArrRelator::Waves::prepare(const kgc_JetLayout& layout) {
  if (levels == layout.levels && directions == layout.directions) return;
  kgc_GaborParam bank;
  bank.init(layout.levels, layout.directions, layout.maximum, layout.factor, layout.sigma, 10);
  levels = layout.levels;
  directions = layout.directions;
  values.setSize(2 * bank.kernelCount());
  for (int32_t i = 0; i < bank.kernelCount(); ++i) {
    // 4096 stands for one radian per pixel, so a component of 1.5708 becomes 6434. Components must
    // stay below 8 in size to fit 16 bits.
    values[2 * i] = int16_t(krt_roundToInt32(4096 * bank.kArr[i].x));
    values[2 * i + 1] = int16_t(krt_roundToInt32(4096 * bank.kArr[i].y));
  }
}

// Compares contents, not addresses, so a buffer refilled with other jets is noticed. The size test
// keeps a cleared probe from matching.
bool kgc_APhCompactCueArrRelator::Probe::is(const kgc_PackedJets& other) const {
  return jets.layout.levels == other.layout.levels &&
         jets.layout.directions == other.layout.directions && jets.blockSize == other.blockSize &&
         jets.cues == other.cues && jets.absBits == other.absBits &&
         jets.phsBits == other.phsBits && words.size() == other.wordCount && words.size() > 0 &&
         std::memcmp(words.data(), other.words, size_t(words.size()) * 4) == 0;
}

// The coefficients as whole words, unpacked into `values` when they are reduced.
static const void* wholeWords(const kgc_PackedJets& jets, kbs_ShortArr& values) {
  if (!jets.reduced()) {
    jets.requireData();
    return jets.words;
  }
  const int32_t coeffs = jets.coeffCount();
  // Two 16-bit values for each coefficient. The result stays valid only until the next reduced
  // array is unpacked into the same buffer.
  values.setSize(2 * coeffs);
  kgc_unpackReducedWords(jets.words, jets.wordCount, coeffs, jets.absBits, jets.phsBits,
                         values.data(), values.size());
  return values.data();
}

void kgc_APhCompactCueArrRelator::prepareProbe(const kgc_PackedJets& jets) const {
  if (probe_.is(jets)) return;
  probe_.words.setSize(0);  // leaves no stale probe if one of the next steps is fatal
  const void* coeffs = wholeWords(jets, unpacked_);
  scorer_.setProbe({coeffs, jets.layout.levels, jets.layout.directions, jets.cues});
  probe_.jets = jets;
  // The caller's words may be gone by the next comparison, so later checks use the copy made
  // below.
  probe_.jets.words = nullptr;
  probe_.words.setSize(jets.wordCount);
  if (jets.wordCount > 0) std::memcpy(probe_.words.data(), jets.words, size_t(jets.wordCount) * 4);
}

// Jets below the threshold add nothing but still count in the divisor: with a threshold of 0.5,
// scores of 0.9, 0.4 and 0.8 give 1.7 / 3, about 0.57. Surplus jets of `b` are ignored.
float kgc_APhCompactCueArrRelator::score(const kgc_PackedJets& a, const kgc_PackedJets& b) const {
  krt_require(a.layout.levels == b.layout.levels && a.layout.directions == b.layout.directions &&
              a.cues <= b.cues);
  if (a.cues == 0 || a.layout.blockSize() == 0) return 0;  // nothing to compare
  prepareProbe(a);
  // Also without phases: the first layout of this size fixes the wave vectors of later comparisons.
  waves_.prepare(a.layout);
  // This may overwrite the unpacked probe, which is harmless only because setProbe() has already
  // copied it. Keep it after prepareProbe().
  const void* coeffs = wholeWords(b, unpacked_);
  const float* scores = useDispSim ? scorer_.phaseScores(coeffs, waves_.values.data())
                                   : scorer_.magnitudeScores(coeffs);
  float sum = 0;
  for (int32_t i = 0; i < a.cues; ++i)
    if (threshold <= scores[i]) sum += scores[i];
  return sum / float(a.cues);
}

// Calls `use` with the packed jets of a cue; false when it is of another kind.
template <class Use>
static bool withPacked(const kvc_Cue& cue, const Use& use) {
  if (const auto* compact = kbs_maybe<kgc_APhCompactCueArr>(&cue))
    use(compact->packed());
  else if (const auto* reduced = kbs_maybe<kgc_APhReducedCueArr>(&cue))
    use(reduced->packed());
  else
    return false;
  return true;
}

// The best score among the elements of a collection, and at least 0.
template <class Score>
static float bestElement(const kvc_Cue& cue, const Score& score) {
  const auto& cues = kbs_as<kvc_CueCollection>(cue);
  float best = 0;
  for (int32_t i = 0; i < cues.size(); ++i) {
    const float current = score(cues.element(i));
    if (current > best) best = current;
  }
  return best;
}

// A list in `a` is taken apart first, and each element then meets all of `b`. For lists of two and
// three different arrays that makes six scores but only two probe preparations.
float kgc_APhCompactCueArrRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  float result = 0;
  const bool packed = withPacked(a, [&](const kgc_PackedJets& x) {
    if (!withPacked(b, [&](const kgc_PackedJets& y) { result = score(x, y); }))
      result = bestElement(b, [&](const kvc_Cue& element) { return relate(a, element); });
  });
  if (packed) return result;
  return bestElement(a, [&](const kvc_Cue& element) { return relate(element, b); });
}

namespace {

constexpr uint32_t listClass = 0x15007;

// A list of templates has two forms. That of kvc_CueArr gives its length in bytes and has a check
// word. The other gives it in words, as the templates of jets do, and has no check word.
struct ListForm {
  ListForm(const uint32_t* form, int32_t available) : words(kvc_wordsOf(form)), first(4) {
    // The length is tested first, so that neither form[3] nor the sum reads past the available
    // words.
    const bool checked = words >= 4 && words <= available &&
                         (form[3] == ~(form[0] + form[1]) || kvc_wordSum(form, words) == ~0u);
    if (!checked) words = int32_t(form[0]), first = 3;
    // A first word too large for int32_t turns negative above and is refused here.
    krt_require(words >= first && words <= available);
  }
  int32_t words;
  int32_t first;  // where the elements begin
};

// The best score among the elements of a list, and at least 0.
template <class Score>
float bestTemplate(const uint32_t* form, int32_t available, const Score& score) {
  const ListForm list(form, available);
  float best = 0;
  int32_t at = list.first;
  for (int32_t left = int32_t(form[2]); left > 0; --left) {
    const uint32_t* element = form + at;
    const int32_t room = list.words - at;
    // The class word of the element is read next, so its first three words must lie inside the
    // list.
    krt_require(room >= 3);
    // A nested list may give its length in bytes, so ListForm has to work it out.
    const int32_t words =
        element[1] == listClass ? ListForm(element, room).words : int32_t(element[0]);
    // At least three words per element means that `at` advances each time, so a wrong element
    // count runs into the room check. In a list of 20 words starting at 3, elements of 8 and 9
    // words lie at 3 and 11 and end exactly at 20.
    krt_require(words >= 3 && words <= room);
    const float current = score(element, words);
    if (current > best) best = current;
    at += words;
  }
  return best;
}

}  // namespace

float kgc_APhCompactCueArrRelator::relateForms(const uint32_t* a, int32_t aWords, const uint32_t* b,
                                               int32_t bWords, int32_t depth) const {
  // The depth limit bounds the recursion through lists nested in `a`.
  krt_require(aWords >= 3 && depth < kvc_MAX_TEMPLATE_DEPTH);
  if (a[1] == listClass)
    return bestTemplate(a, aWords, [&](const uint32_t* element, int32_t words) {
      return relateForms(element, words, b, bWords, depth + 1);
    });
  // Built once outside the loop, so all elements of `b` are scored against the same probe.
  const kgc_JetTemplate probe(a, aWords);
  if (b[1] == listClass)
    return bestTemplate(b, bWords, [&](const uint32_t* element, int32_t words) {
      return score(probe.jets, kgc_JetTemplate(element, words).jets);
    });
  return score(probe.jets, kgc_JetTemplate(b, bWords).jets);
}

float kgc_APhCompactCueArrRelator::relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                                             int32_t bWords) const {
  // relateForms() reads b[1] without a check of its own, but tests aWords itself because it also
  // recurses on elements of `a`.
  krt_require(a && b && bWords >= 3);
  return relateForms(a, aWords, b, bWords, 0);
}

void kgc_APhCompactCueArrRelator::fields(kbs_FieldIo& io) {
  const int32_t version = io.version(101);
  io("threshold =   ", threshold);
  // With an earlier version, useDispSim keeps its current value.
  if (version >= 101) io("use disp sim = ", useDispSim);
}
