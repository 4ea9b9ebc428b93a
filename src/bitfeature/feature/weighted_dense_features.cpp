/*
 * Slides a square block over the window and adds a factor for each position where mismatches plus
 * offset reach 16. Reading builds the grid and the offsets from the stored fields, and score walks
 * through them step by step, one starting column at a time. The sum stays in integers until it is
 * scaled.
 */
#include "bitfeature/feature/weighted_dense_features.h"

#include "bitfeature/feature/dense_matching.h"

template <int32_t side>
void qbf_WeightedDenseFeature<side>::weightedFields(kbs_FieldIo& io) {
  io.bareVersion(100);
  sizeFields(io, shortLabels);
  io("ptn arr =         ", patterns_);
  io("thr arr =         ", offsetWords_);
  io("ffc arr =         ", factors_);
  io("activity factor = ", activityFactor_);
  io("sum offs = ", sumOffset_);
  if (io.writing()) return;
  // The grid comes first because its number of steps sets the lengths required below.
  grid_ = qbf_DenseGrid(width_, height_, side, side);
  qbf_requireLength(patterns_, cells * grid_.steps);
  qbf_requireLength(factors_, factorsPerStep * grid_.steps);
  offsets_.take(offsetWords_, grid_.steps, 0, 4);
}

template <int32_t side>
template <class Word>
KRT_INLINE auto qbf_WeightedDenseFeature<side>::score(qbf_Columns<Word> columns) const {
  const uint32_t* patterns = kbs_words(patterns_);
  const int16_t* factors = factors_.data();
  Word sum = {};
  for (int32_t step = 0; step < grid_.steps; ++step, patterns += cells, factors += factorsPerStep) {
    Word flags = qbf_flaggedBlocks<side, side>(columns.from(step), patterns, offsets_[step],
                                               grid_.validRows);
    // Bit 0 always belongs to the current row, and its negation is a mask of all ones or 0 for the
    // factor. A height of 24 and a side of 3 use 22 factors, though each step stores 30.
    for (int32_t row = 0; row + side <= height_; ++row, flags >>= 1)
      sum += -(flags & 1) & uint32_t(factors[row]);
  }
  // The offset is subtracted modulo 2^32, before the result is taken as signed.
  return qbf_signedToFloat(sum - uint32_t(sumOffset_)) * activityFactor_;
}

void qbf_W16Dns3x3Ftr::fields(kbs_FieldIo& io) { weightedFields(io); }
void qbf_W16Dns4x4Ftr::fields(kbs_FieldIo& io) { weightedFields(io); }

QBF_FEATURE_CLASS(qbf_W16Dns3x3Ftr, qbf_WeightedDenseFeature<3>);
QBF_FEATURE_CLASS(qbf_W16Dns4x4Ftr, qbf_WeightedDenseFeature<4>);
