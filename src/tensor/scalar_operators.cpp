/*
 * Maps one float to another, by table or by formula. For the table, intervalOf finds the knot and
 * map blends the values on both sides of x. In text the table has a layout of its own in
 * tableLines, apart from its binary form.
 */
#include "tensor/scalar_operators.h"

#include <algorithm>
#include <bit>

#include "kernel/basic/squash.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qop_LinInterpSclOp, kts_ScalarOperator);
KBS_CLASS(qop_LogitSclOp, kts_ScalarOperator);

// The last knot that is not above x, or the first one. The index is found bit by bit.
int32_t qop_LinInterpSclOp::intervalOf(float x) const {
  const int32_t last = knots.size() - 1;
  int32_t index = 0;
  // With 6 knots the bits are 4, 2, 1: an x between knots[3] and knots[4] fails at 4, then passes
  // at 2 and 3. The min keeps candidates inside the table.
  for (int32_t bit = int32_t(std::bit_floor(uint32_t(last))); bit > 0; bit /= 2) {
    const int32_t candidate = std::min(index | bit, last);
    if (x >= knots[candidate]) index = candidate;
  }
  return index;
}

float qop_LinInterpSclOp::map(float x) const {
  if (knots.size() == 0) return 0;
  const int32_t i = intervalOf(x);
  if (i == knots.size() - 1 || knots[i] >= x) return values[i];
  const float length = knots[i + 1] - knots[i];
  if (!(length > 0)) return values[i];
  // Knots 2 and 4 with values 10 and 20: x = 2.5 gives share 0.25 and the result 12.5.
  const float share = (x - knots[i]) / length;
  return float(share * values[i + 1] + (1.0 - share) * values[i]);
}

void qop_LinInterpSclOp::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  if (io.isText()) return tableLines(io);
  io.value(knots);
  io.value(values);
  // map reads values at knot indices, so a shorter array would be overrun.
  krt_require(values.size() >= knots.size());
}

void qop_LinInterpSclOp::tableLines(kbs_FieldIo& io) {
  io.label("size = ");
  if (io.reading()) {
    knots.setSize(io.in().readCount(sizeof(float)));
    values.setSize(knots.size());
  } else {
    io.out().writeI32(knots.size());
  }
  io.lineEnd();
  for (int32_t i = 0; i < knots.size(); ++i) {
    io.value(knots[i]);
    io(" --> ", values[i]);
  }
}

float qop_LogitSclOp::map(float x) const {
  const double logistic = (kbs_squash(factor * x + offset) + 1) * 0.5;
  return float(logistic * (maxOut - minOut) + minOut);
}

void qop_LogitSclOp::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io.optional("factor =  ", factor);
  io.optional("offset =  ", offset);
  io.optional("min out = ", minOut);
  io.optional("max out = ", maxOut);
}
