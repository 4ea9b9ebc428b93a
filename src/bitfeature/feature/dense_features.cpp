/*
 * Scores a window by moving a small block across it. For each step, one word marks the rows where
 * the block counts, and a mask, weight planes or a table per nibble turns these rows into points.
 * The fields() methods read the model, then set up the grid and check the data against it; score()
 * depends on this, as it walks the data without checks. With a vector Word, the same loop serves
 * several windows side by side.
 */
#include "bitfeature/feature/dense_features.h"

#include "bitfeature/feature/dense_matching.h"

// Rows outside the window are never flagged, so they match. Of a 2 x 4 block only the rows that a
// word has room for are scored.
template <int32_t width, int32_t height, class Word>
KRT_INLINE static Word matchingBlocks(qbf_Columns<Word> block, const uint32_t* patterns,
                                      const qbf_BlockOffsets::Step& offsets, uint32_t validRows) {
  // A block 4 high fits a 32-bit word with its top row at 0 to 28, hence 29 bits.
  constexpr uint32_t scoredRows = width == 2 ? 0x1fffffffu : 0xffffffffu;
  return ~qbf_flaggedBlocks<width, height>(block, patterns, offsets, validRows) & scoredRows;
}

void qbf_L04Dns2x2Ftr::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  sizeFields(io, longLabels);
  io("data arr = ", data_);
  io("w shift =  ", weightShift_);
  factorField(io);
  if (io.writing()) return;
  // The grid has to come before the length check, which uses its steps. A window narrower than the
  // block has no steps and scores 0.
  grid_ = qbf_DenseGrid(width_, height_, 2, 2);
  qbf_requireLength(data_, 8 * grid_.steps);
}

template <class Word>
KRT_INLINE auto qbf_L04Dns2x2Ftr::score(qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  Word count = {};
  qbf_PlaneSum<Word, 4> weights;
  // A step has eight words: four patterns, then four weight planes.
  for (int32_t step = 0; step < grid_.steps; ++step, data += 8) {
    const Word blocks = qbf_oppositeBlocks(columns.from(step), data, grid_.validRows);
    count += qbf_countBits(blocks);
    weights.add(blocks, data + 4);
  }
  // Each block brings weightShift_ once, plus its own weight times the factor. Three blocks with
  // weights 5, 2 and 0 score 3 * weightShift_ + 7 * activityFactor_.
  return qbf_toFloat(count) * weightShift_ + qbf_toFloat(weights.total()) * activityFactor_;
}

void qbf_I04Dns2x2Ftr::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  sizeFields(io, longLabels);
  io("ptn arr =         ", data_);
  io("table =           ", table_);
  factorField(io);
  if (io.writing()) return;
  grid_ = qbf_DenseGrid(width_, height_, 2, 2);
  qbf_requireLength(data_, 4 * grid_.steps);
  // One table of 16 scores for each whole nibble of rows in each step. Height 30 has 7 nibbles, so
  // a block with its top row at 28 is not scored.
  qbf_requireLength(table_, 16 * grid_.steps * (height_ / 4));
}

template <class Word>
KRT_INLINE auto qbf_I04Dns2x2Ftr::score(qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  const int16_t* tables = table_.data();
  const int32_t nibbles = height_ / 4;
  Word total = {};
  for (int32_t step = 0; step < grid_.steps; ++step, data += 4, tables += 16 * nibbles) {
    const Word blocks = qbf_oppositeBlocks(columns.from(step), data, grid_.validRows);
    total += qbf_nibbleScores(blocks, nibbles, tables);
  }
  // Table scores may be negative and are added as unsigned words that wrap. Scores 5 and -8 add up
  // to 0xfffffffd, which is read back as -3.
  return qbf_signedToFloat(total) * activityFactor_;
}

void qbf_L01Dns2x4Ftr::fields(kbs_FieldIo& io) {
  patternFields(io, longLabels);
  if (io.writing()) return;
  grid_ = qbf_DenseGrid(width_, height_, 2, 4);
  // A step has 13 words: eight patterns, the mask of rows that count, and four offset words.
  // take() also makes sure that data_ is long enough for all steps.
  offsets_.take(data_, grid_.steps, 9, 13);
}

template <class Word>
KRT_INLINE auto qbf_L01Dns2x4Ftr::score(qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  Word total = {};
  for (int32_t step = 0; step < grid_.steps; ++step, data += 13) {
    const Word blocks =
        matchingBlocks<2, 4>(columns.from(step), data, offsets_[step], grid_.validRows);
    total += qbf_countBits(blocks & data[8]);
  }
  return qbf_toFloat(total) * activityFactor_;
}

void qbf_I04Dns2x4Ftr::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  sizeFields(io, longLabels);
  dataField(io);
  io("table =           ", table_);
  factorField(io);
  if (io.writing()) return;
  grid_ = qbf_DenseGrid(width_, height_, 2, 4);
  // The same layout without the mask, so the offsets start at word 8 and a step has 12 words.
  offsets_.take(data_, grid_.steps, 8, 12);
  qbf_requireLength(table_, 16 * grid_.steps * (height_ / 4));
}

template <class Word>
KRT_INLINE auto qbf_I04Dns2x4Ftr::score(qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  const int16_t* tables = table_.data();
  const int32_t nibbles = height_ / 4;
  Word total = {};
  for (int32_t step = 0; step < grid_.steps; ++step, data += 12, tables += 16 * nibbles) {
    const Word blocks =
        matchingBlocks<2, 4>(columns.from(step), data, offsets_[step], grid_.validRows);
    // Rows outside the window match, so they are part of the table index. With height 16, rows 13
    // to 15 are always set, and the last nibble's index is 14 or 15.
    total += qbf_nibbleScores(blocks, nibbles, tables);
  }
  return qbf_signedToFloat(total) * activityFactor_;
}

template <int32_t blockWidth, int32_t blockHeight, int32_t planeCount>
void qbf_PlaneDenseFeature<blockWidth, blockHeight, planeCount>::prepare(int32_t layers) {
  layers_ = layers;
  // Without layers the grid stays empty, so no data is needed and the score is 0.
  grid_ = layers > 0 ? qbf_DenseGrid(width_, height_, blockWidth, blockHeight) : qbf_DenseGrid();
  // The offsets of all layers stand in one list, layer after layer. The product is taken in 64
  // bits so that a large layer count cannot overflow before take() compares it with the data.
  offsets_.take(data_, int64_t(layers) * grid_.steps, cells, stepWords);
}

template <int32_t blockWidth, int32_t blockHeight, int32_t planeCount>
void qbf_PlaneDenseFeature<blockWidth, blockHeight, planeCount>::singleLayerFields(
    kbs_FieldIo& io) {
  patternFields(io, shortLabels);
  if (io.reading()) prepare(1);
}

template <int32_t blockWidth, int32_t blockHeight, int32_t planeCount>
template <class Word>
KRT_INLINE auto qbf_PlaneDenseFeature<blockWidth, blockHeight, planeCount>::score(
    qbf_Columns<Word> columns) const {
  const uint32_t* data = kbs_words(data_);
  qbf_PlaneSum<Word, planeCount> sum;
  // Each layer goes over the same columns again with its own patterns, offsets and planes, while
  // data simply runs on. With 10 steps, step 3 of the second layer uses offsets_[13].
  for (int32_t layerStart = 0; layerStart < layers_ * grid_.steps; layerStart += grid_.steps) {
    for (int32_t step = 0; step < grid_.steps; ++step, data += stepWords) {
      const Word blocks = matchingBlocks<blockWidth, blockHeight>(
          columns.from(step), data, offsets_[layerStart + step], grid_.validRows);
      sum.add(blocks, data + cells + 4);
    }
  }
  return qbf_toFloat(sum.total()) * activityFactor_;
}

void qbf_L04Dns2x4Ftr::fields(kbs_FieldIo& io) { singleLayerFields(io); }
void qbf_L04Dns3x3Ftr::fields(kbs_FieldIo& io) { singleLayerFields(io); }
void qbf_L06Dns3x3Ftr::fields(kbs_FieldIo& io) { singleLayerFields(io); }
void qbf_L06Dns4x4Ftr::fields(kbs_FieldIo& io) { singleLayerFields(io); }

void qbf_L06DnsNx4x4Ftr::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  sizeFields(io, shortLabels);
  io("layers =          ", layers_);
  dataField(io);
  factorField(io);
  // Comes last, since it needs the window size, the layer count and the data.
  if (io.reading()) prepare(layers_);
}

QBF_FEATURE_CLASS(qbf_L04Dns2x2Ftr, qbf_DenseFeature);
QBF_FEATURE_CLASS(qbf_I04Dns2x2Ftr, qbf_DenseFeature);
QBF_FEATURE_CLASS(qbf_L01Dns2x4Ftr, qbf_DenseFeature);
QBF_FEATURE_CLASS(qbf_I04Dns2x4Ftr, qbf_DenseFeature);
QBF_FEATURE_CLASS(qbf_L04Dns2x4Ftr, qbf_L04Dense2x4);
QBF_FEATURE_CLASS(qbf_L04Dns3x3Ftr, qbf_L04Dense3x3);
QBF_FEATURE_CLASS(qbf_L06Dns3x3Ftr, qbf_L06Dense3x3);
QBF_FEATURE_CLASS(qbf_L06Dns4x4Ftr, qbf_L06Dense4x4);
QBF_FEATURE_CLASS(qbf_L06DnsNx4x4Ftr, qbf_L06Dense4x4);
