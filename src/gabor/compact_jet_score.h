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

// Compares one array of jets, the probe, with many others. What it needs of the probe is put in
// order once.
class kgc_CompactScorer {
 public:
  void setProbe(const kgc_CompactJets& probe);

  // Both give the score of each jet with the one at the same place in an array that has the layout
  // of the probe, and at least as many jets.
  const float* magnitudeScores(const void* coeffs);
  // With phases, after estimating the displacement of each jet. `waves` are the wave vectors of the
  // coefficients, x and y, 4096 for one radian per pixel.
  const float* phaseScores(const void* coeffs, const int16_t* waves);

 private:
  static constexpr int32_t jetsPerLine = 16;  // the lanes of the widest register
  struct alignas(64) Line {
    uint32_t words[jetsPerLine];
  };
  // The first coefficient of a jet of the probe; each of the others lies a line further.
  uint32_t* column(int32_t jet);

  kgc_CompactJets probe_;             // its size; the coefficients are copied
  krt_TmplArr<uint32_t> magnitudes_;  // without the phases
  krt_TmplArr<Line> rows_;            // coefficient by coefficient, jets side by side
  krt_TmplArr<Line> work_;
  krt_TmplArr<float> scores_;
};
