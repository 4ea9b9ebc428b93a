// What a packed template keeps of its jets' bank: the numbers that a parametric bank is made from.
#pragma once

#include "gabor/gabor_param.h"

struct kgc_JetLayout {
  int32_t levels = 0;
  int32_t directions = 0;
  float maximum = 0;
  float factor = 0;
  float sigma = 0;
  float precision = 0;

  // For a non-parametric bank they are derived from the wave vectors: the first level ends before
  // the next wave vector that lies on the x axis. All are 0 for a bank without kernels.
  static kgc_JetLayout of(const kgc_GaborParam& bank);

  int64_t blockSize() const { return int64_t(levels) * directions; }  // coefficients of a jet
};
