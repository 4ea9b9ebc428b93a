// Dense square blocks (dense_blocks.h) of which each position has a signed 16-bit factor. They add
// up the factors of the blocks that do not match.
#pragma once

#include "bitfeature/feature/dense_blocks.h"
#include "bitfeature/feature/lane_feature.h"
#include "kernel/basic/number_arrs.h"

template <int32_t side>
class qbf_WeightedDenseFeature : public qbf_SizedFeature {
 public:
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;

 protected:
  void weightedFields(kbs_FieldIo& io);

 private:
  static constexpr int32_t cells = side * side;
  static constexpr int32_t factorsPerStep = 33 - side;  // the rows that a word has room for

  kbs_IntArr patterns_;
  kbs_IntArr offsetWords_;
  kbs_ShortArr factors_;
  float activityFactor_ = 0;
  int32_t sumOffset_ = 0;

  // Made from the stored fields when they are read.
  qbf_DenseGrid grid_;
  qbf_BlockOffsets offsets_;
};

class qbf_W16Dns3x3Ftr : public qbf_LaneFeature<qbf_W16Dns3x3Ftr, qbf_WeightedDenseFeature<3>> {
 public:
  void fields(kbs_FieldIo& io);
};

class qbf_W16Dns4x4Ftr : public qbf_LaneFeature<qbf_W16Dns4x4Ftr, qbf_WeightedDenseFeature<4>> {
 public:
  void fields(kbs_FieldIo& io);
};
