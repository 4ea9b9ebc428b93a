// Each rate stands beside a yardstick of the same run: a plain loop, or a plain read of the bytes.
#include <benchmark/benchmark.h>

#include <cstring>
#include <random>
#include <vector>

#include "kernel/basic/dot_product.h"
#include "tensor/compact_vec.h"
#include "tensor/float_mat.h"

namespace {

// The fixed seed makes each call of the same size return the same values, so runs can be compared,
// and a and b in the two product benchmarks are equal matrices.
kts_FloatMat randomMat(int32_t width, int32_t height) {
  std::mt19937 random(1);
  std::normal_distribution<float> normal;
  kts_FloatMat mat(width, height);
  for (kts_FloatVec& row : mat)
    for (float& v : row) v = normal(random);
  return mat;
}

// 512 x 512 matrix product.
void productPlainLoops(benchmark::State& state) {
  const int32_t n = 512;
  const kts_FloatMat a = randomMat(n, n), b = randomMat(n, n);
  kts_FloatMat c(n, n);
  for (auto _ : state) {
    for (int32_t i = 0; i < n; ++i)
      for (int32_t j = 0; j < n; ++j) {
        float sum = 0;
        // k walks along a row of a but down a column of b, so each step reads from another row of
        // b.
        for (int32_t k = 0; k < n; ++k) sum += a[i][k] * b[k][j];
        c[i][j] = sum;
      }
    benchmark::DoNotOptimize(c[0].data());
  }
}
BENCHMARK(productPlainLoops)->Unit(benchmark::kMillisecond);

void product(benchmark::State& state) {
  const kts_FloatMat a = randomMat(512, 512), b = randomMat(512, 512);
  // Each pass makes a new result, so its construction is timed too, while productPlainLoops writes
  // into one c made before the loop.
  for (auto _ : state) benchmark::DoNotOptimize((a * b)[0].data());
}
BENCHMARK(product)->Unit(benchmark::kMillisecond);

// A projection from 2000 to 512 values.
void mapPlainSums(benchmark::State& state) {
  const kts_FloatMat mat = randomMat(2000, 512);
  // A row of the matrix serves as input because its length, 2000, is the width that each dot
  // product needs.
  const kts_FloatVec x = mat[0];
  kts_FloatVec out(mat.height());
  for (auto _ : state) {
    for (int32_t i = 0; i < mat.height(); ++i)
      out[i] = kbs_dotProductFloat(mat[i].data(), x.data(), x.size());
    benchmark::DoNotOptimize(out.data());
  }
}
BENCHMARK(mapPlainSums)->Unit(benchmark::kMicrosecond);

void map(benchmark::State& state) {
  const kts_FloatMat mat = randomMat(2000, 512);
  const kts_FloatVec x = mat[0];
  // It starts empty and is kept from pass to pass, so only the first pass can meet it without its
  // size.
  kts_FloatVec out;
  for (auto _ : state) {
    mat.map(x, out);
    benchmark::DoNotOptimize(out.data());
  }
}
BENCHMARK(map)->Unit(benchmark::kMicrosecond);

// Templates of 2000 values, half a gigabyte of them at 8 bits.
std::vector<kts_CompactVec> gallery(int32_t bits) {
  const kts_CompactVec vec(randomMat(2000, 1)[0], bits);
  return std::vector<kts_CompactVec>(size_t(1) << 18, vec);
}

void countBytes(benchmark::State& state, const std::vector<kts_CompactVec>& vecs) {
  // The array's elements count as two bytes each. The casts keep the product in 64 bits: five
  // passes over 524 million bytes already exceed 32 bits. One vector's size stands for the others
  // because gallery() fills the vector with copies.
  state.SetBytesProcessed(int64_t(state.iterations()) * int64_t(vecs.size()) *
                          vecs[0].dataArr().size() * 2);
}

void galleryPlainRead(benchmark::State& state) {
  const auto vecs = gallery(int32_t(state.range(0)));
  for (auto _ : state) {
    uint64_t sum = 0;
    for (const kts_CompactVec& vec : vecs) {
      const char* bytes = reinterpret_cast<const char*>(vec.dataArr().data());
      // Whole words only: 2004 bytes would give 250 sums and leave the last 4 bytes unread. The
      // memcpy makes the read valid at any alignment.
      for (int32_t i = 0; i + 8 <= vec.dataArr().size() * 2; i += 8) {
        uint64_t word;
        std::memcpy(&word, bytes + i, 8);
        sum += word;
      }
    }
    benchmark::DoNotOptimize(sum);
  }
  // Called after the loop, when the number of iterations is final.
  countBytes(state, vecs);
}
BENCHMARK(galleryPlainRead)->Arg(8)->Unit(benchmark::kMillisecond);

void galleryDot(benchmark::State& state) {
  const auto vecs = gallery(int32_t(state.range(0)));
  const kts_CompactVec probe = vecs[0];
  for (auto _ : state) {
    float best = 0;
    // Taking the maximum makes each product count towards the result. It starts at 0, so negative
    // products leave no trace.
    for (const kts_CompactVec& vec : vecs) best = std::max(best, probe.dot(vec));
    benchmark::DoNotOptimize(best);
  }
  countBytes(state, vecs);
}
BENCHMARK(galleryDot)->Arg(8)->Arg(6)->Arg(4)->Arg(16)->Unit(benchmark::kMillisecond);

}  // namespace
