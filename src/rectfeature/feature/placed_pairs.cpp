// Neighbouring windows have their corners side by side in the integral image, so one vector load
// serves several of them. That pays even when only some of these windows were asked for.
#include "rectfeature/feature/placed_pairs.h"

#include <algorithm>
#include <bit>

#include "kernel/runtime/wide.h"

namespace {

constexpr int32_t widestVector = krt_Lanes<krt_AVX2>::count;
constexpr int32_t longestRun = 512;
constexpr int32_t largestMeanStep = 3;  // Windows that lie farther apart are faster one by one.

template <class L>
KRT_INLINE typename L::Ints meansOf(const krf_PlacedRect& rect, const uint32_t* window) {
  using Bits = typename L::Bits;
  const Bits sums =
      krt_load<Bits>(window + rect.corners[0]) - krt_load<Bits>(window + rect.corners[1]) -
      krt_load<Bits>(window + rect.corners[2]) + krt_load<Bits>(window + rect.corners[3]);
  return typename L::Ints(sums * rect.areaReciprocal >> 24);
}

// For `count` neighbouring windows, which are at least a vector's worth.
template <class L>
KRT_INLINE void sumVotesOfRun(std::span<const krf_PlacedPair> pairs, const uint32_t* window,
                              int32_t count, float* sums) {
  using Ints = typename L::Ints;
  for (int32_t next = 0; next < count; next += L::count) {
    const int32_t x = std::min(next, count - L::count);  // The last vector overlaps the one before.
    typename L::Floats sum = {};
    for (const krf_PlacedPair& pair : pairs) {
      const Ints first = meansOf<L>(pair.first, window + x);
      const Ints second = meansOf<L>(pair.second, window + x);
      sum += typename L::Floats(((first < second) & std::bit_cast<int32_t>(pair.votes[0])) |
                                ((first > second) & std::bit_cast<int32_t>(pair.votes[2])));
    }
    krt_store(sums + x, sum);
  }
}

}  // namespace

void krf_sumVotes(std::span<const krf_PlacedPair> pairs, const uint32_t* window,
                  std::span<const int32_t> xs, float* sums) {
  const int32_t count = int32_t(xs.size());
  const int32_t run = xs.empty() ? 0 : xs.back() - xs.front() + 1;
  if (run < widestVector || run > std::min(largestMeanStep * count, longestRun)) {
    std::fill_n(sums, count, 0.0f);
    for (const krf_PlacedPair& pair : pairs)
      for (int32_t i = 0; i < count; ++i) sums[i] += pair.vote(window + xs[i]);
    return;
  }
  float runSums[longestRun];
  krt_wide<krt_SSE42, krt_AVX2>([=, out = &runSums[0]]<class L>(L) {
    sumVotesOfRun<L>(pairs, window + xs.front(), run, out);
  });
  for (int32_t i = 0; i < count; ++i) sums[i] = runSums[xs[i] - xs.front()];
}
