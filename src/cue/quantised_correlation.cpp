// Each product is a whole number, at most 225 in magnitude, times a weight, rounded to float; they
// are added in double. Written down, that is a chain of additions, each waiting for the last.
//
// But a float product is a multiple of the last bit of its weight. As long as the sum of all
// magnitudes stays below 2^53 times the last bit of the smallest weight, a double holds every
// partial sum exactly, in whatever order: then many sums run side by side. That is so for all but
// extreme weights; `prepare` finds out, and other weights are added one by one.
#include "cue/quantised_correlation.h"

#include <cmath>
#include <cstring>

#include "kernel/runtime/convert.h"
#include "kernel/runtime/wide.h"

#pragma GCC diagnostic ignored "-Wpsabi"  // no vector leaves this file

namespace {

constexpr int32_t wordsPerBlock = 8;
constexpr int32_t codesPerBlock = 64;

int32_t codeTerm(uint32_t a, uint32_t b, int32_t k) {
  return (2 * int32_t(a >> 4 * k & 15) - 15) * (2 * int32_t(b >> 4 * k & 15) - 15);
}

int32_t wordTerm(uint32_t a, uint32_t b) {
  int32_t sum = 0;
  for (int32_t k = 0; k < 8; ++k) sum += codeTerm(a, b, k);
  return sum;
}

double addHead(double sum, const uint32_t* a, const uint32_t* b, int32_t words,
               const float* weights) {
  for (int32_t w = 0; w < words; ++w)
    for (int32_t k = 0; k < 8; ++k) sum += float(codeTerm(a[w], b[w], k)) * weights[w * 8 + k];
  return sum;
}

double addTail(double sum, const uint32_t* a, const uint32_t* b, int32_t words,
               const float* weights) {
  for (int32_t w = 0; w < words; ++w) sum += float(wordTerm(a[w], b[w])) * weights[w];
  return sum;
}

// Eight words at once. Each 32-bit lane holds a word, as two halves of 16 bits with four codes.
using Halves [[gnu::vector_size(32)]] = uint16_t;
using Words [[gnu::vector_size(32)]] = int32_t;
using Floats [[gnu::vector_size(32)]] = float;
using Doubles [[gnu::vector_size(64)]] = double;

template <class Vector>
[[gnu::always_inline]] inline Vector load(const void* from) {
  Vector vector;
  std::memcpy(&vector, from, sizeof vector);
  return vector;
}

// The terms of code k of every half.
[[gnu::always_inline]] inline Words halfTerms(const Halves& a, const Halves& b, int32_t k) {
  const Halves x = ((k > 0 ? a >> (4 * k - 1) : a << 1) & 30) - 15;
  const Halves y = ((k > 0 ? b >> (4 * k - 1) : b << 1) & 30) - 15;
  return Words(x * y);
}

[[gnu::always_inline]] inline Words lowHalves(const Words& terms) { return terms << 16 >> 16; }
[[gnu::always_inline]] inline Words highHalves(const Words& terms) { return terms >> 16; }

[[gnu::always_inline]] inline void add(Doubles& sums, const Words& terms, const float* weights) {
  const Floats products = __builtin_convertvector(terms, Floats) * load<Floats>(weights);
  sums += __builtin_convertvector(products, Doubles);
}

double total(const Doubles& sums) {
  double sum = 0;
  for (int32_t lane = 0; lane < 8; ++lane) sum += sums[lane];
  return sum;
}

KRT_WIDE double headInLanes(const uint32_t* a, const uint32_t* b, int32_t words,
                            const float* laneWeights) {
  Doubles low = {}, high = {};
  uint32_t lastA[wordsPerBlock] = {}, lastB[wordsPerBlock] = {};
  for (int32_t w = 0; w < words; w += wordsPerBlock, laneWeights += codesPerBlock) {
    const uint32_t* x = a + w;
    const uint32_t* y = b + w;
    if (words - w < wordsPerBlock) {  // the weights of the missing words are 0
      std::memcpy(lastA, x, size_t(words - w) * 4);
      std::memcpy(lastB, y, size_t(words - w) * 4);
      x = lastA;
      y = lastB;
    }
    const Halves p = load<Halves>(x), q = load<Halves>(y);
#pragma GCC unroll 4
    for (int32_t k = 0; k < 4; ++k) {
      const Words terms = halfTerms(p, q, k);
      add(low, lowHalves(terms), laneWeights + 16 * k);
      add(high, highHalves(terms), laneWeights + 16 * k + 8);
    }
  }
  return total(low + high);
}

KRT_WIDE double tailInLanes(const uint32_t* a, const uint32_t* b, int32_t words,
                            const float* weights) {
  Doubles sums = {};
  int32_t w = 0;
  for (; w + wordsPerBlock <= words; w += wordsPerBlock) {
    const Halves p = load<Halves>(a + w), q = load<Halves>(b + w);
    const Words terms = Words(Halves(halfTerms(p, q, 0)) + Halves(halfTerms(p, q, 1)) +
                              Halves(halfTerms(p, q, 2)) + Halves(halfTerms(p, q, 3)));
    add(sums, lowHalves(terms) + highHalves(terms), weights + w);
  }
  return addTail(total(sums), a + w, b + w, words - w, weights + w);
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
  headWords_ = krt_toInt32((1.0 - groupFraction) * words_);
  krt_require(headWords_ >= 0 && headWords_ <= words_);
  krt_require(bits == 4 || headWords_ == words_);  // only four-bit codes have words of one weight
  mergeTailWeights();
  arrangeForLanes();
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

void qqc_Correlation::arrangeForLanes() {
  anyOrder_ = false;
  laneWeights_.clearArr();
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

  const int32_t blocks = (headWords_ + wordsPerBlock - 1) / wordsPerBlock;
  laneWeights_.setSize(blocks * codesPerBlock);
  for (int32_t i = 0; i < head; ++i) {
    const int32_t word = i / 8, code = i % 8;
    laneWeights_[word / 8 * codesPerBlock + code % 4 * 16 + code / 4 * 8 + word % 8] = weights_[i];
  }
}

float qqc_Correlation::operator()(const uint32_t* a, const uint32_t* b,
                                  const kbs_FloatArr& thresholds) const {
  if (!anyOrder_) return plain(a, b, thresholds);
  const float* tailWeights = weights_.data() + headWords_ * 8;
  const double sum = staged(
      words_, headWords_, thresholds,
      [&] { return headInLanes(a, b, headWords_, laneWeights_.data()); },
      [&](double head, int32_t from, int32_t to) {
        return head + tailInLanes(a + from, b + from, to - from, tailWeights + from - headWords_);
      });
  return float(sum * 0.25 + internalDelta_);
}

float qqc_Correlation::plain(const uint32_t* a, const uint32_t* b,
                             const kbs_FloatArr& thresholds) const {
  if (bits_ != 4) return general(a, b);
  const float* tailWeights = weights_.data() + headWords_ * 8;
  const double sum = staged(
      words_, headWords_, thresholds,
      [&] { return addHead(0, a, b, headWords_, weights_.data()); },
      [&](double head, int32_t from, int32_t to) {
        return addTail(head, a + from, b + from, to - from, tailWeights + from - headWords_);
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
