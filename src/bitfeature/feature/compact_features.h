// Pattern features that first reduce each block of the window to the majority of its bits, and then
// score the blocks that differ from a pattern. The blocks start at an offset, and wrap around from
// the window's last column to its first.
#pragma once

#include "bitfeature/feature/pattern_feature.h"

class qbf_CompactFeature : public qbf_PatternFeature {
 protected:
  void compactFields(kbs_FieldIo& io, int32_t blockWidth);

  // Column `index`, counted from the offset, with the row at the offset in bit 0.
  template <class Word>
  KRT_INLINE Word shiftedColumn(qbf_Columns<Word> columns, int32_t index) const;
  // The 32 blocks of 4 x 4 bits in the 16 columns from `first` on.
  template <class Word>
  KRT_INLINE Word blocksOfFour(qbf_Columns<Word> columns, int32_t first) const;

 private:
  int16_t xOffset_ = 0;
  int16_t yOffset_ = 0;
};

// Data for every 16 columns: pattern, mask.
class qbf_L01Cpt4x4Ftr : public qbf_LaneFeature<qbf_L01Cpt4x4Ftr, qbf_CompactFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;
};

// Data for every 16 columns: pattern, four planes.
class qbf_L04Cpt4x4Ftr : public qbf_LaneFeature<qbf_L04Cpt4x4Ftr, qbf_CompactFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;
};

// Data, once for the whole window: pattern, four planes.
class qbf_L04Cpt6x6Ftr : public qbf_LaneFeature<qbf_L04Cpt6x6Ftr, qbf_CompactFeature> {
 public:
  void fields(kbs_FieldIo& io);
  template <class Word>
  KRT_INLINE auto score(qbf_Columns<Word> columns) const;
};
