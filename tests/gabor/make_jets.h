// Packed jets and their templates for the tests.
#pragma once

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "gabor/compact_jet_array.h"
#include "gabor/jet_array.h"
#include "gabor/reduced_jet_array.h"
#include "kernel/basic/string.h"
#include "support/templates.h"

inline kgc_GaborParam faceBank(int32_t levels = 5, int32_t directions = 8) {
  kgc_GaborParam bank;
  bank.init(levels, directions, 1.4, 0.8333, 4.63, 6.0);
  return bank;
}

// Draws magnitude, then phase, for each coefficient. The generator is passed by reference, so
// successive calls give different jets and the order of calls matters. Magnitudes run from 0 to
// 999 and aren't normalized.
inline kgc_APhHomCueArr randomJets(std::mt19937& random, const kgc_GaborParam& bank,
                                   int32_t count) {
  kgc_APhHomCueArr jets;
  jets.setSize(count, bank);
  for (int32_t i = 0; i < count; ++i)
    for (int32_t j = 0; j < jets.cueLength(); ++j)
      jets.row(i)[j] = {float(random() % 1000), kbs_Phase(uint16_t(random()))};
  return jets;
}

// What the jets become when every one is taken a little further on.
inline kgc_APhHomCueArr movedJets(const kgc_APhHomCueArr& jets, float dx, float dy) {
  kgc_APhHomCueArr moved = jets;
  for (int32_t i = 0; i < jets.size(); ++i)
    for (int32_t j = 0; j < jets.cueLength(); ++j) {
      const kts_Float2DVec k = jets.bank().kArr[j];
      // Half a turn is 32768 steps, so one pixel along a wave vector of length 1 adds 10430.
      // Negative turns wrap into uint16_t and stay correct modulo a full turn. The y part is
      // subtracted, the same sign that plainPhaseScore uses.
      moved.row(i)[j].phase.value += uint16_t(std::lrint((dx * k.x - dy * k.y) * 32768 / M_PI));
    }
  return moved;
}

inline kgc_APhCompactCueArr compactJets(const kgc_APhHomCueArr& jets) {
  kgc_APhCompactCueArr compact;
  compact.copy(jets);
  return compact;
}

// An empty array that packs with these bits.
inline kgc_APhReducedCueArr reducedArray(int32_t absBits, int32_t phsBits) {
  // The two bit counts come in through the text form, with all layout numbers 0. The temporary
  // string lives until the statement ends, so the pointer from c_str holds during the reading.
  kgc_APhReducedCueArr reduced;
  reduced.readFromString(("kgc_APhReducedCueArr kgc_APhReducedCueArr version = 1.00 abs bits = " +
                          std::to_string(absBits) + " phs bits = " + std::to_string(phsBits) +
                          " levels = 0 directions = 0 maximum = 0 factor = 0 sigma = 0 cues = 0 "
                          "precision = 0 data = kbs_IntArr size = 0 (  )")
                             .c_str());
  return reduced;
}
