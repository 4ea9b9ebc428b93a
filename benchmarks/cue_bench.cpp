// Comparing one template with a gallery larger than the caches, beside a plain read of the same
// memory. `bytes_per_second` of the comparisons is to be held against that of the read.
//
// What limits them: the compact comparison with 8 or 16 bits does so little for each byte that the
// memory sets its pace; narrower codes have to be taken apart first. The quantised comparison turns
// each pair of codes, two to a byte, into a float product and adds it in double: that arithmetic
// sets its pace, and wider vectors help (AVX-512 twice as much as AVX2). Words with one weight,
// "merged", need one product for eight codes. Where the weights lie so far apart that the order of
// the additions shows, each addition waits for the last ("in order").
#include <benchmark/benchmark.h>

#include <random>
#include <string>
#include <vector>

#include "cue/compact/compact_cue.h"
#include "cue/compact/compact_relator.h"
#include "cue/float_cue.h"
#include "cue/quantised/quantised_correlation.h"
#include "cue/quantised/quantised_cue.h"
#include "cue/quantised/quantised_relator.h"
#include "gallery.h"
#include "kernel/basic/object_set.h"
#include "kernel/basic/string.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/mem_out_stream.h"
#include "vector_level.h"

namespace {

constexpr int32_t codes = 512;

void compact(benchmark::State& state, bool read) {
  std::mt19937 random(1);
  kvc_FloatCue source;
  source.vec.setSize(codes);
  for (float& value : source.vec) value = float(int32_t(random())) * 0x1p-31f;
  kvc_CompactCue cue;
  cue.set(source, int32_t(state.range(0)));
  const Gallery gallery(cue);
  if (read)
    plainRead(state, gallery);
  else
    compare(state, gallery, kvc_CompactCueRelator());
}
BENCHMARK_CAPTURE(compact, plain_read, true)->Arg(8)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(compact, compare, false)
    ->Arg(8)
    ->Arg(4)
    ->Arg(6)
    ->Arg(16)
    ->Unit(benchmark::kMillisecond);

enum Quantised { READ, ANY_ORDER, IN_ORDER, MERGED };

// A relator as it comes from a model file.
void readRelator(qqc_Relator& relator, Quantised kind) {
  std::mt19937 random(2);
  kbs_FloatArr weights(codes);
  for (float& weight : weights) weight = 0.1f + float(random()) * 0x1p-32f;
  if (kind == IN_ORDER) weights[0] = 1e-12f;
  kbs_ObjectSet data;
  data.set(0, weights);
  data.set(1, kbs_IntObj(4));
  ksm_MemOutStream out(ksm_TEXT);
  kbs_ObjectRef(data).write(out);
  const std::string text =
      "qqc_Relator 1.02 data = " +
      std::string(reinterpret_cast<const char*>(out.data()), size_t(out.size())) +
      "trm thr arr = kbs_FloatArr size = 0 (  ) unbias exp = 1 group fraction = " +
      (kind == MERGED ? "0.75" : "0") +
      " apply internal delta = false sim factor = 1e-5 sim delta = 0 logistic map = true "
      "image stamp factor = 1 image stamp thr = 1 cue format id = -1 ";
  relator.readFromString(text.c_str());
}

void quantised(benchmark::State& state, Quantised kind) {
  std::mt19937 random(3);
  qqc_Cue cue;
  cue.bits = 4;
  cue.packSize = 8;
  cue.setSize(codes);
  for (int32_t& word : cue.data) word = int32_t(random());
  const Gallery gallery(cue);
  if (kind == READ) return plainRead(state, gallery);
  qqc_Relator relator;
  readRelator(relator, kind);
  const AtVectorLevel level(state, state.range(0));
  compare(state, gallery, relator);
}
BENCHMARK_CAPTURE(quantised, plain_read, READ)->Unit(benchmark::kMillisecond);
void levels(benchmark::internal::Benchmark* cases) {
  cases->ArgName("level")
      ->ArgsProduct({{krt_BASE_LEVEL, krt_AVX2, krt_AVX512}})
      ->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(quantised, compare, ANY_ORDER)->Apply(levels);
BENCHMARK_CAPTURE(quantised, compare_three_quarters_merged, MERGED)->Apply(levels);
BENCHMARK_CAPTURE(quantised, compare_in_order, IN_ORDER)
    ->Arg(krt_BASE_LEVEL)
    ->Unit(benchmark::kMillisecond);

}  // namespace
