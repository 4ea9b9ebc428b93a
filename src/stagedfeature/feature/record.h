// What the weak classifiers of all kinds share: how they move when their patch is turned or
// mirrored, and the pieces of their stream forms.
#pragma once

#include <array>
#include <utility>

#include "kernel/basic/field_io.h"

// A range from `pos` on, `extent` long, in a patch side of length `limit`. Results wrap around.
inline void qcf_mirrorCoord(uint8_t& pos, uint8_t extent, uint8_t limit) {
  pos = uint8_t(limit - pos - extent);
}
inline void qcf_turnCoordsPositive(uint8_t& a, uint8_t& b, uint8_t extent, uint8_t limit) {
  qcf_mirrorCoord(b, extent, limit);
  std::swap(a, b);
}
inline void qcf_turnCoordsNegative(uint8_t& a, uint8_t& b, uint8_t extent, uint8_t limit) {
  qcf_mirrorCoord(a, extent, limit);
  std::swap(a, b);
}
inline constexpr auto& qlf_mirrorCoord = qcf_mirrorCoord;
inline constexpr auto& qlf_turnCoordsPositive = qcf_turnCoordsPositive;
inline constexpr auto& qlf_turnCoordsNegative = qcf_turnCoordsNegative;

enum class qsf_PatchTransform { rotate90, rotateMinus90, mirrorX, mirrorY };

// Where a record's grid of equal cells lies in the patch.
struct qsf_CellGrid {
  uint8_t x = 0;  // the upper left pixel
  uint8_t y = 0;
  uint8_t w = 0;  // the size of one cell
  uint8_t h = 0;

  bool gridFits(int32_t cols, int32_t rows, int32_t patchWidth, int32_t patchHeight) const {
    return x + int64_t(cols) * w <= patchWidth && y + int64_t(rows) * h <= patchHeight;
  }

  // `side` is the patch's height for rotate90 and mirrorY, else its width, both before the turn.
  void moveGrid(qsf_PatchTransform transform, uint8_t cols, uint8_t rows, uint8_t side) {
    const uint8_t gridWidth = uint8_t(cols * w), gridHeight = uint8_t(rows * h);
    switch (transform) {
      case qsf_PatchTransform::rotate90:
        qcf_turnCoordsPositive(x, y, gridHeight, side);
        return std::swap(w, h);
      case qsf_PatchTransform::rotateMinus90:
        qcf_turnCoordsNegative(x, y, gridWidth, side);
        return std::swap(w, h);
      case qsf_PatchTransform::mirrorX:
        return qcf_mirrorCoord(x, gridWidth, side);
      case qsf_PatchTransform::mirrorY:
        return qcf_mirrorCoord(y, gridHeight, side);
    }
  }

  // A field that another one follows on the same line.
  template <class Value>
  static void inlineField(kbs_FieldIo& io, const char* label, Value& value) {
    io.label(label);
    io.value(value);
    io.text(" ");
  }

  // "act arr = (1,2,3)" and a line end; the label includes the opening parenthesis.
  template <class Byte, size_t count>
  static void tableField(kbs_FieldIo& io, const char* label, std::array<Byte, count>& table) {
    for (size_t i = 0; i < count; ++i) {
      io.label(i == 0 ? label : ",");
      io.value(table[i]);
    }
    io.label(")");
    io.lineEnd();
  }

  void gridFields(kbs_FieldIo& io) {
    inlineField(io, "x = ", x);
    inlineField(io, "y = ", y);
    inlineField(io, "w = ", w);
    inlineField(io, "h = ", h);
  }
};

// A registered record class: `Body` with a class id and a stream form that has no header. Body
// lists `fields`; Self defines `static const kbs_ClassId& descriptor()`.
template <class Self, class Body>
class qsf_RecordClass : public Body {
 public:
  const kbs_ClassId& classId() const { return Self::descriptor(); }

  ksm_OutStream& write(ksm_OutStream& out) const {
    kbs_FieldIo io(out, classId());
    Body(*this).fields(io);
    return out;
  }
  ksm_InStream& read(ksm_InStream& in) {
    kbs_FieldIo io(in, classId());
    this->fields(io);
    return in;
  }
};
