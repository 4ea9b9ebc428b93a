/*
 * Pools each 2 x 2 cell of the window to one bit and counts, under a mask, the cells that differ
 * from the pattern. Two pairs of columns share a word, the first in the even bits and the second
 * in the odd ones. The four classes differ only in the pooling rule, which is chosen at compile
 * time.
 */
#include "bitfeature/feature/pooled_features.h"

#include "bitfeature/feature/lane_feature_class.h"

// Bit 2k stands for rows 2k and 2k + 1 of the two columns; the odd bits are 0.
template <qbf_Pooling pooling, class Word>
KRT_INLINE static Word pooledCells(Word left, Word right) {
  // Two set bits of a cell lie either in one row, which shows in both, or in one column or
  // diagonal, which shows as either in two rows running.
  const Word both = left & right, either = left | right;
  Word cells;
  if constexpr (pooling == qbf_Pooling::allFour)
    cells = both & (both >> 1);
  else if constexpr (pooling == qbf_Pooling::oneWholeRow)
    cells = both | (both >> 1);
  else if constexpr (pooling == qbf_Pooling::anyBit)
    cells = either | (either >> 1);
  else
    cells = both | (both >> 1) | (either & (either >> 1));
  // The shift by one has also combined rows 2k + 1 and 2k + 2, at the odd bits. They must go,
  // since score puts the second pair's cells there.
  return cells & 0x55555555u;
}

template <qbf_Pooling pooling>
template <class Word>
KRT_INLINE auto qbf_PooledFeature<pooling>::score(qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  Word total = {};
  // A width of 10 gives the groups at 0 and 4 and leaves out columns 8 and 9, in step with the 10
  // / 4 * 2 = 4 words that pooledFields requires.
  for (int32_t c = 0; c + 4 <= width_; c += 4, data += 2) {
    const Word cells = pooledCells<pooling>(columns[c], columns[c + 1]) |
                       pooledCells<pooling>(columns[c + 2], columns[c + 3]) << 1;
    total += qbf_countBits((cells ^ data[0]) & data[1]);
  }
  return qbf_toFloat(total) * activityFactor_;
}

template <qbf_Pooling pooling>
void qbf_PooledFeature<pooling>::pooledFields(kbs_FieldIo& io) {
  patternFields(io, longLabels);
  if (io.reading()) qbf_requireLength(data_, width_ / 4 * 2);
}

void qbf_L01Raa2x2Ftr::fields(kbs_FieldIo& io) { pooledFields(io); }
void qbf_L01Rao2x2Ftr::fields(kbs_FieldIo& io) { pooledFields(io); }
void qbf_L01Roo2x2Ftr::fields(kbs_FieldIo& io) { pooledFields(io); }
void qbf_L01Sum2x2Ftr::fields(kbs_FieldIo& io) { pooledFields(io); }

QBF_FEATURE_CLASS(qbf_L01Raa2x2Ftr, qbf_PooledFeature<qbf_Pooling::allFour>);
QBF_FEATURE_CLASS(qbf_L01Rao2x2Ftr, qbf_PooledFeature<qbf_Pooling::oneWholeRow>);
QBF_FEATURE_CLASS(qbf_L01Roo2x2Ftr, qbf_PooledFeature<qbf_Pooling::anyBit>);
QBF_FEATURE_CLASS(qbf_L01Sum2x2Ftr, qbf_PooledFeature<qbf_Pooling::twoOrMore>);
