#include "bitfeature/feature/compact_features.h"

#include "bitfeature/feature/lane_feature_class.h"

namespace {

constexpr int32_t patternAndPlanes = 5;

// The number of set bits in each of five groups of six.
template <class Word>
KRT_INLINE Word countsOfSix(Word word) {
  constexpr uint32_t firstPairs = 0x030c30c3;
  const Word pairs = qbf_pairCounts(word);
  return (pairs & firstPairs) + ((pairs >> 2) & firstPairs) + ((pairs >> 4) & firstPairs);
}

}  // namespace

void qbf_CompactFeature::compactFields(kbs_FieldIo& io, int32_t blockWidth) {
  int16_t width = int16_t(width_), height = int16_t(height_);
  io.bareVersion(100);
  io("patch width =     ", width);
  io("patch height =    ", height);
  io("x off =           ", xOffset_);
  io("y off =           ", yOffset_);
  dataField(io);
  factorField(io);
  if (io.writing()) return;
  width_ = width;
  height_ = height;
  checkWidth();
  krt_require(width_ < blockWidth || (xOffset_ >= 0 && xOffset_ < width_));
}

template <class Word>
KRT_INLINE Word qbf_CompactFeature::shiftedColumn(qbf_Columns<Word> columns, int32_t index) const {
  const int32_t column = xOffset_ + index;
  return columns[column < width_ ? column : column - width_] >> (yOffset_ & 31);
}

// Nibble k holds rows 4k to 4k + 3, the leftmost block in its top bit. A block is set from 8 bits
// on. Its halves have up to 8 each, so their top bits stay out of the sum, which could overflow.
template <class Word>
KRT_INLINE Word qbf_CompactFeature::blocksOfFour(qbf_Columns<Word> columns, int32_t first) const {
  Word blocks = {};
  for (int32_t block = 0; block < 4; ++block, first += 4) {
    const Word left = qbf_nibbleCounts(shiftedColumn(columns, first)) +
                      qbf_nibbleCounts(shiftedColumn(columns, first + 1));
    const Word right = qbf_nibbleCounts(shiftedColumn(columns, first + 2)) +
                       qbf_nibbleCounts(shiftedColumn(columns, first + 3));
    const Word sum = (left & 0x77777777u) + (right & 0x77777777u);
    blocks |= ((left | right | sum) & 0x88888888u) >> block;
  }
  return blocks;
}

void qbf_L01Cpt4x4Ftr::fields(kbs_FieldIo& io) {
  compactFields(io, 4);
  if (io.reading()) qbf_requireLength(data_, width_ / 16 * 2);
}

template <class Word>
KRT_INLINE auto qbf_L01Cpt4x4Ftr::score(qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  Word total = {};
  for (int32_t c = 0; c + 16 <= width_; c += 16, data += 2)
    total += qbf_countBits((blocksOfFour(columns, c) ^ data[0]) & data[1]);
  return qbf_toFloat(total) * activityFactor_;
}

void qbf_L04Cpt4x4Ftr::fields(kbs_FieldIo& io) {
  compactFields(io, 4);
  if (io.reading()) qbf_requireLength(data_, width_ / 16 * patternAndPlanes);
}

template <class Word>
KRT_INLINE auto qbf_L04Cpt4x4Ftr::score(qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  qbf_PlaneSum<Word, 4> sum;
  for (int32_t c = 0; c + 16 <= width_; c += 16, data += patternAndPlanes)
    sum.add(blocksOfFour(columns, c) ^ data[0], data + 1);
  return qbf_toFloat(sum.total()) * activityFactor_;
}

void qbf_L04Cpt6x6Ftr::fields(kbs_FieldIo& io) {
  compactFields(io, 6);
  if (io.reading() && data_.size() > 0) qbf_requireLength(data_, patternAndPlanes);
}

// Each six rows are counted in six bits, of which the top one is the block. The counts start at
// 13, 14, 13, 14 and 13, so blocks need 19 and 18 set bits by turns.
template <class Word>
KRT_INLINE auto qbf_L04Cpt6x6Ftr::score(qbf_Columns<Word> columns) const {
  constexpr uint32_t startCounts = 0x0d38d38d, topBits = 0x20820820;
  Word blocks = {};
  for (int32_t step = 0; step < std::min(width_ / 6, 32); ++step) {
    Word counts = Word{} + startCounts;
    for (int32_t c = 6 * step; c < 6 * step + 6; ++c)
      counts += countsOfSix(shiftedColumn(columns, c));
    blocks |= (counts & topBits) >> step;
  }
  qbf_PlaneSum<Word, 4> sum;
  if (data_.size() > 0) sum.add(blocks ^ kbs_words(data_)[0], kbs_words(data_) + 1);
  return qbf_toFloat(sum.total()) * activityFactor_;
}

QBF_FEATURE_CLASS(qbf_L01Cpt4x4Ftr, qbf_CompactFeature);
QBF_FEATURE_CLASS(qbf_L04Cpt4x4Ftr, qbf_CompactFeature);
QBF_FEATURE_CLASS(qbf_L04Cpt6x6Ftr, qbf_CompactFeature);
