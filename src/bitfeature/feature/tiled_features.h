// Pattern features over tiles that don't overlap. They use whole groups of columns only, four for
// the 1 x 1 tiles and eight for the 2 x 4 tiles, and all 32 rows of them.
#pragma once

#include "bitfeature/feature/pattern_feature.h"
#include "kernel/basic/number_arrs.h"

// The Hamming distance. Data for each column: pattern.
class qbf_L00Tld1x1Ftr : public qbf_LaneFeature<qbf_L00Tld1x1Ftr, qbf_PatternFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;
};

// The Hamming distance under a mask. Data for each column: pattern, mask.
class qbf_L01Tld1x1Ftr : public qbf_LaneFeature<qbf_L01Tld1x1Ftr, qbf_PatternFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;
};

// Counts the matching tiles. Data for each group: a mask, then two patterns and the offsets for
// each of its four pairs of columns.
class qbf_L01Tld2x4Ftr : public qbf_LaneFeature<qbf_L01Tld2x4Ftr, qbf_PatternFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;
};

// Weighs the matching tiles. Data for each group: the four pairs, four planes.
class qbf_L04Tld2x4Ftr : public qbf_LaneFeature<qbf_L04Tld2x4Ftr, qbf_PatternFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;
};

// Looks the matching tiles up, with 128 table entries for each group. Data: the four pairs.
class qbf_I04Tld2x4Ftr : public qbf_LaneFeature<qbf_I04Tld2x4Ftr, qbf_PatternFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;

 private:
  void readSeparateArrays(kbs_FieldIo& io);

  kbs_ShortArr table_;
};
