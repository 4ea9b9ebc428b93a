#include "image/byte_rows.h"

using Plain = kim_ScalingRules<kim_ByteScaling, uint8_t>;

KIM_WIDE_CLONES
void kim_ByteScaling::halveColumns(const uint8_t* in, uint8_t* out, int32_t count) {
  Plain::halveColumns(in, out, count);
}

KIM_WIDE_CLONES
void kim_ByteScaling::halveRows(const uint8_t* a, const uint8_t* b, uint8_t* out, int32_t count) {
  Plain::halveRows(a, b, out, count);
}

KIM_WIDE_CLONES
void kim_ByteScaling::mixColumns(const uint8_t* row, int32_t rowWidth, const kim_AxisTable& columns,
                                 float* out) {
  Plain::mixColumns(row, rowWidth, columns, out);
}

KIM_WIDE_CLONES
void kim_ByteScaling::mixRows(const float* a, const float* b, float weightA, float weightB,
                              uint8_t* out, int32_t count) {
  Plain::mixRows(a, b, weightA, weightB, out, count);
}
