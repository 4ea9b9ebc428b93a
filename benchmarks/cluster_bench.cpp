// What searching and clustering cost beside the comparisons that they are made of: each case prints
// its rate in comparisons a second, and the bare comparisons of the same templates come first.
//
// Clustering keeps 16 bytes for each pair that is alike. When all templates show one person, the
// first use of that memory shows beside the comparisons.
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "cue/cluster/sow_grow_clusterer.h"
#include "cue/compact/compact_cue.h"
#include "cue/float_cue.h"
#include "cue/front_relator.h"
#include "cue/search/exhaustive_searcher.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_arr.h"
#include "kernel/basic/string.h"

namespace {

// Templates of `people` persons, the same number of each.
struct Gallery {
  Gallery(size_t count, size_t people) {
    std::mt19937 random(1);
    const auto unit = [&] { return float(int32_t(random())) * 0x1p-31f; };
    constexpr int32_t size = 256;
    std::vector<std::vector<float>> faces(people, std::vector<float>(size_t(size)));
    for (auto& face : faces)
      for (float& value : face) value = unit();
    for (size_t i = 0; i < count; ++i) {
      kvc_FloatCue source;
      source.fermiCenter = 0.4f;
      source.vec.setSize(size);
      for (int32_t d = 0; d < size; ++d)
        source.vec[d] = faces[i % people][size_t(d)] + 0.5f * unit();
      source.vec.normalize();
      kvc_CompactCue cue;
      cue.set(source, 8);
      words = cue.memSize();
      memory.resize((i + 1) * size_t(words));
      cue.memWrite(&memory[i * size_t(words)], words);
    }
    for (size_t i = 0; i < count; ++i) cues.appendEmpty().object = krt_new<kvc_ExtCue>(at(i));
    front.readFromString(
        "qfr_FrontRelator 1.00 relator ref = kbs_ObjectRef to kvc_CompactCueRelator 1.00 "
        "sim map = kvc_SM_STD_FERMI_SIM clusterer ref = NULL cluster relator ref = NULL");
    relator.inner = &front;
  }
  const uint32_t* at(size_t i) const { return &memory[i * size_t(words)]; }
  float score(size_t i, size_t j) const { return front.relateMem(at(i), words, at(j), words); }

  int32_t words = 0;
  std::vector<uint32_t> memory;
  kbs_ObjectArr cues;
  qfr_FrontRelator front;
  kvc_ExtRelator relator;
};

const Gallery& searched() {
  static const Gallery gallery(200000, 50000);
  return gallery;
}

void search_bareComparisons(benchmark::State& state) {
  const Gallery& gallery = searched();
  const size_t count = size_t(gallery.cues.size());
  for (auto _ : state)
    for (size_t i = 0; i < count; ++i) benchmark::DoNotOptimize(gallery.score(0, i));
  state.SetItemsProcessed(state.iterations() * int64_t(count));
}
BENCHMARK(search_bareComparisons)->Unit(benchmark::kMillisecond);

void search(benchmark::State& state) {
  const Gallery& gallery = searched();
  qcs_Exhaustive searcher;
  searcher.assign(gallery.cues, gallery.relator);
  kbs_IntArr indices;
  kbs_FloatArr scores;
  for (auto _ : state)
    searcher.search(gallery.cues.elementAs<kvc_Cue>(0), int32_t(state.range(0)), indices, scores);
  state.SetItemsProcessed(state.iterations() * gallery.cues.size());
}
BENCHMARK(search)->ArgName("best")->Arg(10)->Arg(200000)->Unit(benchmark::kMillisecond);

void cluster_bareComparisons(benchmark::State& state) {
  const Gallery gallery(size_t(state.range(0)), size_t(state.range(1)));
  const size_t count = size_t(gallery.cues.size());
  for (auto _ : state)
    for (size_t i = 0; i < count; ++i)
      for (size_t j = i + 1; j < count; ++j) benchmark::DoNotOptimize(gallery.score(i, j));
  state.SetItemsProcessed(state.iterations() * int64_t(count * (count - 1) / 2));
}

void cluster(benchmark::State& state) {
  const Gallery gallery(size_t(state.range(0)), size_t(state.range(1)));
  qfr_SowGrowStampClusterer clusterer;
  clusterer.settings.createClustersPairsCap = -1;
  const int64_t count = gallery.cues.size();
  kbs_IntArr labels{int32_t(count)};
  int32_t clusters = 0;
  for (auto _ : state) {
    labels.fill(-1);
    clusters = clusterer.createClusters(gallery.cues, gallery.relator, labels, -1, 0);
  }
  state.counters["clusters"] = clusters;
  state.SetItemsProcessed(state.iterations() * (count * (count - 1) / 2));
}

// Few and many persons, and half and twice the size: the rate of pairs must not fall.
void sizes(benchmark::internal::Benchmark* bench) {
  bench->ArgNames({"templates", "people"})->Unit(benchmark::kMillisecond);
  for (const int64_t count : {2500, 5000, 10000})
    for (const int64_t people : {count / 2, int64_t(20), int64_t(1)}) bench->Args({count, people});
}
BENCHMARK(cluster_bareComparisons)->Apply(sizes);
BENCHMARK(cluster)->Apply(sizes);

// New faces that come to known ones are compared with those; the known ones don't meet each other.
void assign(benchmark::State& state) {
  constexpr int32_t people = 100000;
  const int32_t count = 1000000, arriving = int32_t(state.range(0));
  static const Gallery gallery(size_t(count), people);
  qfr_SowGrowClusterer clusterer;
  clusterer.settings.assignClustersPairsCap = -1;
  kbs_IntArr labels(count);
  int32_t assigned = 0;
  for (auto _ : state) {
    for (int32_t i = 0; i < count; ++i) labels[i] = i < count - arriving ? i % people : -1;
    assigned = clusterer.assignClusters(gallery.cues, gallery.relator, labels, -1);
  }
  state.counters["assigned"] = assigned;
  state.SetItemsProcessed(state.iterations() * count * arriving);
}
BENCHMARK(assign)->ArgName("new")->Arg(1)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
