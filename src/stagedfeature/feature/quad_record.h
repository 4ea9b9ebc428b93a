// A quad weak classifier: 4 x 4 equal cells, each counted with a sign of its own.
#pragma once

#include "stagedfeature/feature/lookup_record.h"

template <class Family>
class QuadRecord : public LookupRecord<Family> {
 public:
  static constexpr int32_t cols = 4;
  using CornerWeights = std::array<int8_t, (cols + 1) * (cols + 1)>;

  // Bit 4 * row + column is set for a cell that counts positively.
  uint16_t sig() const { return sig_; }
  void setSig(uint16_t sig);

  void checkFit(int32_t patchWidth, int32_t patchHeight) const;  // fatal outside the patch

  // The signed sum of the cells, divided by the region's pixel count and deviation; 0 unless the
  // region's variance is above the minimum. The two entries are those of the patch's corner.
  float response(const uint32_t* linearCorner, const uint32_t* squaredCorner, int32_t intWidth,
                 float minVariance) const;

  // Each keeps the record's decisions. For `side` see CellGrid::moveGrid.
  void transform(PatchTransform transform, uint8_t side);
  void rotate90(uint8_t side) { transform(PatchTransform::rotate90, side); }
  void rotateMinus90(uint8_t side) { transform(PatchTransform::rotateMinus90, side); }
  void mirrorX(uint8_t side) { transform(PatchTransform::mirrorX, side); }
  void mirrorY(uint8_t side) { transform(PatchTransform::mirrorY, side); }

  void fields(kbs_FieldIo& io);

 private:
  uint16_t sig_ = 0;
  // What the signs make of the entries of an integral image at the cells' corners, row by row.
  CornerWeights cornerWeights_ = {};
};

extern template class QuadRecord<ColourFamily>;
extern template class QuadRecord<GreyFamily>;

class qcf_QuadData : public RecordClass<qcf_QuadData, QuadRecord<ColourFamily>> {
 public:
  static const kbs_ClassId& descriptor();
};

class qlf_CompactQuadData : public RecordClass<qlf_CompactQuadData, QuadRecord<GreyFamily>> {
 public:
  static const kbs_ClassId& descriptor();
};
