/*
 * Computes the response of a 4 x 4 pattern of signed cells from the 25 cell corners in an integral
 * image. setSig turns the sign bits into one weight per corner, and response only multiplies and
 * adds. Signs and weights must always agree, so transform and reading both end in setSig.
 */
#include "stagedfeature/feature/quad_record.h"

#include <cmath>

#include "kernel/runtime/module_registry.h"

namespace {

constexpr int32_t last = 3;  // row or column of the cells

int32_t bitOfCell(int32_t row, int32_t column) { return (last + 1) * row + column; }

// Cells outside the grid count 0, which lets setSig treat border corners like inner ones.
int32_t signOfCell(uint16_t sig, int32_t row, int32_t column) {
  if (row < 0 || row > last || column < 0 || column > last) return 0;
  return (sig >> bitOfCell(row, column) & 1) ? 1 : -1;
}

// The bit of the place to which a cell moves: rotate90 takes row 0, column 0 to row 0, column 3,
// which is bit 3.
int32_t bitOfMovedCell(qsf_PatchTransform transform, int32_t row, int32_t column) {
  switch (transform) {
    case qsf_PatchTransform::rotate90:
      return bitOfCell(column, last - row);
    case qsf_PatchTransform::rotateMinus90:
      return bitOfCell(last - column, row);
    case qsf_PatchTransform::mirrorX:
      return bitOfCell(row, last - column);
    case qsf_PatchTransform::mirrorY:
      return bitOfCell(last - row, column);
  }
  krt_fatal();
}

}  // namespace

template <class Family>
void qsf_QuadRecord<Family>::setSig(uint16_t sig) {
  sig_ = sig;
  int8_t* weight = cornerWeights_.data();
  // A corner is shared by up to four cells, and its weight joins their signs as they enter the box
  // sums. With all signs positive the inner weights cancel, leaving 1, -1, -1, 1 at the grid's
  // outer corners. Weights stay within -4 to 4.
  for (int32_t row = 0; row <= cols; ++row)
    for (int32_t column = 0; column <= cols; ++column)
      *weight++ = int8_t(signOfCell(sig, row, column) - signOfCell(sig, row, column - 1) -
                         signOfCell(sig, row - 1, column) + signOfCell(sig, row - 1, column - 1));
}

template <class Family>
void qsf_QuadRecord<Family>::checkFit(int32_t patchWidth, int32_t patchHeight) const {
  krt_require(this->gridFits(cols, cols, patchWidth, patchHeight));
}

template <class Family>
float qsf_QuadRecord<Family>::response(const uint32_t* linearCorner, const uint32_t* squaredCorner,
                                       int32_t intWidth, float minVariance) const {
  const auto linear = this->cornersIn(linearCorner, intWidth);
  const auto region =
      this->measureRegion(linear, this->cornersIn(squaredCorner, intWidth), cols, minVariance);
  // Leaves before the division when the cells are empty or the variance is not above the minimum.
  if (!region) return 0;
  // Unsigned, so that negative weights and large entries may wrap; the cast below recovers the
  // signed sum if that fits in 32 bits.
  uint32_t contrast = 0;
  const int8_t* weight = cornerWeights_.data();
  for (int32_t row = 0; row <= cols; ++row)
    for (int32_t column = 0; column <= cols; ++column)
      contrast += uint32_t(*weight++) * linear.at(row, column);
  // The root of the spread is deviation times pixels: for 64 pixels of deviation 10 it is 640, and
  // a contrast of 3200 gives 5.
  return float(float(int32_t(contrast)) / std::sqrt(double(region->spread)));
}

template <class Family>
void qsf_QuadRecord<Family>::transform(qsf_PatchTransform transform, uint8_t side) {
  this->moveGrid(transform, cols, cols, side);
  uint32_t moved = 0;
  for (int32_t row = 0; row < cols; ++row)
    for (int32_t column = 0; column < cols; ++column)
      if (signOfCell(sig_, row, column) > 0) moved |= 1u << bitOfMovedCell(transform, row, column);
  setSig(uint16_t(moved));
}

template <class Family>
void qsf_QuadRecord<Family>::fields(kbs_FieldIo& io) {
  this->gridFields(io);
  io("sig = ", sig_);
  // The channel is a 32-bit number in a text and a single byte in a binary stream.
  io.isText() ? this->template colorField<uint32_t>(io) : this->template colorField<uint8_t>(io);
  this->lookupFields(io);
  // The weights are not streamed and must be rebuilt from the signs.
  if (io.reading()) setSig(sig_);
}

template class qsf_QuadRecord<qcf_ColourFamily>;
template class qsf_QuadRecord<qlf_GreyFamily>;

const kbs_ClassId& qcf_QuadData::descriptor() {
  static const kbs_ClassId& registered = kbs_classByName("qcf_QuadData");
  return registered;
}

const kbs_ClassId& qlf_CompactQuadData::descriptor() {
  static const kbs_ClassId& registered = kbs_classByName("qlf_CompactQuadData");
  return registered;
}
