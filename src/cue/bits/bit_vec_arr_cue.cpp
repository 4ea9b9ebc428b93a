#include "cue/bits/bit_vec_arr_cue.h"

#include <cstring>

#include "cue/bits/bit_cue.h"
#include "cue/bits/bit_distance.h"
#include "cue/composite/siv_cue.h"
#include "cue/logistic.h"
#include "cue/template_form.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfh_BitVecArrCue, kvc_Cue);
KBS_CLASS(qfh_BitVecArrCueRelator, kvc_Relator);

namespace {

enum HeaderWord : int32_t {
  SIZE_WORD = 3,
  SUB_SIZE_WORD = 4,
  BLOCK_SIZE_WORD = 5,
  FERMI_CENTER_WORD = 6,
  FERMI_FACTOR_WORD = 7,
};
constexpr int32_t headerWords = 8;
constexpr float fermiUnit = 0x1p-16f;
constexpr float weightUnit = 0x1p-30f;

struct Layout {
  int32_t vectors;
  int32_t bits;
  int32_t blockWords;

  void requireValid() const {
    krt_require(blockWords >= qfh_wordsForBits(bits) && (vectors < 1 || bits >= 0));
  }
  int64_t dataWords() const { return int64_t(vectors) * blockWords; }
};

// The weights are floats in a cue and fixed-point numbers in a template.
template <class Weight>
float weightedSimilarity(Layout layout, const Weight* weights, const uint32_t* a,
                         const uint32_t* b) {
  return krt_wide<krt_SSE42>([=]<class L>(L) {
    const auto sumWith = [=](int32_t words) KRT_INLINE_LAMBDA {
      float sum = 0;
      for (int32_t i = 0; i < layout.vectors; ++i) {
        const int32_t at = i * layout.blockWords;
        const uint32_t differing = qfh_differingBits<L>(a + at, b + at, words);
        sum += float(weights[i]) * qfh_equalFraction(layout.bits, differing);
      }
      return sum;
    };
    // Constant lengths unroll the loop over the words, which would dominate for short vectors.
    const int32_t words = qfh_wordsForBits(layout.bits);
    return words == 2 ? sumWith(2) : words == 4 ? sumWith(4) : sumWith(words);
  });
}

uint32_t fermiWord(float value) {
  krt_require(value >= 0 && value < 65536);
  return uint32_t(krt_toInt64(value / fermiUnit));
}

uint32_t weightWord(float weight) {
  krt_require(weight >= -2 && weight < 2);
  return uint32_t(krt_toInt32(weight / weightUnit));
}

}  // namespace

kbs_Object& qfh_BitVecArrCue::copy(const kbs_Object& other) {
  const auto* source = kbs_maybe<qfr_SivCue>(&other);
  if (!source) return kbs_ObjectImpl::copy(other);
  pack(*source);
  return *this;
}

void qfh_BitVecArrCue::pack(const qfr_SivCue& source) {
  const kbs_ObjectArr& vectors = source.vecArr;
  krt_require(vectors.size() > 0 && vectors.size() == source.wgtArr.size());
  const auto& first = vectors.elementAs<qfh_BitCue>(0);
  kbs_IntArr words;
  for (int32_t i = 0; i < vectors.size(); ++i) {
    const auto& vector = vectors.elementAs<qfh_BitCue>(i);
    krt_require(vector.size == first.size && vector.bitArr.size() == first.bitArr.size());
    words.append(vector.bitArr);
  }
  size = vectors.size();
  subSize = first.size;
  blockSize = first.bitArr.size();
  fermiCenter = source.fermiCenter;
  fermiFactor = source.fermiFactor;
  wgtArr = source.wgtArr;
  data.swap(words);
}

float qfh_BitVecArrCue::similarity(const kvc_Cue& otherCue) const {
  const auto& other = kbs_as<qfh_BitVecArrCue>(otherCue);
  const Layout common = {std::min(size, other.size), subSize, blockSize};
  common.requireValid();
  krt_require(other.subSize == subSize && common.vectors <= wgtArr.size() &&
              int64_t(size) * blockSize <= std::min(data.size(), other.data.size()));
  const float sum =
      weightedSimilarity(common, wgtArr.data(), kbs_words(data), kbs_words(other.data));
  return kvc_logistic((sum - fermiCenter) * fermiFactor);
}

int32_t qfh_BitVecArrCue::memSize() const {
  krt_require(size >= 0 && size <= wgtArr.size());
  return kvc_templateWords(int64_t(headerWords) + size + data.size() + 1);
}

int32_t qfh_BitVecArrCue::memWrite(uint32_t* buffer, int32_t maxWords) const {
  const int32_t words = memSize();
  krt_require(words <= maxWords);
  const uint32_t header[headerWords] = {
      uint32_t(words) * 4,    descriptor().id,       0,
      uint32_t(size),         uint32_t(subSize),     uint32_t(blockSize),
      fermiWord(fermiCenter), fermiWord(fermiFactor)};
  uint32_t* at = std::copy_n(header, headerWords, buffer);
  at = std::transform(wgtArr.begin(), wgtArr.begin() + size, at, weightWord);
  at = std::copy(data.begin(), data.end(), at);
  *at = 0;
  kvc_sealTemplate(buffer, words, words - 1);
  return words;
}

void qfh_BitVecArrCue::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("size =         ", size);
  io("sub size =     ", subSize);
  io("block size =   ", blockSize);
  io("fermi center = ", fermiCenter);
  io("fermi factor = ", fermiFactor);
  io("wgt arr =      ", wgtArr);
  io("data =         ", data);
}

float qfh_BitVecArrCueRelator::relateMem(const uint32_t* aForm, int32_t aWords,
                                         const uint32_t* bForm, int32_t bWords) const {
  const kvc_TemplateReader a(aForm, aWords, headerWords + 1), b(bForm, bWords, headerWords + 1);
  krt_require(a.classId() == qfh_BitVecArrCue::descriptor().id &&
              std::memcmp(aForm, bForm, headerWords * sizeof(uint32_t)) == 0);
  const Layout layout = {int32_t(a[SIZE_WORD]), int32_t(a[SUB_SIZE_WORD]),
                         int32_t(a[BLOCK_SIZE_WORD])};
  layout.requireValid();

  float sum = 0;
  if (layout.vectors > 0) {
    a.requireWords(layout.dataWords() + layout.vectors + headerWords + 1);  // b is as long
    const auto* weights = reinterpret_cast<const int32_t*>(a.from(headerWords));
    const int32_t dataStart = headerWords + layout.vectors;
    sum = weightedSimilarity(layout, weights, a.from(dataStart), b.from(dataStart)) * weightUnit;
  }
  const float center = float(a[FERMI_CENTER_WORD]) * fermiUnit;
  const float factor = float(a[FERMI_FACTOR_WORD]) * fermiUnit;
  return kvc_logistic((sum - center) * factor);
}

void qfh_BitVecArrCueRelator::fields(kbs_FieldIo& io) { io.bareVersion(100); }
