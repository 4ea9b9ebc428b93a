// Pattern features that try a block at every position of the window (dense_blocks.h).
#pragma once

#include "bitfeature/feature/dense_blocks.h"
#include "bitfeature/feature/pattern_feature.h"
#include "kernel/basic/number_arrs.h"

class qbf_DenseFeature : public qbf_PatternFeature {
 protected:
  // Made from the stored fields when they are read.
  qbf_DenseGrid grid_;
  qbf_BlockOffsets offsets_;
};

// Counts and weighs the blocks that are the opposite of their pattern. Data for each step: four
// patterns, four planes.
class qbf_L04Dns2x2Ftr : public qbf_LaneFeature<qbf_L04Dns2x2Ftr, qbf_DenseFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;

 private:
  float weightShift_ = 0;  // what each such block adds beside its weight
};

// Looks those blocks up, with one table for every four rows. Data for each step: four patterns.
class qbf_I04Dns2x2Ftr : public qbf_LaneFeature<qbf_I04Dns2x2Ftr, qbf_DenseFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;

 private:
  kbs_ShortArr table_;
};

// Counts the matching blocks. Data for each step: eight patterns, a mask, the offsets.
class qbf_L01Dns2x4Ftr : public qbf_LaneFeature<qbf_L01Dns2x4Ftr, qbf_DenseFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;
};

// Looks the matching blocks up. Data for each step: eight patterns, the offsets.
class qbf_I04Dns2x4Ftr : public qbf_LaneFeature<qbf_I04Dns2x4Ftr, qbf_DenseFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;

 private:
  kbs_ShortArr table_;
};

// Weighs the matching blocks. Data for each step: the patterns, the offsets, the planes. Each layer
// goes over the window once more, with steps of its own.
template <int32_t blockWidth, int32_t blockHeight, int32_t planeCount>
class qbf_PlaneDenseFeature : public qbf_DenseFeature {
 public:
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;

 protected:
  void singleLayerFields(kbs_FieldIo& io);
  void prepare(int32_t layers);

  int32_t layers_ = 0;

 private:
  static constexpr int32_t cells = blockWidth * blockHeight;
  static constexpr int32_t stepWords = cells + 4 + planeCount;
};
using qbf_L04Dense2x4 = qbf_PlaneDenseFeature<2, 4, 4>;
using qbf_L04Dense3x3 = qbf_PlaneDenseFeature<3, 3, 4>;
using qbf_L06Dense3x3 = qbf_PlaneDenseFeature<3, 3, 6>;
using qbf_L06Dense4x4 = qbf_PlaneDenseFeature<4, 4, 6>;

class qbf_L04Dns2x4Ftr : public qbf_LaneFeature<qbf_L04Dns2x4Ftr, qbf_L04Dense2x4> {
 public:
  void fields(kbs_FieldIo& io);
};

class qbf_L04Dns3x3Ftr : public qbf_LaneFeature<qbf_L04Dns3x3Ftr, qbf_L04Dense3x3> {
 public:
  void fields(kbs_FieldIo& io);
};

class qbf_L06Dns3x3Ftr : public qbf_LaneFeature<qbf_L06Dns3x3Ftr, qbf_L06Dense3x3> {
 public:
  void fields(kbs_FieldIo& io);
};

class qbf_L06Dns4x4Ftr : public qbf_LaneFeature<qbf_L06Dns4x4Ftr, qbf_L06Dense4x4> {
 public:
  void fields(kbs_FieldIo& io);
};

class qbf_L06DnsNx4x4Ftr : public qbf_LaneFeature<qbf_L06DnsNx4x4Ftr, qbf_L06Dense4x4> {
 public:
  void fields(kbs_FieldIo& io);
};
