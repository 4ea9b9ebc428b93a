// Curves that turn the raw score of a classifier into a confidence.
#pragma once

#include "kernel/basic/float_arr.h"
#include "tensor/scalar_map.h"

// Straight lines between the entries of a table; constant outside it, and 0 without entries.
class qop_LinInterpSclOp : public kbs_ObjectImpl<qop_LinInterpSclOp, kts_ScalarOperator> {
 public:
  kbs_FloatArr knots;   // ascending
  kbs_FloatArr values;  // at least one for each knot

  float map(float x) const override;
  void fields(kbs_FieldIo& io);

 private:
  int32_t intervalOf(float x) const;
  void tableLines(kbs_FieldIo& io);
};

// The logistic function of factor * x + offset, stretched to run from minOut to maxOut.
class qop_LogitSclOp : public kbs_ObjectImpl<qop_LogitSclOp, kts_ScalarOperator> {
 public:
  qop_LogitSclOp() = default;
  qop_LogitSclOp(float slope, float shift, float lowest, float highest)
      : factor(slope), offset(shift), minOut(lowest), maxOut(highest) {}

  float factor = 1;
  float offset = 0;
  float minOut = 0;
  float maxOut = 1;

  float map(float x) const override;
  void fields(kbs_FieldIo& io);
};
