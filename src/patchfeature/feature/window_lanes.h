// Judging a run of neighbouring windows at once, one in each lane. A corner of a rectangle is then
// a single load, and every lane still does its float operations in the order of the plain loop.
#pragma once

#include "kernel/runtime/wide.h"
#include "patchfeature/feature/rect_cascade.h"

template <class L>
struct qpf_WindowRun {
  using Bits = typename L::Bits;
  using Ints = typename L::Ints;
  using Floats = typename L::Floats;

  const uint32_t* window;  // of the first lane
  Floats invDevs;
  Floats activities;
  Ints alive;  // all bits are set in the lanes that are still undecided

  KRT_INLINE Bits rectSums(int32_t upperLeft, int32_t upperRight, int32_t lowerLeft,
                           int32_t lowerRight) const {
    return krt_load<Bits>(window + upperLeft) - krt_load<Bits>(window + upperRight) -
           krt_load<Bits>(window + lowerLeft) + krt_load<Bits>(window + lowerRight);
  }

  // Decides the lanes that fail a stage. False when none is left.
  KRT_INLINE bool reject(const Ints& failed, int32_t stage) {
    activities = (failed & alive) != 0 ? Floats{} + qpf_rejectedAt(stage) : activities;
    alive &= ~failed;
    const auto pairs = krt_Vector<uint64_t, L::count / 2>(alive);
    uint64_t any = 0;
    for (int32_t i = 0; i < L::count / 2; ++i) any |= pairs[i];
    return any != 0;
  }
  KRT_INLINE void accept(const Floats& results) { activities = alive != 0 ? results : activities; }

  // The low 16 bits of krt_roundToInt32, with their sign.
  KRT_INLINE static Ints roundedToWords(const Floats& values) {
    constexpr float onlyIntegersFrom = 8388608.0f;
    const Ints signs = Ints(values) & INT32_MIN;
    const Floats sizes = Floats(Ints(values) ^ signs);
    const Floats shift =
        Floats((Ints(Floats{} + onlyIntegersFrom) & (sizes < onlyIntegersFrom)) | signs);
    const Floats rounded = Floats(Ints((values + shift) - shift) & (sizes < 2147483648.0f));
    return Ints(Bits(__builtin_convertvector(rounded, Ints)) << 16) >> 16;
  }

  // The entries of a table; bins beyond its ends take the first or the last.
  template <class Vector, class Entry>
  KRT_INLINE static Vector lookUp(const Entry* table, int32_t tableSize, Ints bins) {
    const Ints last = Ints{} + (tableSize - 1);
    bins = bins > last ? last : bins;
    bins = bins < 0 ? Ints{} : bins;
    if constexpr (L::count == 8)
      return Vector{table[bins[0]], table[bins[1]], table[bins[2]], table[bins[3]],
                    table[bins[4]], table[bins[5]], table[bins[6]], table[bins[7]]};
    else
      return Vector{table[bins[0]], table[bins[1]], table[bins[2]], table[bins[3]]};
  }
};

// A row must hold the widest run.
inline constexpr int32_t qpf_MIN_WINDOWS_FOR_LANES = 8;

// Calls judge(qpf_WindowRun&) for runs that cover all windows to be judged. The last run may
// overlap the one before it, so that no lane lies outside the row.
template <class Judge>
void qpf_judgeInLanes(const qpf_WindowRow& row, float* activities, const Judge& judge) {
  krt_wide<krt_SSE42, krt_AVX2>([=]<class L>(L) KRT_INLINE_LAMBDA {
    using Floats = typename L::Floats;
    for (int32_t next = 0; next < row.count;) {
      if (row.invDevs[next] == 0) {
        ++next;
        continue;
      }
      const int32_t start = next + L::count <= row.count ? next : row.count - L::count;
      const auto invDevs = krt_load<Floats>(row.invDevs + start);
      qpf_WindowRun<L> run{row.first + start, invDevs, krt_load<Floats>(activities + start),
                           invDevs != 0};
      judge(run);
      krt_store(activities + start, run.activities);
      next = start + L::count;
    }
  });
}
