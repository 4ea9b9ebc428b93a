// Jets of fixed-point coefficients, packed bit by bit: what the templates of jet arrays consist of.
//
// A coefficient is a magnitude, 16384 for 1, and behind it a phase, 65536 to a full turn. Compact
// arrays keep 16 bits of each, so that a coefficient is a word. Reduced ones keep the upper bits
// only. The words are filled from their lowest bit on.
//
// Templates, in words of 32 bits. They count words, not bytes, and have no check word:
//
//   0 words in all   1 class id   2 version 100
//   compact: 3 block size   4 cues   5 levels   6 directions   7 maximum   8 factor   9 sigma
//            10 precision   11 number of 16-bit values   12... values, magnitude and phase in turn
//   reduced: 3 bits of magnitudes and, in the high half, of phases   4 levels, directions
//            5 maximum   6 factor   7 sigma   8 precision   9 cues   10 data words   11... data
#pragma once

#include "gabor/jet_layout.h"

struct kgc_PackedJets {
  kgc_JetLayout layout;
  int32_t blockSize = 0;  // as stored; it should be that of the layout
  int32_t cues = 0;
  int32_t absBits = 16;
  int32_t phsBits = 16;
  const void* words = nullptr;
  int32_t wordCount = 0;

  bool reduced() const { return absBits < 16; }
  // Fatal when the sizes don't fit together, or the bit widths are neither compact nor reduced.
  int32_t coeffCount() const;
  // Fatal when there are fewer words than the coefficients need.
  void requireData() const;
};

// Parses the template of a compact or reduced array without copying it. A malformed one is fatal.
struct kgc_JetTemplate {
  static constexpr uint32_t compactClass = 0x16020;
  static constexpr uint32_t reducedClass = 0x16022;
  static constexpr int32_t compactHeader = 12;
  static constexpr int32_t reducedHeader = 11;

  kgc_JetTemplate(const uint32_t* form, int32_t available);

  uint32_t classId;
  int32_t words;
  kgc_PackedJets jets;
};

// Writes the coefficients as pairs of 16-bit values, the bits that were dropped as 0. Words beyond
// the last count as 0. Fatal when the values need more room than there is.
void kgc_unpackReducedWords(const void* words, int32_t wordCount, int32_t coeffs, int32_t absBits,
                            int32_t phsBits, int16_t* values, int32_t capacity);
