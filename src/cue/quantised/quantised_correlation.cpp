// Each product is a whole number, at most 225 in magnitude, times a weight, rounded to float; they
// are added in double. Written down, that is a chain of additions, each waiting for the last.
//
// But a float product is a multiple of the last bit of its weight. As long as the sum of all
// magnitudes stays below 2^53 times the last bit of the smallest weight, a double holds every
// partial sum exactly, in whatever order: then many sums run side by side. That is so for all but
// extreme weights; `prepare` finds out, and other weights are added one by one.
#include "cue/quantised/quantised_correlation.h"

#include <algorithm>
#include <cmath>

#include "cue/quantised/quantised_lanes.h"
#include "kernel/runtime/convert.h"

namespace {

double addCodes(const uint32_t* a, const uint32_t* b, int32_t words, const float* weights) {
  double sum = 0;
  for (int32_t w = 0; w < words; ++w)
    for (int32_t k = 0; k < 8; ++k) sum += float(qqc_codeTerm(a[w], b[w], k)) * weights[w * 8 + k];
  return sum;
}

double addWords(double sum, const uint32_t* a, const uint32_t* b, int32_t words,
                const float* weights) {
  for (int32_t w = 0; w < words; ++w) sum += float(qqc_wordTerm(a[w], b[w])) * weights[w];
  return sum;
}

// Runs through the stages. `head()` gives the sum of the head; `tail(sum, from, to)` adds words.
template <class Head, class Tail>
double staged(int32_t words, int32_t headWords, const kbs_FloatArr& thresholds, const Head& head,
              const Tail& tail) {
  double sum = head();
  int32_t current = headWords;
  const int32_t stages = thresholds.size();
  for (int32_t k = 0; k < stages; ++k) {
    const int32_t end = stages - k < 32 ? words >> (stages - k) : 0;
    if (end > current) {
      sum = tail(sum, current, end);
      current = end;
    }
    if (thresholds[k] > sum) return sum;
  }
  return tail(sum, current, words);
}

}  // namespace

void qqc_Correlation::prepare(const kbs_FloatArr& codeWeights, int32_t bits, float groupFraction,
                              float internalDelta) {
  krt_require(bits >= 1 && bits <= 31);
  weights_ = codeWeights;
  bits_ = bits;
  internalDelta_ = internalDelta;
  codesPerWord_ = 32 / bits;
  words_ = weights_.size() / codesPerWord_;
  const int32_t head = krt_toInt32((1.0 - groupFraction) * words_);
  // Only four-bit codes may have a tail of words with one weight each.
  krt_require(bits == 4 ? head >= 0 && head <= words_ : head >= words_);
  headWords_ = std::min(head, words_);
  mergeTailWeights();
  arrangeBlocks();
}

void qqc_Correlation::mergeTailWeights() {
  const int32_t head = headWords_ * codesPerWord_;
  const int32_t tailWords = words_ - headWords_;
  if (tailWords <= 0) return;
  for (int32_t g = 0; g < tailWords; ++g) {
    double sum = 0;
    for (int32_t k = 0; k < codesPerWord_; ++k) sum += weights_[head + g * codesPerWord_ + k];
    weights_[head + g] = float(sum / codesPerWord_);
  }
  weights_.resize(head + tailWords);
}

void qqc_Correlation::arrangeBlocks() {
  anyOrder_ = false;
  blockWeights_.clearArr();
  if (bits_ != 4) return;
  const int32_t head = headWords_ * 8;
  double magnitudes = 0;
  double smallest = INFINITY;
  for (int32_t i = 0; i < weights_.size(); ++i) {
    const double magnitude = std::fabs(weights_[i]);
    magnitudes += magnitude * (i < head ? 225 : 8 * 225);
    if (!(magnitude == 0)) smallest = std::min(smallest, magnitude);
  }
  // 2^52 leaves room for the rounding of the products and of this sum. The last bit of a float
  // is 2^-23 of its highest, and at least 2^-149.
  const double lastBit =
      smallest < INFINITY ? std::max(std::ldexp(1.0, std::ilogb(smallest) - 23), 0x1p-149) : 1;
  anyOrder_ = magnitudes < 0x1p52 * lastBit && magnitudes < 0x1p127;
  if (!anyOrder_) return;

  constexpr int32_t wordsPerBlock = qqc_WORDS_PER_BLOCK;
  const int32_t blocks = (headWords_ + wordsPerBlock - 1) / wordsPerBlock;
  blockWeights_.setSize(blocks * 8 * wordsPerBlock);
  for (int32_t i = 0; i < head; ++i) {
    const int32_t word = i / 8, code = i % 8;
    blockWeights_[(word / wordsPerBlock * 8 + code) * wordsPerBlock + word % wordsPerBlock] =
        weights_[i];
  }
}

float qqc_Correlation::operator()(const uint32_t* a, const uint32_t* b,
                                  const kbs_FloatArr& thresholds) const {
  if (!anyOrder_) return plain(a, b, thresholds);
  const float* tailWeights = weights_.data() + headWords_ * 8;
  const double sum = staged(
      words_, headWords_, thresholds,
      [&] { return qqc_sumCodes(a, b, headWords_, blockWeights_.data()); },
      [&](double head, int32_t from, int32_t to) {
        return head + qqc_sumWords(a + from, b + from, to - from, tailWeights + from - headWords_);
      });
  return float(sum * 0.25 + internalDelta_);
}

float qqc_Correlation::plain(const uint32_t* a, const uint32_t* b,
                             const kbs_FloatArr& thresholds) const {
  if (bits_ != 4) return general(a, b);
  const float* tailWeights = weights_.data() + headWords_ * 8;
  const double sum = staged(
      words_, headWords_, thresholds, [&] { return addCodes(a, b, headWords_, weights_.data()); },
      [&](double head, int32_t from, int32_t to) {
        return addWords(head, a + from, b + from, to - from, tailWeights + from - headWords_);
      });
  return float(sum * 0.25 + internalDelta_);
}

float qqc_Correlation::general(const uint32_t* a, const uint32_t* b) const {
  const uint32_t mask = (1u << bits_) - 1;
  const float middle = float(1u << (bits_ - 1)) - 0.5f;
  const float* weight = weights_.data();
  double sum = 0;
  for (int32_t w = 0; w < words_; ++w)
    for (int32_t k = 0; k < codesPerWord_; ++k) {
      const float x = float(a[w] >> k * bits_ & mask) - middle;
      const float y = float(b[w] >> k * bits_ & mask) - middle;
      sum += x * y * *weight++;
    }
  return float(sum + internalDelta_);
}
