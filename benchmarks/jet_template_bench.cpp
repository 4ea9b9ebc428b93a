// Comparing one template of jets with a gallery larger than the caches, beside a plain read of the
// same memory. `bytes_per_second` of the comparisons is to be held against that of the read.
//
// A template has 40 coefficients at each of 68 landmarks. Comparing phases takes some sixty steps
// for each coefficient; comparing magnitudes is one product, and the memory sets the pace. Reduced
// templates have to be unpacked first, but there are more of them in the same memory.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "cue/template_form.h"
#include "gabor/compact_jet_array.h"
#include "gabor/compact_jet_relator.h"
#include "gabor/jet_array.h"
#include "gabor/reduced_jet_array.h"
#include "kernel/basic/string.h"

namespace {

constexpr size_t galleryBytes = size_t(1) << 28;

// 0 abs bits: compact templates.
std::vector<uint32_t> makeTemplate(uint32_t seed, int32_t absBits, int32_t phsBits) {
  std::mt19937 random(seed);
  kgc_GaborParam bank;
  bank.init(5, 8, 1.4, 0.8333, 4.63, 6.0);
  kgc_APhHomCueArr jets;
  jets.setSize(68, bank);
  for (int32_t i = 0; i < jets.size(); ++i)
    for (int32_t j = 0; j < jets.cueLength(); ++j)
      jets.row(i)[j] = {float(random() % 1000), kbs_Phase(uint16_t(random()))};

  kgc_APhCompactCueArr compact;
  kgc_APhReducedCueArr reduced;
  kvc_Cue* cue = &compact;
  if (absBits > 0) {
    reduced.readFromString(
        ("kgc_APhReducedCueArr kgc_APhReducedCueArr version = 1.00 abs bits = " +
         std::to_string(absBits) + " phs bits = " + std::to_string(phsBits) +
         " levels = 0 directions = 0 maximum = 0 factor = 0 sigma = 0 cues = 0 precision = 0 "
         "data = kbs_IntArr size = 0 (  )")
            .c_str());
    cue = &reduced;
  }
  cue->copy(jets);
  std::vector<uint32_t> form(size_t(cue->memSize()));
  cue->memWrite(form.data(), int32_t(form.size()));
  return form;
}

enum Work { READ, PHASES, MAGNITUDES };

void jets(benchmark::State& state, Work work, int32_t absBits, int32_t phsBits) {
  const std::vector<uint32_t> probe = makeTemplate(1, absBits, phsBits);
  const size_t words = probe.size();
  const size_t count = galleryBytes / 4 / words;
  std::vector<uint32_t> gallery;
  for (uint32_t i = 0; i < 100; ++i) {
    const auto form = makeTemplate(i + 2, absBits, phsBits);
    gallery.insert(gallery.end(), form.begin(), form.end());
  }
  gallery.resize(count * words);
  for (size_t i = 100 * words; i < gallery.size(); ++i) gallery[i] = gallery[i - 100 * words];

  kgc_APhCompactCueArrRelator relator;
  relator.useDispSim = work == PHASES;
  for (auto _ : state)
    for (size_t i = 0; i < count; ++i) {
      const uint32_t* form = &gallery[i * words];
      if (work == READ)
        benchmark::DoNotOptimize(kvc_wordSum(form, int32_t(words)));
      else
        benchmark::DoNotOptimize(
            relator.relateMem(probe.data(), int32_t(words), form, int32_t(words)));
    }
  state.SetBytesProcessed(state.iterations() * int64_t(gallery.size()) * 4);
  state.SetItemsProcessed(state.iterations() * int64_t(count));
}
BENCHMARK_CAPTURE(jets, plain_read, READ, 0, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(jets, phases, PHASES, 0, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(jets, magnitudes, MAGNITUDES, 0, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(jets, reduced_plain_read, READ, 8, 8)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(jets, reduced_phases, PHASES, 8, 8)->Unit(benchmark::kMillisecond);

}  // namespace
