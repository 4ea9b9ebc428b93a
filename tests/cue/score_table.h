// Cues that are only numbers, and a relator that looks their scores up in a table.
#pragma once

#include <array>
#include <random>
#include <vector>

#include "cue/external_cue.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_arr.h"

// Carries nothing but its row and column in a ScoreTable, whose relate() and imageStamp() cast to
// this type unchecked. Other cues must not be handed to them.
struct NumberCue : kvc_Cue {
  explicit NumberCue(int numberA) : number(numberA) {}
  int number;
};

// Cue i gets the number i, so places in the array and in the table agree.
inline kbs_ObjectArr numberCues(int count) {
  kbs_ObjectArr cues;
  for (int i = 0; i < count; ++i) cues.appendEmpty().object = krt_new<NumberCue>(i);
  return cues;
}

// The same as templates of an application: blocks of their length in bytes and the number.
struct NumberTemplates {
  explicit NumberTemplates(int count) {
    // All blocks are made before the first address is taken, because a growing vector moves its
    // elements and would leave earlier addresses dangling.
    for (int i = 0; i < count; ++i) blocks.push_back({8, uint32_t(i)});
    for (const auto& block : blocks) cues.appendEmpty().object = krt_new<kvc_ExtCue>(block.data());
  }
  // The cues are made from the addresses of these blocks, so the blocks stay unchanged while the
  // cues are in use.
  std::vector<std::array<uint32_t, 2>> blocks;
  kbs_ObjectArr cues;
};

// Scores and stamps start at 0, and the diagonal stays so unless set() is called for it.
struct ScoreTable : kvc_Relator {
  explicit ScoreTable(int sizeA)
      : size(sizeA), scores(size_t(sizeA * sizeA)), stamps(size_t(sizeA)) {}

  int size;
  std::vector<float> scores;
  std::vector<uint32_t> stamps;
  // Notes the pairs given to relate(), in order, so that a test can see which comparisons were
  // made. It is mutable because relate() is const. relateMem() adds nothing to it.
  mutable std::vector<std::pair<int, int>> calls;

  float at(int i, int j) const { return scores[size_t(i * size + j)]; }
  // Writes both halves, so that the order of two cues makes no difference.
  void set(int i, int j, float score) {
    scores[size_t(i * size + j)] = scores[size_t(j * size + i)] = score;
  }
  // Few different scores, so that many are equal; `alike` of them are high.
  void randomize(std::mt19937& random, double alike) {
    for (int i = 0; i < size; ++i)
      for (int j = i + 1; j < size; ++j) {
        // The generator yields 32 bits, so alike is scaled by 2^32: 0 makes no score high and 1
        // makes all of them high. High scores run from 0.65 to 1 and low ones from 0 to 0.6, so a
        // threshold between them parts the two kinds.
        const bool high = random() < alike * 4294967296.0;
        set(i, j, high ? 0.65f + 0.01f * float(random() % 36) : 0.05f * float(random() % 13));
      }
  }

  float relate(const kvc_Cue& a, const kvc_Cue& b) const override {
    const int i = static_cast<const NumberCue&>(a).number;
    const int j = static_cast<const NumberCue&>(b).number;
    calls.emplace_back(i, j);
    return at(i, j);
  }
  float relateMem(const uint32_t* a, int32_t, const uint32_t* b, int32_t) const override {
    // Word 1 is the number, as NumberTemplates writes it; the lengths are ignored.
    return at(int(a[1]), int(b[1]));
  }
  uint32_t imageStamp(const kvc_Cue& cue) const override {
    return stamps[size_t(static_cast<const NumberCue&>(cue).number)];
  }
  uint32_t imageStampMem(const uint32_t* tmpl, int32_t) const override { return stamps[tmpl[1]]; }
};

inline kbs_IntArr intArr(const std::vector<int>& values) {
  kbs_IntArr arr(int32_t(values.size()));
  std::copy(values.begin(), values.end(), arr.begin());
  return arr;
}

// Makes a vector, which gtest can compare and print.
template <class Arr>
auto valuesOf(const Arr& arr) {
  return std::vector<typename Arr::Element>(arr.begin(), arr.end());
}
