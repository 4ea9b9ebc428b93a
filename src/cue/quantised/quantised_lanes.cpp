// Each lane holds a word of either template, as two halves of 16 bits with four codes each.
#include "cue/quantised/quantised_lanes.h"

#include "kernel/runtime/lane_ops.h"

namespace {

template <class L>
class WordPairs {
 public:
  using Ints = typename L::Ints;

  // Words beyond `count` are 0.
  KRT_INLINE WordPairs(const uint32_t* a, const uint32_t* b, int32_t count)
      : a_(Halves(krt_loadUpTo<L>(a, count))), b_(Halves(krt_loadUpTo<L>(b, count))) {}

  // qqc_codeTerm and qqc_wordTerm of all lanes.
  KRT_INLINE Ints codeTerms(int32_t k) const {
    return k < 4 ? krt_lowerHalves(Ints(halfTerms(k))) : krt_upperHalves(Ints(halfTerms(k - 4)));
  }
  KRT_INLINE Ints wordTerms() const {
    // Four products of at most 225 add up to at most 900 in magnitude, which 16 bits hold; the
    // halves are widened before they make up to 1800.
    const Ints terms = Ints((halfTerms(0) + halfTerms(1)) + (halfTerms(2) + halfTerms(3)));
    return krt_lowerHalves(terms) + krt_upperHalves(terms);
  }

 private:
  using Halves = krt_ShortBits<L>;

  KRT_INLINE static Halves values(const Halves& codes, int32_t k) {
    // Gives 2u - 15 in one go: a shift one bit short leaves the code u doubled, and 30 masks out
    // its neighbours. For k = 1, the half 0x0090 shifted by 3 is 18, and 18 - 15 = 3, as for u =
    // 9. Code 0 has no bit below it, so it is shifted left instead.
    return ((k > 0 ? codes >> (4 * k - 1) : codes << 1) & 30) - 15;
  }
  KRT_INLINE Halves halfTerms(int32_t k) const { return values(a_, k) * values(b_, k); }

  Halves a_;
  Halves b_;
};

// Adds float products in double, in two registers.
template <class L>
class WeightedSum {
 public:
  KRT_INLINE void add(const typename L::Ints& terms, const typename L::Floats& weights) {
    // The product is rounded to float before it is widened, as in the scalar loops; multiplying in
    // double would skip that rounding and could change the sum.
    const auto products = __builtin_convertvector(terms, typename L::Floats) * weights;
    const auto wide = __builtin_convertvector(products, typename L::Doubles);
    first_ += krt_load<Register>(&wide);
    second_ += krt_load<Register>(reinterpret_cast<const Register*>(&wide) + 1);
  }
  KRT_INLINE void add(const WeightedSum& other) {
    first_ += other.first_;
    second_ += other.second_;
  }
  KRT_INLINE double total() const { return krt_sumOfLanes(first_ + second_); }

 private:
  using Register = krt_Vector<double, L::count / 2>;

  Register first_ = {};
  Register second_ = {};
};

}  // namespace

double qqc_sumCodes(const uint32_t* a, const uint32_t* b, int32_t words,
                    const float* blockWeights) {
  return krt_wide<krt_AVX2, krt_AVX512>([=]<class L>(L) {
    using Floats = typename L::Floats;
    constexpr int32_t block = qqc_WORDS_PER_BLOCK;
    WeightedSum<L> lower, upper;
    for (int32_t w = 0; w < words; w += L::count) {
      // Missing words load as 0, but a code of 0 counts as -15 and gives products of 225; the
      // padding weights of 0 cancel them.
      const WordPairs<L> pairs(a + w, b + w, words - w);
      // The weight of code 0 for word w; that of code k lies 16 * k further. Word 24 is at 8 * 16
      // + 8 = 136. L::count must divide 16, or a load would run into the weights of the next code.
      const float* weights = blockWeights + 8 * (w - w % block) + w % block;
#pragma GCC unroll 4
      for (int32_t k = 0; k < 4; ++k) {
        lower.add(pairs.codeTerms(k), krt_load<Floats>(weights + block * k));
        upper.add(pairs.codeTerms(k + 4), krt_load<Floats>(weights + block * (k + 4)));
      }
    }
    lower.add(upper);
    return lower.total();
  });
}

double qqc_sumWords(const uint32_t* a, const uint32_t* b, int32_t words, const float* weights) {
  return krt_wide<krt_AVX2, krt_AVX512>([=]<class L>(L) {
    WeightedSum<L> sum;
    // The weights end at the same word as the templates, so the lanes beyond get a weight of 0,
    // which cancels their term of 1800.
    for (int32_t w = 0; w < words; w += L::count)
      sum.add(WordPairs<L>(a + w, b + w, words - w).wordTerms(),
              typename L::Floats(krt_loadUpTo<L>(weights + w, words - w)));
    return sum.total();
  });
}
