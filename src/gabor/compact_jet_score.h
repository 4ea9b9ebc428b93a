// Scores jets of fixed-point coefficients, as packed_jets.h describes them, with integers only: the
// same score on every machine.
#pragma once

#include "kernel/basic/number_arrs.h"

// Coefficients of 32 bits: the magnitude in the low half, 16384 for 1, the phase in the high half.
// Jet after jet, level after level.
struct kgc_CompactJets {
  const void* coeffs = nullptr;
  int32_t levels = 0;
  int32_t directions = 0;
  int32_t cues = 0;

  int32_t blockSize() const { return levels * directions; }
};

// Compares one array of jets, the probe, with many others. The probe is rearranged for the vector
// code only once.
class kgc_CompactScorer {
 public:
  void setProbe(const kgc_CompactJets& probe);

  // Both return a score for each jet of the probe, against the jet of the same index in `coeffs`.
  // That array must have the layout of the probe, and at least as many jets.
  const float* magnitudeScores(const void* coeffs);
  // With phases, after estimating the displacement of each jet. `waves` are the wave vectors of the
  // coefficients, x and y, 4096 for one radian per pixel.
  const float* phaseScores(const void* coeffs, const int16_t* waves);

 private:
  static constexpr int32_t jetsPerLine = 16;  // the lanes of the widest register
  struct alignas(64) Line {
    uint32_t words[jetsPerLine];
  };
  // The first coefficient of a jet of the probe; each further one is in the next Line.
  uint32_t* column(int32_t jet);

  kgc_CompactJets probe_;             // only the sizes; the coefficients are copied below
  krt_TmplArr<uint32_t> magnitudes_;  // the coefficients with their phases set to 0
  krt_TmplArr<Line> rows_;            // coefficient by coefficient, jets side by side
  krt_TmplArr<Line> work_;
  krt_TmplArr<float> scores_;
};
