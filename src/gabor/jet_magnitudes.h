// Jets as a feature vector.
#pragma once

#include "gabor/jet_array.h"
#include "kernel/basic/float_arr.h"

// The magnitudes of all coefficients, jet after jet.
inline void kgc_magnitudes(const kgc_APhHomCueArr& jets, kbs_FloatArr& out) {
  out.setSize(0);
  for (int32_t i = 0; i < jets.size(); ++i) {
    const kbs_AbsPhase* coefficients = jets.row(i);
    for (int32_t k = 0; k < jets.cueLength(); ++k) out.append(coefficients[k].abs);
  }
}
