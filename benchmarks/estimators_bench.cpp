// Networks and support vector machines, beside the plain loop that adds up the same sums one after
// the other.
#include <benchmark/benchmark.h>

#include <random>

#include "kernel/basic/dot_product.h"
#include "neuralnet/fast_mlp_net.h"
#include "neuralnet/mlp_net.h"
#include "statistics/kernels.h"
#include "statistics/svm.h"

namespace {

kts_FloatVec randomVec(int32_t size) {
  // The generator lives on between calls, so each call draws new numbers. Seeded anew in each
  // call, the input would equal the first row of weights, and all support vectors would be the
  // same.
  static std::mt19937 random(1);
  std::normal_distribution<float> normal;
  kts_FloatVec vec(size);
  for (float& v : vec) v = normal(random);
  return vec;
}

// 100 sums of 400 products in each of the three.
constexpr int32_t vectors = 100;
// Each iteration counts as 100 x 400 = 40,000 products, in all three cases.
constexpr int32_t dimension = 400;

void countProducts(benchmark::State& state) {
  state.SetItemsProcessed(state.iterations() * vectors * dimension);
}

void plainLoop(benchmark::State& state) {
  const kts_FloatVec input = randomVec(dimension);
  // The weights of all sums lie in one block; those of sum i start at i * 400.
  const kts_FloatVec weights = randomVec(vectors * dimension);
  for (auto _ : state)
    for (int32_t i = 0; i < vectors; ++i)
      benchmark::DoNotOptimize(
          kbs_dotProductFloat(input.data(), &weights[i * dimension], dimension));
  countProducts(state);
}
BENCHMARK(plainLoop);

template <class Net>
void network(benchmark::State& state) {
  knn_MlpNet source;
  source.setInputSize(dimension);
  source.addLayer().setNodeCount(vectors);
  // The output node sums the 100 results of the first layer. countProducts() leaves these few
  // products out.
  source.addLayer().setNodeCount(1);
  Net net;
  // Both kinds of net are filled from an ordinary knn_MlpNet, so the two cases start from the same
  // layers and differ only in how Net computes them.
  net.copy(source);
  const kts_FloatVec input = randomVec(dimension);
  for (auto _ : state) benchmark::DoNotOptimize(net.firstOutput(input));
  countProducts(state);
}
BENCHMARK(network<knn_MlpNet>);
BENCHMARK(network<knn_FastMlpNet>);

template <class Kernel>
void supportVectorMachine(benchmark::State& state) {
  kst_SVM machine;
  machine.vecArr.setSize(vectors);
  for (kts_FloatVec& vec : machine.vecArr) vec = randomVec(dimension);
  // One coefficient for each of the vectors above; the two sizes must stay equal.
  machine.cffArr = randomVec(vectors);
  machine.kernelRef.setClone(Kernel());
  const kts_FloatVec input = randomVec(dimension);
  for (auto _ : state) benchmark::DoNotOptimize(machine.map(input));
  countProducts(state);
}
BENCHMARK(supportVectorMachine<kst_IdentityKernel>);
BENCHMARK(supportVectorMachine<kst_GaussianKernel>);

}  // namespace
