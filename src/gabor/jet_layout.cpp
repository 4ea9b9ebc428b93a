/*
 * Reduces a bank to six numbers, copied when its kernels fill levels times directions and
 * otherwise read off its first kernels.
 */
#include "gabor/jet_layout.h"

kgc_JetLayout kgc_JetLayout::of(const kgc_GaborParam& bank) {
  bank.requireEnvelopes();
  const int32_t count = bank.kernelCount();
  kgc_JetLayout layout;
  if (count == 0) return layout;
  if (count == int64_t(bank.levels) * bank.directions) {
    layout.levels = bank.levels;
    layout.directions = bank.directions;
    layout.maximum = bank.maximum;
    layout.factor = bank.factor;
    layout.sigma = bank.sigma;
    layout.precision = bank.precision;
    return layout;
  }
  // Kernel 0 is taken to lie on the x axis. If kernel 8 of 40 is the next one there, that makes 8
  // directions and 5 levels.
  layout.directions = 1;
  while (layout.directions < count && bank.kArr[layout.directions].y != 0) ++layout.directions;
  layout.levels = count / layout.directions;
  layout.maximum = bank.kArr[0].x;
  // With a single level, kArr[directions] may lie past the end.
  layout.factor = layout.levels > 1 ? bank.kArr[layout.directions].x / layout.maximum : 1;
  layout.sigma = bank.sigmaArr[0];
  layout.precision = bank.precisionArr[0];
  return layout;
}
