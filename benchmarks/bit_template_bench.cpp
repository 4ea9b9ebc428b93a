// Comparing templates of bits, and templates made of templates.
//
// `bit_vectors`: `bytes_per_second` of the comparison is to be held against that of the plain read
// of the same gallery, which is larger than the caches. The argument is the bits of a vector.
// `composite`: fused and twin comparisons beside the two comparisons of their parts.
// `block_search`: places tried per second, beside a loop that cuts out and counts each candidate.
#include <benchmark/benchmark.h>

#include <random>

#include "cue/bits/bit_distance.h"
#include "cue/bits/bit_img_cue.h"
#include "cue/bits/bit_vec_arr_cue.h"
#include "cue/compact/compact_cue.h"
#include "cue/compact/compact_relator.h"
#include "cue/composite/fused_cue.h"
#include "cue/composite/fused_relator.h"
#include "cue/composite/twin_cue.h"
#include "cue/composite/twin_relators.h"
#include "cue/float_cue.h"
#include "gallery.h"
#include "vector_level.h"

namespace {

qfh_BitVecArrCue bitVectors(int32_t bits) {
  std::mt19937 random(1);
  qfh_BitVecArrCue cue;
  cue.size = 32;
  cue.subSize = bits;
  cue.blockSize = qfh_wordsForBits(bits);
  cue.fermiFactor = 1;
  cue.wgtArr.setSize(cue.size);
  cue.wgtArr.fill(1.0f / 32);
  cue.data.setSize(cue.size * cue.blockSize);
  for (int32_t& word : cue.data) word = int32_t(random());
  return cue;
}

void bit_vectors(benchmark::State& state, bool read) {
  const Gallery gallery(bitVectors(int32_t(state.range(0))));
  read ? plainRead(state, gallery) : compare(state, gallery, qfh_BitVecArrCueRelator());
}
BENCHMARK_CAPTURE(bit_vectors, plain_read, true)->Arg(512)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(bit_vectors, compare, false)
    ->Arg(64)
    ->Arg(128)
    ->Arg(200)
    ->Arg(512)
    ->Arg(2048)
    ->Unit(benchmark::kMillisecond);

enum Composite { PARTS, FUSED, TWIN };

void composite(benchmark::State& state, Composite kind) {
  kvc_FloatCue features;
  features.vec.setSize(512);
  features.vec.fill(0.01f);
  kvc_CompactCue compact;
  compact.set(features, 8);
  qfh_TwinCue twinCue;
  qfr_FusedCue fusedCue;
  fusedCue.cueArr.appendEmpty() = twinCue.first = kbs_ObjectRef(compact);
  fusedCue.cueArr.appendEmpty() = twinCue.second = kbs_ObjectRef(bitVectors(256));
  qfh_TwinRelator twin;
  qfr_FusedRelator fused;
  fused.relatorArr.appendEmpty() = twin.firstRelator = kbs_ObjectRef(kvc_CompactCueRelator());
  fused.relatorArr.appendEmpty() = twin.secondRelator = kbs_ObjectRef(qfh_BitVecArrCueRelator());
  fused.weightArr.append(1).append(1);
  twin.fusion = {0, 1, 0, 1, 0, 1, 0, 0, 1, 1, 1, 1};  // always compares both halves

  if (kind == TWIN) return compare(state, Gallery(twinCue), twin);
  const Gallery gallery(fusedCue);
  if (kind == FUSED) return compare(state, gallery, fused);

  const auto& first = twin.firstRelator.as<kvc_Relator>();
  const auto& second = twin.secondRelator.as<kvc_Relator>();
  const int32_t firstWords = compact.memSize();
  const int32_t secondWords = fusedCue.part(1).memSize();
  const uint32_t* probe = gallery.at(0) + qfr_FusedCue::headerWords;
  for (auto _ : state) {
    for (size_t i = 0; i < gallery.count; ++i) {
      const uint32_t* parts = gallery.at(i) + qfr_FusedCue::headerWords;
      benchmark::DoNotOptimize(first.relateMem(probe, firstWords, parts, firstWords));
      benchmark::DoNotOptimize(
          second.relateMem(probe + firstWords, secondWords, parts + firstWords, secondWords));
    }
  }
  finish(state, gallery);
}
BENCHMARK_CAPTURE(composite, parts, PARTS)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(composite, fused, FUSED)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(composite, twin, TWIN)->Unit(benchmark::kMillisecond);

// The argument is the highest level of vector code.
void block_search(benchmark::State& state, bool plain) {
  constexpr int32_t window = 96;
  std::mt19937 random(2);
  qfh_BitImgCue cue;
  cue.image.setSize(8, 256);
  std::generate_n(cue.image.data(), cue.image.size(), [&] { return int32_t(random()); });
  uint32_t block[32];
  cue.extractBlock32(200, 200, block);
  const AtVectorLevel level(state, state.range(0));
  int32_t x, y;
  for (auto _ : state) {
    if (plain) {
      for (int32_t i = 0; i < window * window; ++i)
        benchmark::DoNotOptimize(cue.blockDistance32(i % window, i / window, block));
    } else {
      benchmark::DoNotOptimize(cue.searchBlock32(0, 0, window, window, block, &x, &y));
    }
  }
  state.SetItemsProcessed(state.iterations() * window * window);
}
BENCHMARK_CAPTURE(block_search, one_by_one, true)->Arg(krt_processorLevel());
BENCHMARK_CAPTURE(block_search, side_by_side, false)
    ->Arg(krt_BASE_LEVEL)
    ->Arg(krt_AVX2)
    ->Arg(krt_AVX512);

}  // namespace
