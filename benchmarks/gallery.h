// Copies of one template, more than the caches hold, and two ways to walk through them.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "cue/cue.h"
#include "cue/relator.h"
#include "cue/template_form.h"

// Fills half a gigabyte with copies of one template's memory form and walks through it in two
// ways: one loop sums the words, which shows the pace of the memory, the other compares each copy
// with a probe. Both end by reporting bytes and templates. The galleries share one static buffer,
// so building a second one overwrites what the first one points to.
inline constexpr size_t galleryBytes = size_t(1) << 29;

struct Gallery {
  explicit Gallery(const kvc_Cue& cue) : words(size_t(cue.memSize())) {
    std::vector<uint32_t> form(words);
    cue.memWrite(form.data(), int32_t(words));
    // Rounds down to whole templates: 1,000 words take 4,000 bytes, which gives 134,217 copies.
    count = galleryBytes / (words * 4);
    memory.resize(count * words);
    for (size_t i = 0; i < count; ++i)
      std::copy(form.begin(), form.end(), memory.begin() + int64_t(i * words));
  }
  const uint32_t* at(size_t i) const { return memory.data() + i * words; }

  size_t words;
  size_t count;
  static inline std::vector<uint32_t> memory;  // used again by the next gallery
};

inline void finish(benchmark::State& state, const Gallery& gallery) {
  state.SetBytesProcessed(state.iterations() * int64_t(gallery.memory.size()) * 4);
  state.SetItemsProcessed(state.iterations() * int64_t(gallery.count));
}

inline void plainRead(benchmark::State& state, const Gallery& gallery) {
  for (auto _ : state)
    for (size_t at = 0; at < gallery.memory.size(); at += 1 << 14)
      benchmark::DoNotOptimize(kvc_wordSum(
          &gallery.memory[at], int32_t(std::min<size_t>(1 << 14, gallery.memory.size() - at))));
  finish(state, gallery);
}

inline void compare(benchmark::State& state, const Gallery& gallery, const kvc_Relator& relator) {
  // at(1) is the end of the first copy, so the probe is one template in memory of its own.
  const std::vector<uint32_t> probe(gallery.at(0), gallery.at(1));
  const int32_t words = int32_t(gallery.words);
  for (auto _ : state)
    for (size_t i = 0; i < gallery.count; ++i)
      benchmark::DoNotOptimize(relator.relateMem(probe.data(), words, gallery.at(i), words));
  finish(state, gallery);
}
