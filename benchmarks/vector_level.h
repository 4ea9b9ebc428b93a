// Runs a benchmark with the vector code of a smaller processor:
//
//   void scan(benchmark::State& state) {
//     const AtVectorLevel level(state, state.range(0));
//     for (auto _ : state) ...
//   }
//   BENCHMARK(scan)->ArgName("level")->ArgsProduct({vectorLevels});
#pragma once

#include <benchmark/benchmark.h>

#include <vector>

#include "kernel/runtime/wide.h"

inline const std::vector<int64_t> vectorLevels = {krt_BASE_LEVEL, krt_SSSE3, krt_SSE42, krt_AVX2,
                                                  krt_AVX512};

// Lowers the level while it lives. A level that this processor lacks skips the benchmark.
class AtVectorLevel {
 public:
  AtVectorLevel(benchmark::State& state, int64_t level) {
    static constexpr const char* names[] = {"base", "SSSE3", "SSE4.2", "AVX2", "AVX-512"};
    state.SetLabel(names[level]);
    if (level > krt_processorLevel())
      state.SkipWithError("not on this processor");
    else
      krt_vectorLevel = krt_VectorLevel(level);
  }
  ~AtVectorLevel() { krt_vectorLevel = krt_processorLevel(); }
};
