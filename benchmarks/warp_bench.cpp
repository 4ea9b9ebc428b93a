// Resampling positions through a warp over 68 landmarks: a whole patch by rows, beside the same
// patch point by point and a copy of the positions.
#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "geometry/rbf_map2d.h"

namespace {

constexpr int32_t side = 128;

kge_RBFMap2D warp(int32_t nodes) {
  kge_Cluster2D source;
  kge_Cluster2D destination;
  for (int32_t i = 0; i < nodes; ++i) {
    // 37 and 53 are odd and side is a power of two, so the first 128 nodes differ in both
    // coordinates. Node 4 lies at (20, 84) and goes to (24, 80).
    source.append({float(i * 37 % side), float(i * 53 % side)});
    destination.append({float(i * 37 % side + i % 5), float(i * 53 % side - i % 7)});
  }
  kge_RBFMap2D map;
  map.setAltType(kts_RIGID_MIRROR);
  map.setSrcCluster(source, true);
  map.setDstCluster(destination, true);
  map.init();
  return map;
}

void finish(benchmark::State& state, const std::vector<kts_Float2DVec>& patch) {
  benchmark::DoNotOptimize(patch.data());
  // An item is one position, 16384 a pass, so rows, points and copy report comparable rates.
  state.SetItemsProcessed(state.iterations() * side * side);
}

void rows(benchmark::State& state) {
  const kge_RBFMap2D map = warp(68);
  std::vector<kts_Float2DVec> patch(side * side);
  for (auto _ : state)
    for (int32_t y = 0; y < side; ++y) map.mapRow(y, side, &patch[size_t(y * side)]);
  finish(state, patch);
}
BENCHMARK(rows);

void points(benchmark::State& state) {
  const kge_RBFMap2D map = warp(68);
  std::vector<kts_Float2DVec> patch(side * side);
  // This visits the same positions in the same order as rows: i = 300 is x = 44, y = 2.
  for (auto _ : state)
    for (int32_t i = 0; i < side * side; ++i)
      map.map({float(i % side), float(i / side)}, patch[size_t(i)]);
  finish(state, patch);
}
BENCHMARK(points);

void copy(benchmark::State& state) {
  const std::vector<kts_Float2DVec> source(side * side);
  std::vector<kts_Float2DVec> patch(side * side);
  for (auto _ : state) {
    // The cast to void* tells the compiler that the bytewise copy over a class type is intended.
    std::memcpy(static_cast<void*>(patch.data()), source.data(), patch.size() * sizeof patch[0]);
    benchmark::ClobberMemory();
  }
  finish(state, patch);
}
BENCHMARK(copy);

void init(benchmark::State& state) {
  const kge_RBFMap2D map = warp(68);
  // Only init is repeated; the clusters stay as warp() set them.
  for (auto _ : state) map.init();
}
BENCHMARK(init);

}  // namespace
