// A tile of 2 x 4 bits has a nibble of its own, in which its mismatches are added to a trained
// offset. It matches while bit 3 of that sum stays clear. Offsets of 8 and more may carry into the
// next nibble, and models were trained with that.
#include "bitfeature/feature/tiled_features.h"

#include "bitfeature/feature/lane_feature_class.h"

namespace {

// Each of the four pairs of columns takes two pattern words and one word of offsets.
constexpr int32_t tileWords = 12;  // of a group
// The 32 tiles of a group are looked up four at a time: 8 nibbles with 16 entries each.
constexpr int32_t tableEntries = 128;

// Bit 4k + p stands for rows 4k to 4k + 3 of the pair of columns p.
template <class Word>
KRT_INLINE Word matchingTiles(qbf_Columns<Word> group, const uint32_t* data) {
  Word flags = {};
#pragma GCC unroll 4
  for (int32_t pair = 0; pair < 4; ++pair, data += 3) {
    // Each column adds at most 4 mismatches to a nibble. With an offset of 5, two mismatches give
    // 7 and the tile matches, while three give 8 and set bit 3. An offset of 7 still fits, as 7 +
    // 8 = 15.
    const Word sums = qbf_nibbleCounts(group[2 * pair] ^ data[0]) +
                      qbf_nibbleCounts(group[2 * pair + 1] ^ data[1]) + data[2];
    // Pair 0 moves its flags from bit 3 to bit 0 of each nibble and pair 3 leaves them in place,
    // so the four pairs interleave without overlap.
    flags |= (sums & 0x88888888u) >> (3 - pair);
  }
  // Up to here a set bit means too many mismatches; the inversion makes it mean a match.
  return ~flags;
}

}  // namespace

void qbf_L00Tld1x1Ftr::fields(kbs_FieldIo& io) {
  patternFields(io, longLabels);
  // The division rounds down to whole groups, as the loop bound in score does: a width of 10 needs
  // 8 words.
  if (io.reading()) qbf_requireLength(data_, width_ / 4 * 4);
}

template <class Word>
KRT_INLINE auto qbf_L00Tld1x1Ftr::score(qbf_Columns<Word> columns) const {
  const uint32_t* patterns = kbs_words(data_);
  Word total = {};
  for (int32_t c = 0; c < width_ / 4 * 4; ++c) total += qbf_countBits(columns[c] ^ patterns[c]);
  return qbf_toFloat(total) * activityFactor_;
}

void qbf_L01Tld1x1Ftr::fields(kbs_FieldIo& io) {
  patternFields(io, longLabels);
  // Each column has a pattern and a mask, hence 8 words for a group of four.
  if (io.reading()) qbf_requireLength(data_, width_ / 4 * 8);
}

template <class Word>
KRT_INLINE auto qbf_L01Tld1x1Ftr::score(qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  Word total = {};
  for (int32_t c = 0; c < width_ / 4 * 4; ++c, data += 2)
    total += qbf_countBits((columns[c] ^ data[0]) & data[1]);
  return qbf_toFloat(total) * activityFactor_;
}

void qbf_L01Tld2x4Ftr::fields(kbs_FieldIo& io) {
  patternFields(io, longLabels);
  // A width of 20 has two whole groups and needs 2 * 13 = 26 words.
  if (io.reading()) qbf_requireLength(data_, width_ / 8 * (1 + tileWords));
}

template <class Word>
KRT_INLINE auto qbf_L01Tld2x4Ftr::score(qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  Word total = {};
  // The mask comes first in each group, so the tile words start one further on.
  for (int32_t c = 0; c + 8 <= width_; c += 8, data += 1 + tileWords)
    total += qbf_countBits(matchingTiles(columns.from(c), data + 1) & data[0]);
  return qbf_toFloat(total) * activityFactor_;
}

void qbf_L04Tld2x4Ftr::fields(kbs_FieldIo& io) {
  patternFields(io, longLabels);
  if (io.reading()) qbf_requireLength(data_, width_ / 8 * (tileWords + 4));
}

template <class Word>
KRT_INLINE auto qbf_L04Tld2x4Ftr::score(qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  // The planes follow the tile words of their group, so each group takes 12 + 4 = 16 words.
  qbf_PlaneSum<Word, 4> sum;
  for (int32_t c = 0; c + 8 <= width_; c += 8, data += tileWords + 4)
    sum.add(matchingTiles(columns.from(c), data), data + tileWords);
  return qbf_toFloat(sum.total()) * activityFactor_;
}

void qbf_I04Tld2x4Ftr::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  sizeFields(io, longLabels);
  // Streams below version 101 hold patterns and offsets in two arrays. They are merged into data_,
  // so that score has to know only one layout.
  if (version >= 101)
    dataField(io);
  else
    readSeparateArrays(io);
  io("table =           ", table_);
  factorField(io);
  if (io.writing()) return;
  // This holds for both stream forms, since either branch has filled data_ by now.
  qbf_requireLength(data_, width_ / 8 * tileWords);
  qbf_requireLength(table_, width_ / 8 * tableEntries);
}

void qbf_I04Tld2x4Ftr::readSeparateArrays(kbs_FieldIo& io) {
  kbs_IntArr patterns, offsets;
  io("ptn arr =", patterns);
  io("thr arr =", offsets);
  // One word of offsets serves two pattern words, so the loop below stays within the patterns.
  qbf_requireLength(patterns, int64_t(2) * offsets.size());
  // This must come before the sizes are added, because their sum has to fit in 32 bits.
  krt_require(patterns.size() <= INT32_MAX - offsets.size());
  data_.setSize(patterns.size() + offsets.size());
  // Surplus patterns are not copied and leave a tail of zeros: 10 patterns and 4 offsets make 14
  // words, of which the loop sets 12.
  data_.fill(0);
  // Pair 1 takes patterns 2 and 3 and offset 1 into words 3, 4 and 5, the order in which
  // matchingTiles reads them.
  for (int32_t pair = 0; pair < offsets.size(); ++pair) {
    data_[3 * pair] = patterns[2 * pair];
    data_[3 * pair + 1] = patterns[2 * pair + 1];
    data_[3 * pair + 2] = offsets[pair];
  }
}

template <class Word>
KRT_INLINE auto qbf_I04Tld2x4Ftr::score(qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  const int16_t* tables = table_.data();
  Word total = {};
  // Data and tables have to advance together, since every group has its own 128 entries. These are
  // signed, so the total is converted as a signed number.
  for (int32_t c = 0; c + 8 <= width_; c += 8, data += tileWords, tables += tableEntries)
    total += qbf_nibbleScores(matchingTiles(columns.from(c), data), 8, tables);
  return qbf_signedToFloat(total) * activityFactor_;
}

QBF_FEATURE_CLASS(qbf_L00Tld1x1Ftr, qbf_PatternFeature);
QBF_FEATURE_CLASS(qbf_L01Tld1x1Ftr, qbf_PatternFeature);
QBF_FEATURE_CLASS(qbf_L01Tld2x4Ftr, qbf_PatternFeature);
QBF_FEATURE_CLASS(qbf_L04Tld2x4Ftr, qbf_PatternFeature);
QBF_FEATURE_CLASS(qbf_I04Tld2x4Ftr, qbf_PatternFeature);
