/*
 * Lets each prototype cast a signed vote by its Hamming distance from the window and adds up the
 * votes. Reading checks the array lengths or derives the columns needed, and score relies on that.
 * The votes are computed without branches, so that one body serves a single word and a vector of
 * lanes. Integer votes are summed exactly and scaled once at the end, while the float factors of
 * qbf_FullFeature are summed as they are.
 */
#include "bitfeature/feature/prototype_features.h"

#include "bitfeature/feature/lane_feature_class.h"

namespace {

// The sign bit alone where the distance exceeds the threshold, else 0.
template <class Word>
KRT_INLINE Word signOfVote(Word distance, int32_t threshold) {
  // The subtraction wraps below 0: threshold 5 and distance 7 give 0xFFFFFFFE, with bit 31 set. An
  // equal distance gives 0 and so still counts as within.
  return (uint32_t(threshold) - distance) & 0x80000000u;
}

template <class Word>
KRT_INLINE Word vote(Word distance, int32_t threshold, int16_t factor) {
  // This is 0 or all ones. With all ones the next line computes ~factor + 1, which is -factor: 3
  // becomes 0xFFFFFFFC + 1, or -3.
  const Word against = -(signOfVote(distance, threshold) >> 31);
  return (uint32_t(factor) ^ against) - against;
}

}  // namespace

void qbf_CoverFeature::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  sizeFields(io, longLabels);
  io("ptn arr =         ", patterns_);
  io("tfc arr =         ", thresholdsAndFactors_);
  io("activity factor = ", activityFactor_);
  // Halving drops an odd last value, as the loop in score does. The product is taken in 64 bits so
  // that it can't overflow before the comparison.
  if (io.reading())
    qbf_requireLength(patterns_, int64_t(thresholdsAndFactors_.size() / 2) * width_);
}

template <class Word>
KRT_INLINE auto qbf_CoverFeature::score(qbf_Columns<Word> columns) const {
  const uint32_t* pattern = kbs_words(patterns_);
  Word sum = {};
  for (int32_t i = 0; i + 1 < thresholdsAndFactors_.size(); i += 2) {
    Word distance = {};
    for (int32_t c = 0; c < width_; ++c) distance += qbf_countBits(columns[c] ^ *pattern++);
    sum += vote(distance, thresholdsAndFactors_[i], thresholdsAndFactors_[i + 1]);
  }
  return qbf_signedToFloat(sum) * activityFactor_;
}

void qbf_FullFeature::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  sizeFields(io, shortLabels);
  io("mp arr =       ", masksAndPatterns_);
  io("thr arr =      ", thresholds_);
  io("ffc arr =      ", factors_);
  if (io.writing()) return;
  // The number of factors sets the number of prototypes, so the other two arrays are measured
  // against it.
  qbf_requireLength(masksAndPatterns_, int64_t(2) * factors_.size() * width_);
  qbf_requireLength(thresholds_, factors_.size());
}

template <class Word>
KRT_INLINE auto qbf_FullFeature::score(qbf_Columns<Word> columns) const {
  using Floats = qbf_LanesOf<Word, float>;
  const uint32_t* data = kbs_words(masksAndPatterns_);
  Floats total = {};
  for (int32_t i = 0; i < factors_.size(); ++i) {
    Word distance = {};
    for (int32_t c = 0; c < width_; ++c, data += 2)
      distance += qbf_countBits((columns[c] ^ data[1]) & data[0]);
    // Flipping the top bit of a float negates it, so 0.75 turns into -0.75 with no arithmetic. The
    // load below takes the same bits as floats.
    const Word factor = std::bit_cast<uint32_t>(factors_[i]) ^ signOfVote(distance, thresholds_[i]);
    total += krt_load<Floats>(&factor);
  }
  return total;
}

template <int32_t sliceWidth>
void qbf_LooseFeature<sliceWidth>::looseFields(kbs_FieldIo& io) {
  io.bareVersion(100);
  sizeFields(io, longLabels);
  io("data =            ", slices_);
  io("activity factor = ", activityFactor_);
  if (io.writing()) return;
  // A slice may name a column beyond the patch width, so the reach is worked out from the slices:
  // column 20 with two columns to a slice needs 22.
  columnsRead_ = 0;
  for (int32_t i = 0; i + 2 < slices_.size(); i += 3)
    columnsRead_ = std::max(columnsRead_, (slices_[i] & 255) + sliceWidth);
}

template <int32_t sliceWidth>
template <class Word>
KRT_INLINE auto qbf_LooseFeature<sliceWidth>::score(qbf_Columns<Word> columns) const {
  Word sum = {};
  for (int32_t i = 0; i + 2 < slices_.size(); i += 3) {
    const int32_t column = slices_[i] & 255, row = (slices_[i] >> 8) & 31;
    // Without the cast to 16 unsigned bits, a threshold of 128 or more would extend its sign into
    // the upper half and spoil the shift below. The value 0x0305 means threshold 3 and bits 5.
    const uint32_t thresholdAndBits = uint16_t(slices_[i + 1]);
    Word slice = columns[column] >> row;
    // The first column gives bits 0 to 3 and the second bits 4 to 7. What the second leaves above
    // bit 7 is cut off by the mask of 255.
    if constexpr (sliceWidth == 2) slice = (slice & 15) | (columns[column + 1] >> row) << 4;
    const Word distance = qbf_countBits((slice ^ thresholdAndBits) & 255);
    sum += vote(distance, int32_t(thresholdAndBits >> 8), slices_[i + 2]);
  }
  return qbf_signedToFloat(sum) * activityFactor_;
}

void qbf_Loose1x8Feature::fields(kbs_FieldIo& io) { looseFields(io); }
void qbf_Loose2x4Feature::fields(kbs_FieldIo& io) { looseFields(io); }

QBF_FEATURE_CLASS(qbf_CoverFeature, qbf_SizedFeature);
QBF_FEATURE_CLASS(qbf_FullFeature, qbf_SizedFeature);
QBF_FEATURE_CLASS(qbf_Loose1x8Feature, qbf_LooseFeature<1>);
QBF_FEATURE_CLASS(qbf_Loose2x4Feature, qbf_LooseFeature<2>);
