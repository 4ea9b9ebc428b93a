/*
 * Fits, scales, turns and streams the rectangle records. Nearly every step depends on the shape
 * packed into `type`: it selects the pattern, whose grid decides the fit and whose area decides
 * the neutral weight. A transform moves the grid and looks up the new shape; where the response
 * changes its sign, offset and activations are mirrored too, so the decisions stay the same.
 */
#include "stagedfeature/feature/rect_record.h"

#include "kernel/runtime/convert.h"
#include "kernel/runtime/module_registry.h"

namespace {

// What a shape becomes. Where no shape has the transformed weights, one has their negatives.
struct NewShape {
  int32_t shape;
  // Shape 0 has the weights 1, -1. Mirrored left to right they are -1, 1, which no shape has, so
  // it stays shape 0 with this flag set.
  bool negated = false;
};
constexpr bool negated = true;

// The columns are in the order of qsf_PatchTransform.
constexpr NewShape newShapes[qsf_RECT_SHAPE_COUNT][4] = {
    {{3}, {3, negated}, {0, negated}, {0}},
    {{4}, {4}, {1}, {1}},
    {{5}, {5}, {2}, {2}},
    {{0, negated}, {0}, {3}, {3, negated}},
    {{1}, {1}, {4}, {4}},
    {{2}, {2}, {5}, {5}},
    {{6}, {6}, {6}, {6}},
    {{7, negated}, {7, negated}, {7, negated}, {7, negated}},
    {{9}, {11}, {11}, {9}},
    {{10}, {8}, {10}, {8}},
    {{11}, {9}, {9}, {11}},
    {{8}, {10}, {8}, {10}},
    {{14}, {15}, {12}, {13}},
    {{15}, {14}, {13}, {12}},
    {{13}, {12}, {15}, {14}},
    {{12}, {13}, {14}, {15}},
    {{17, negated}, {17}, {16}, {16, negated}},
    {{16}, {16, negated}, {17, negated}, {17}},
    {{18}, {18}, {18}, {18}},
};

}  // namespace

template <class Family>
const qsf_RectShape& qsf_RectRecord<Family>::pattern() const {
  // `type` is a byte and can hold more than the known shapes.
  krt_require(shape() < qsf_RECT_SHAPE_COUNT);
  return qsf_rectShapes[shape()];
}

template <class Family>
bool qsf_RectRecord<Family>::fits(int32_t patchWidth, int32_t patchHeight) const {
  return gridFits(pattern().cols, pattern().rows, patchWidth, patchHeight);
}

template <class Family>
void qsf_RectRecord<Family>::checkFit(int32_t patchWidth, int32_t patchHeight) const {
  krt_require(fits(patchWidth, patchHeight));
}

// Chosen so that weight * (area * deviation) * norm comes to about 2^28, the span of all 16 bins.
// Two cells of 2 x 3 pixels have the area 12 and get 16384 / 12 = 1365; an area above 16384 gets
// 0.
template <class Family>
int32_t qsf_RectRecord<Family>::neutralWeight() const {
  const int32_t area = pattern().cols * pattern().rows * w * h;
  krt_require(area > 0);
  return 16384 / area;
}

template <class Family>
bool qsf_RectRecord<Family>::set(int32_t patchWidth, int32_t patchHeight, uint8_t left, uint8_t top,
                                 uint8_t cellWidth, uint8_t cellHeight, int32_t newType) {
  if (newType < 0 || newType >= qsf_RECT_SHAPE_COUNT * Family::entriesPerPixel) return false;
  if (cellWidth == 0 || cellHeight == 0) return false;
  x = left;
  y = top;
  w = cellWidth;
  h = cellHeight;
  type = uint8_t(newType);
  // Comes after grid and type, from which the neutral weight is worked out.
  setArgScale(1, 0);
  actArr.fill(0);
  // Unlike the returns above, a false from here leaves the new values in place.
  return fits(patchWidth, patchHeight);
}

template <class Family>
void qsf_RectRecord<Family>::setArgScale(float factor, float offset) {
  // Keeps the weight within its 16 bits; a negative factor gives 0.
  const float weight = std::clamp(float(neutralWeight()) * factor, 0.0f, float(UINT16_MAX));
  argWeight = uint16_t(krt_roundToInt32(weight));
  argOffset = krt_roundToInt32(offset * float(1 << binShift));
}

template <class Family>
void qsf_RectRecord<Family>::transform(qsf_PatchTransform transform, uint8_t side) {
  // Must run before `type` changes, as pattern() has to give the old grid.
  moveGrid(transform, uint8_t(pattern().cols), uint8_t(pattern().rows), side);
  const NewShape next = newShapes[shape()][size_t(transform)];
  type = uint8_t(next.shape * Family::entriesPerPixel + color());
  if (next.negated) {  // The argument is mirrored within the bins, so bin k becomes bin 15 - k.
    constexpr uint32_t lastArgument = (binCount << binShift) - 1;
    // The last value is 2^28 - 1, not 2^28, so that bin edges match: 2 * 2^24, the first argument
    // of bin 2, becomes the last one of bin 13.
    argOffset = int32_t(lastArgument - uint32_t(argOffset));
    std::reverse(actArr.begin(), actArr.end());
  }
}

template <class Family>
void qsf_RectRecord<Family>::typeField(kbs_FieldIo& io) {
  if (!io.isText()) return io.value(type);
  int32_t shapeIndex = shape(), channel = color();
  if constexpr (Family::colour) {
    inlineField(io, "shape = ", shapeIndex);
    io("color = ", channel);
  } else {
    io("type = ", shapeIndex);
  }
  if (io.writing()) return;
  krt_require(shapeIndex >= 0 && shapeIndex < qsf_RECT_SHAPE_COUNT);
  // Without this check, shape 2 with channel 5 would be packed as 13, which is shape 3 with
  // channel 1.
  krt_require(channel >= 0 && channel < Family::entriesPerPixel);
  type = uint8_t(shapeIndex * Family::entriesPerPixel + channel);
}

template <class Family>
void qsf_RectRecord<Family>::fields(kbs_FieldIo& io) {
  gridFields(io);
  typeField(io);
  inlineField(io, "arg offset = ", argOffset);
  io("arg weight = ", argWeight);
  tableField(io, "act arr = (", actArr);
  io("act shift = ", actShift);
}

template class qsf_RectRecord<qcf_ColourFamily>;
template class qsf_RectRecord<qlf_GreyFamily>;

const kbs_ClassId& qcf_RectData::descriptor() {
  static const kbs_ClassId& registered = kbs_classByName("qcf_RectData");
  return registered;
}

const kbs_ClassId& qlf_CompactRectData::descriptor() {
  static const kbs_ClassId& registered = kbs_classByName("qlf_CompactRectData");
  return registered;
}
