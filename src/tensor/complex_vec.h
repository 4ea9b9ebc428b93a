// Vectors of complex numbers and of magnitudes with phases. Both copy from their plain arrays too.
#pragma once

#include "kernel/basic/number_arrs.h"

class kts_ComplexVec : public kbs_ObjectImpl<kts_ComplexVec, kbs_ComplexArr> {
 public:
  kbs_Object& copy(const kbs_Object& other) override { return kbs_ComplexArr::copy(other); }
};

class kts_AbsPhaseVec : public kbs_ObjectImpl<kts_AbsPhaseVec, kbs_AbsPhaseArr> {
 public:
  kbs_Object& copy(const kbs_Object& other) override { return kbs_AbsPhaseArr::copy(other); }
};
