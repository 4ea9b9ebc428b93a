// Pattern features that pool each cell of 2 x 2 bits to one bit and count the mismatches under a
// mask. Data for each whole group of four columns: pattern, mask.
#pragma once

#include "bitfeature/feature/pattern_feature.h"

// What sets the bit of a cell.
enum class qbf_Pooling { allFour, oneWholeRow, anyBit, twoOrMore };

template <qbf_Pooling pooling>
class qbf_PooledFeature : public qbf_PatternFeature {
 public:
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;

 protected:
  void pooledFields(kbs_FieldIo& io);
};

class qbf_L01Raa2x2Ftr
    : public qbf_LaneFeature<qbf_L01Raa2x2Ftr, qbf_PooledFeature<qbf_Pooling::allFour>> {
 public:
  void fields(kbs_FieldIo& io);
};

class qbf_L01Rao2x2Ftr
    : public qbf_LaneFeature<qbf_L01Rao2x2Ftr, qbf_PooledFeature<qbf_Pooling::oneWholeRow>> {
 public:
  void fields(kbs_FieldIo& io);
};

class qbf_L01Roo2x2Ftr
    : public qbf_LaneFeature<qbf_L01Roo2x2Ftr, qbf_PooledFeature<qbf_Pooling::anyBit>> {
 public:
  void fields(kbs_FieldIo& io);
};

class qbf_L01Sum2x2Ftr
    : public qbf_LaneFeature<qbf_L01Sum2x2Ftr, qbf_PooledFeature<qbf_Pooling::twoOrMore>> {
 public:
  void fields(kbs_FieldIo& io);
};
