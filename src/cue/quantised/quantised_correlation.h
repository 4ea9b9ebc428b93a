// The weighted correlation of two quantised templates: the hot loop of searching and clustering
// them. A code u counts as u minus the middle of its range; the first `headWords` code words have a
// weight for each code, the others one for the whole word.
#pragma once

#include "kernel/basic/float_arr.h"

class qqc_Correlation {
 public:
  // `codeWeights` has a weight for each code. Impossible settings are fatal.
  void prepare(const kbs_FloatArr& codeWeights, int32_t bits, float groupFraction,
               float internalDelta);

  int32_t bits() const { return bits_; }
  int32_t words() const { return words_; }  // the data words that both templates must have
  int32_t headWords() const { return headWords_; }
  const kbs_FloatArr& weights() const { return weights_; }

  // Four-bit codes can stop early. Stage k of s ends after the fraction 1 / 2^(s - k) of the words,
  // and if the sum is then below thresholds[k], the remaining words are skipped.
  float operator()(const uint32_t* a, const uint32_t* b, const kbs_FloatArr& thresholds) const;
  // The scalar reference that tests and benchmarks compare the fast version with.
  float plain(const uint32_t* a, const uint32_t* b, const kbs_FloatArr& thresholds) const;

 private:
  void mergeTailWeights();
  void arrangeBlocks();
  float general(const uint32_t* a, const uint32_t* b) const;

  int32_t bits_ = 0;
  int32_t codesPerWord_ = 0;
  int32_t words_ = 0;
  int32_t headWords_ = 0;
  float internalDelta_ = 0;
  kbs_FloatArr weights_;
  bool anyOrder_ = false;            // the sums are exact, so several can run side by side
  krt_TmplArr<float> blockWeights_;  // those of the head, as qqc_sumCodes wants them
};
