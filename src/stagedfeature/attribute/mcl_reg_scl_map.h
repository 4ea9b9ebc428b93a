// Regression from the scores of several classes to one number, such as an age: a polynomial for
// each score, without cross terms.
#pragma once

#include "kernel/basic/object_ref.h"
#include "tensor/float_vec.h"
#include "tensor/scalar_map.h"

class qlf_MclRegSclMap : public kbs_ObjectImpl<qlf_MclRegSclMap, kts_ScalarMap> {
 public:
  kbs_ObjectRef preMap;  // optional: a kts_VectorMap that is applied first
  int32_t order = 0;     // the highest power
  kts_FloatVec vec;      // for each component the coefficients of the powers 1 to `order`
  float mapOffs = 0;     // added to the sum
  bool useExp = false;   // then takes the exponential
  float fixOffs = 0;     // subtracted after that
  float minOut = 0;      // the result is clamped to this range
  float maxOut = 0;

  // Fatal unless `vec` has `order` coefficients for each component.
  float map(const kts_FloatVec& x) const override;
  void fields(kbs_FieldIo& io);

 private:
  float polynomial(const kts_FloatVec& x) const;
};
