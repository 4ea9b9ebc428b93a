// A wave weak classifier: how strongly the cells of a square grid follow one plane wave, whatever
// its phase. The number of cells on a side, `cols`, is the same for all records of a feature.
#pragma once

#include "stagedfeature/feature/lookup_record.h"

template <class Family>
class qsf_WaveRecord : public qsf_LookupRecord<Family> {
 public:
  int8_t kx = 0;  // the phase from one cell to the next, in 256ths of a turn
  int8_t ky = 0;
  // Row and column i are weighted by a bell curve at gaussStart + i * gaussStep. The curve runs
  // from 0 to 256 and has its peak at 128. A step of 0 means no weights.
  uint8_t gaussStart = 0;
  uint8_t gaussStep = 0;

  // Fatal when the grid leaves the patch or its weights leave the bell curve.
  void checkFit(int32_t patchWidth, int32_t patchHeight, int32_t cols) const;

  // The squared magnitude of the correlation, divided by the region's squared pixel count and its
  // variance; 0 unless that variance is above the minimum. The two entries are those of the patch's
  // corner, and meanFactor is 1 / cols^2.
  float response(const uint32_t* linearCorner, const uint32_t* squaredCorner, int32_t intWidth,
                 int32_t cols, float minVariance, float meanFactor) const;

  // For `side` see qsf_CellGrid::moveGrid.
  void transform(qsf_PatchTransform transform, uint8_t side, uint8_t cols);
  void rotate90(uint8_t side, uint8_t cols) { transform(qsf_PatchTransform::rotate90, side, cols); }
  void rotateMinus90(uint8_t side, uint8_t cols) {
    transform(qsf_PatchTransform::rotateMinus90, side, cols);
  }
  void mirrorX(uint8_t side, uint8_t cols) { transform(qsf_PatchTransform::mirrorX, side, cols); }
  void mirrorY(uint8_t side, uint8_t cols) { transform(qsf_PatchTransform::mirrorY, side, cols); }

  void fields(kbs_FieldIo& io);
};

extern template class qsf_WaveRecord<qcf_ColourFamily>;
extern template class qsf_WaveRecord<qlf_GreyFamily>;

class qcf_WaveData : public qsf_RecordClass<qcf_WaveData, qsf_WaveRecord<qcf_ColourFamily>> {
 public:
  static const kbs_ClassId& descriptor();
};

class qlf_CompactWaveData
    : public qsf_RecordClass<qlf_CompactWaveData, qsf_WaveRecord<qlf_GreyFamily>> {
 public:
  static const kbs_ClassId& descriptor();
};
