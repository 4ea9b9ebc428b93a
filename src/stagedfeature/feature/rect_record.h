// A weak classifier on a Haar-like rectangle feature. A pattern of cells responds to the patch; the
// response, scaled by the patch's contrast, picks one of 16 bins, and each bin has a trained
// activation.
#pragma once

#include <algorithm>

#include "stagedfeature/family.h"
#include "stagedfeature/feature/record.h"
#include "stagedfeature/feature/rect_shapes.h"

template <class Family>
class qsf_RectRecord : public qsf_CellGrid {
 public:
  static constexpr int32_t binCount = 16;
  static constexpr int32_t binShift = 24;  // The argument has so many bits below its bin.

  uint8_t type = 0;  // the shape; in the colour family 4 * shape + channel
  uint8_t actShift = 0;
  uint16_t argWeight = 0;
  std::array<int8_t, binCount> actArr = {};
  int32_t argOffset = 0;

  int32_t shape() const { return type / Family::entriesPerPixel; }
  int32_t color() const { return type % Family::entriesPerPixel; }

  // From here on an unknown shape is fatal.
  bool fits(int32_t patchWidth, int32_t patchHeight) const;
  void checkFit(int32_t patchWidth, int32_t patchHeight) const;

  // Becomes a record without activations, and tells whether it fits. An unknown type or an empty
  // cell gives false and changes nothing.
  bool set(int32_t patchWidth, int32_t patchHeight, uint8_t left, uint8_t top, uint8_t cellWidth,
           uint8_t cellHeight, int32_t newType);
  // A response of one deviation per pixel moves the bin by 16 * factor; the offset counts in bins.
  void setArgScale(float factor, float offset);

  // Each keeps the record's decisions. For `side` see qsf_CellGrid::moveGrid.
  void transform(qsf_PatchTransform transform, uint8_t side);
  void rotate90(uint8_t side) { transform(qsf_PatchTransform::rotate90, side); }
  void rotateMinus90(uint8_t side) { transform(qsf_PatchTransform::rotateMinus90, side); }
  void mirrorX(uint8_t side) { transform(qsf_PatchTransform::mirrorX, side); }
  void mirrorY(uint8_t side) { transform(qsf_PatchTransform::mirrorY, side); }

  KRT_INLINE int32_t response(const uint32_t* patchCorner, int32_t intWidth) const {
    const uint32_t* origin = patchCorner + y * intWidth + x * Family::entriesPerPixel + color();
    uint32_t sum = 0;
    qsf_withShape(shape(), [&](auto known) KRT_INLINE_LAMBDA {
      sum = qsf_shapeResponse<known.value, uint32_t>(origin, w * Family::entriesPerPixel,
                                                     h * intWidth);
    });
    return int32_t(sum);
  }
  // `norm` is 2^14 / deviation of the patch. All products wrap around.
  int32_t contribution(int32_t response, int32_t norm) const {
    const uint32_t argument = argWeight * uint32_t(response) * uint32_t(norm) + uint32_t(argOffset);
    return activation(std::clamp(int32_t(argument) >> binShift, 0, binCount - 1));
  }
  int32_t activation(int32_t bin) const {
    return int32_t(uint32_t(actArr[size_t(bin)]) << (actShift % 32));
  }

  void fields(kbs_FieldIo& io);

 private:
  const qsf_RectShape& pattern() const;
  int32_t neutralWeight() const;
  void typeField(kbs_FieldIo& io);
};

class qcf_RectData : public qsf_RecordClass<qcf_RectData, qsf_RectRecord<qcf_ColourFamily>> {
 public:
  static const kbs_ClassId& descriptor();
};

class qlf_CompactRectData
    : public qsf_RecordClass<qlf_CompactRectData, qsf_RectRecord<qlf_GreyFamily>> {
 public:
  static const kbs_ClassId& descriptor();
};
