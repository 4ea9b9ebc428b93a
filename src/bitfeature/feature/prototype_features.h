// Features that let trained prototypes vote. A prototype adds its factor when its Hamming distance
// from the window is within its threshold, and subtracts it otherwise.
#pragma once

#include "bitfeature/feature/lane_feature.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/number_arrs.h"

// Each prototype covers all 32 rows of all columns.
class qbf_CoverFeature : public qbf_LaneFeature<qbf_CoverFeature, qbf_SizedFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;

 private:
  kbs_IntArr patterns_;                // one for each prototype and column
  kbs_ShortArr thresholdsAndFactors_;  // a pair for each prototype
  float activityFactor_ = 0;
};

// The same under a mask, with float factors.
class qbf_FullFeature : public qbf_LaneFeature<qbf_FullFeature, qbf_SizedFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;

 private:
  kbs_IntArr masksAndPatterns_;  // a pair for each prototype and column
  kbs_ShortArr thresholds_;
  kbs_FloatArr factors_;  // as many as there are prototypes
};

// Each prototype is a slice of eight bits in one or two columns, which may lie outside the patch.
template <int32_t sliceWidth>
class qbf_LooseFeature : public qbf_SizedFeature {
 public:
  int32_t columnsRead() const final { return columnsRead_; }
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;

 protected:
  void looseFields(kbs_FieldIo& io);

 private:
  // Three values for each prototype: 256 * row + column, 256 * threshold + bits, the factor.
  kbs_ShortArr slices_;
  float activityFactor_ = 0;
  int32_t columnsRead_ = 0;
};

class qbf_Loose1x8Feature : public qbf_LaneFeature<qbf_Loose1x8Feature, qbf_LooseFeature<1>> {
 public:
  void fields(kbs_FieldIo& io);
};

class qbf_Loose2x4Feature : public qbf_LaneFeature<qbf_Loose2x4Feature, qbf_LooseFeature<2>> {
 public:
  void fields(kbs_FieldIo& io);
};
