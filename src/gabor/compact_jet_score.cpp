// The displacement estimate of jet_similarity.cpp in integers. Every quantity has a fixed number of
// fraction bits: magnitudes 14, wave vectors and phase errors in radians 12, displacements 10.
// Phases count 65536 to a turn, so that they wrap by themselves. 163 / 1024 is about 1 / (2 pi) and
// 3217 / 512 about 2 pi; they convert between the two. Products wrap at 32 bits.
//
// All jets take the same steps, so several of them lie side by side in a vector, one to a lane.
#include "gabor/compact_jet_score.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "kernel/runtime/wide.h"

#pragma GCC diagnostic ignored "-Wpsabi"  // no vector leaves this file

namespace {

#define INLINE [[gnu::always_inline]] inline

struct Lanes4 {
  static constexpr int32_t count = 4;
  using Bits [[gnu::vector_size(16)]] = uint32_t;
  using Ints [[gnu::vector_size(16)]] = int32_t;
  using Doubles [[gnu::vector_size(32)]] = double;
  using Placed [[gnu::vector_size(16), gnu::aligned(2), gnu::may_alias]] = uint32_t;
};
struct Lanes8 {
  static constexpr int32_t count = 8;
  using Bits [[gnu::vector_size(32)]] = uint32_t;
  using Ints [[gnu::vector_size(32)]] = int32_t;
  using Doubles [[gnu::vector_size(64)]] = double;
  using Placed [[gnu::vector_size(32), gnu::aligned(2), gnu::may_alias]] = uint32_t;
};
struct Lanes16 {
  static constexpr int32_t count = 16;
  using Bits [[gnu::vector_size(64)]] = uint32_t;
  using Ints [[gnu::vector_size(64)]] = int32_t;
  using Doubles [[gnu::vector_size(128)]] = double;
  using Placed [[gnu::vector_size(64), gnu::aligned(2), gnu::may_alias]] = uint32_t;
};

template <class L>
INLINE typename L::Bits load(const void* from) {
  return *static_cast<const typename L::Placed*>(from);
}

// Arithmetic shift of lanes that are kept unsigned, since their products may wrap.
template <class L>
INLINE typename L::Bits shift(typename L::Bits value, int32_t by) {
  return typename L::Bits(typename L::Ints(value) >> by);
}

template <class L, int32_t from, size_t... i>
INLINE typename L::Bits interleave(typename L::Bits a, typename L::Bits b,
                                   std::index_sequence<i...>) {
  return __builtin_shufflevector(a, b, int(i % 2 * L::count + i / 2 + from)...);
}

// Turns rows into columns. Interleaving the two halves of all values rotates the bits of their
// places by one; after as many steps as a row has bits, row and column have changed places.
template <class L>
INLINE void transpose(typename L::Bits (&rows)[L::count]) {
  constexpr int32_t n = L::count;
  constexpr auto lanes = std::make_index_sequence<n>();
#pragma GCC unroll 4
  for (int32_t step = 1; step < n; step *= 2) {
    typename L::Bits next[n];
#pragma GCC unroll 8
    for (int32_t i = 0; i < n / 2; ++i) {
      next[2 * i] = interleave<L, 0>(rows[i], rows[i + n / 2], lanes);
      next[2 * i + 1] = interleave<L, n / 2>(rows[i], rows[i + n / 2], lanes);
    }
#pragma GCC unroll 16
    for (int32_t i = 0; i < n; ++i) rows[i] = next[i];
  }
}

// Hands out the coefficients of up to L::count jets, one after the other, with a jet in each lane.
// Missing jets repeat the first.
template <class L, class Take>
INLINE void sideBySide(const char* jets, int32_t count, int32_t blockSize, const Take& take) {
  constexpr int32_t n = L::count;
  const auto jet = [&](int32_t lane) {
    return jets + (lane < count ? int64_t(lane) * blockSize * 4 : 0);
  };
  if (blockSize < n) {
    for (int32_t j = 0; j < blockSize; ++j) {
      uint32_t lanes[n];
      for (int32_t lane = 0; lane < n; ++lane) std::memcpy(&lanes[lane], jet(lane) + 4 * j, 4);
      take(j, load<L>(lanes));
    }
    return;
  }
  for (int32_t j = 0; j < blockSize; j += n) {
    const int32_t from = std::min(j, blockSize - n);  // the last ones may come twice
    typename L::Bits rows[n];
#pragma GCC unroll 16
    for (int32_t lane = 0; lane < n; ++lane) rows[lane] = load<L>(jet(lane) + 4 * from);
    transpose<L>(rows);
#pragma GCC unroll 16
    for (int32_t k = 0; k < n; ++k) take(from + k, rows[k]);
  }
}

struct Group {
  const char* jets;
  int32_t count;
  int32_t levels;
  int32_t directions;
};

template <class L>
INLINE void arrange(const Group& group, uint32_t* rows) {
  sideBySide<L>(
      group.jets, group.count, group.levels * group.directions,
      [&](int32_t j, typename L::Bits coeffs) __attribute__((always_inline)) {
        std::memcpy(rows + int64_t(j) * L::count, &coeffs, sizeof coeffs);
      });
}

template <class L>
struct Displacement {
  typename L::Bits x = {}, y = {};

  // What it adds to a phase, in radians with 16 fraction bits.
  INLINE typename L::Bits shiftOf(uint32_t kx, uint32_t ky) const {
    return shift<L>(kx * x - ky * y, 6);
  }
};

// The phase difference, given in the high half, less the predicted one.
template <class L>
INLINE typename L::Bits phaseError(typename L::Bits difference, typename L::Bits predicted) {
  return shift<L>(difference - (shift<L>(predicted * 163u, 10) << 16), 16);
}

// The equations for the displacement, as in jet_similarity.cpp.
template <class L>
struct Equations {
  using Bits = typename L::Bits;
  using Ints = typename L::Ints;
  Bits xx = {}, xy = {}, yy = {}, xu = {}, yu = {};

  INLINE void add(Bits product, Bits phase, uint32_t kx, uint32_t ky) {
    const Bits weight = shift<L>(product + 8192u, 14);
    const Bits wx = shift<L>(kx * weight, 14);
    const Bits wy = shift<L>(-ky * weight, 14);
    xu += shift<L>(phase * wx, 2);
    yu += shift<L>(phase * wy, 2);
    xx += shift<L>(kx * wx, 2);
    xy += shift<L>(-ky * wx, 2);
    yy += shift<L>(-ky * wy, 2);
  }

  INLINE void solve(int32_t scale, Displacement<L>& disp) const {
    const Bits a = shift<L>(xx, scale), b = shift<L>(xy, scale), c = shift<L>(yy, scale);
    const Bits u = shift<L>(xu, scale), v = shift<L>(yu, scale);
    const Bits det = shift<L>(a * c - b * b, 6);
    const Bits solvable = Bits(det != 0u);
    // A double holds the quotient well enough to cut it off right.
    const auto divisors =
        __builtin_convertvector(Ints(det | (~solvable & 1u)), typename L::Doubles);
    const Bits quotient = Bits(__builtin_convertvector(1073741824.0 / divisors, Ints));
    const Bits x = shift<L>(shift<L>(c * u - b * v, 10) * quotient, 16);
    const Bits y = shift<L>(shift<L>(v * a - b * u, 10) * quotient, 16);
    disp.x = (x & solvable) | (disp.x & ~solvable);
    disp.y = (y & solvable) | (disp.y & ~solvable);
  }
};

// `rows` are those of the probe; `work` has room for twice as many. One sum for each lane, 2^22
// for 1.
template <class L>
INLINE void compare(const Group& group, const uint32_t* rows, const int16_t* waves, uint32_t* work,
                    int32_t* sums) {
  using Bits = typename L::Bits;
  constexpr int32_t n = L::count;
  const int32_t blockSize = group.levels * group.directions;
  sideBySide<L>(
      group.jets, group.count, blockSize, [&](int32_t j, Bits b) __attribute__((always_inline)) {
        const Bits a = load<L>(rows + int64_t(j) * n);
        const Bits product = shift<L>(a << 16, 16) * shift<L>(b << 16, 16);
        const Bits difference = (a & 0xFFFF0000u) - (b & 0xFFFF0000u);
        std::memcpy(work + int64_t(2 * j) * n, &product, sizeof product);
        std::memcpy(work + int64_t(2 * j + 1) * n, &difference, sizeof difference);
      });
  const auto product = [&](int32_t j) __attribute__((always_inline)) {
    return load<L>(work + int64_t(2 * j) * n);
  };
  const auto difference = [&](int32_t j) __attribute__((always_inline)) {
    return load<L>(work + int64_t(2 * j + 1) * n);
  };

  Displacement<L> disp;
  Equations<L> equations;
  int32_t j = blockSize - 1;
  for (int32_t left = group.levels; left > 0; --left) {
    for (const int32_t next = j - group.directions; j > next; --j) {
      const uint32_t kx = uint32_t(int32_t(waves[2 * j])), ky = uint32_t(int32_t(waves[2 * j + 1]));
      const Bits predicted = disp.shiftOf(kx, ky);
      const Bits error = phaseError<L>(difference(j), predicted);
      const Bits phase = shift<L>(shift<L>(error * 3217u, 9) + predicted, 4);
      equations.add(product(j), phase, kx, ky);
    }
    equations.solve(std::max(0, 10 - left / 2), disp);
  }

  Bits sum = {};
  for (j = 0; j < blockSize; ++j) {
    const uint32_t kx = uint32_t(int32_t(waves[2 * j])), ky = uint32_t(int32_t(waves[2 * j + 1]));
    const Bits error = phaseError<L>(difference(j), disp.shiftOf(kx, ky));
    const Bits theta = shift<L>(error * 3217u, 13);
    const Bits cosine = shift<L>((1u << 24) - shift<L>(theta * theta, 1), 11);
    sum += shift<L>(cosine * shift<L>(product(j), 16) + 4u, 3);
  }
  std::memcpy(sums, &sum, sizeof sum);
}

struct Functions {
  int32_t lanes;
  void (*arrange)(const Group& group, uint32_t* rows);
  void (*compare)(const Group& group, const uint32_t* rows, const int16_t* waves, uint32_t* work,
                  int32_t* sums);
};

#define FUNCTIONS(Lanes, target)                                                                  \
  target void arrange##Lanes(const Group& group, uint32_t* rows) { arrange<Lanes>(group, rows); } \
  target void compare##Lanes(const Group& group, const uint32_t* rows, const int16_t* waves,      \
                             uint32_t* work, int32_t* sums) {                                     \
    compare<Lanes>(group, rows, waves, work, sums);                                               \
  }                                                                                               \
  constexpr Functions functions##Lanes = {Lanes::count, arrange##Lanes, compare##Lanes};

FUNCTIONS(Lanes4, )
#if defined(__x86_64__)
FUNCTIONS(Lanes8, [[gnu::target("avx2")]])
FUNCTIONS(Lanes16, [[gnu::target("avx512f")]])
#endif

const Functions& functions([[maybe_unused]] int32_t mostLanes) {
#if defined(__x86_64__)
  if (mostLanes >= 16 && __builtin_cpu_supports("avx512f")) return functionsLanes16;
  if (mostLanes >= 8 && __builtin_cpu_supports("avx2")) return functionsLanes8;
#endif
  return functionsLanes4;
}

}  // namespace

uint32_t* kgc_CompactScorer::room(krt_TmplArr<Line>& lines, int64_t words) {
  const int64_t count = (words + 15) / 16;
  krt_require(count <= INT32_MAX);
  if (lines.size() < count) lines.setSize(int32_t(count));
  return lines.data() ? lines.data()->words : nullptr;
}

void kgc_CompactScorer::setProbe(const kgc_CompactJets& probe) {
  probe_ = probe;
  const int32_t blockSize = probe.blockSize();
  magnitudes_.setSize(probe.cues * blockSize);
  if (magnitudes_.size() > 0)
    std::memcpy(magnitudes_.data(), probe.coeffs, size_t(magnitudes_.size()) * 4);
  const Functions& use = functions(mostLanes_);
  const int32_t groups = (probe.cues + use.lanes - 1) / use.lanes;
  const int64_t groupWords = int64_t(blockSize) * use.lanes;
  uint32_t* rows = room(rows_, groups * groupWords);
  room(work_, 2 * groupWords);
  for (int32_t i = 0; i < groups; ++i) {
    const int32_t first = i * use.lanes;
    use.arrange({reinterpret_cast<const char*>(magnitudes_.data() + int64_t(first) * blockSize),
                 probe.cues - first, probe.levels, probe.directions},
                rows + i * groupWords);
  }
  for (uint32_t& coeff : magnitudes_) coeff &= 0xFFFFu;
  probe_.coeffs = nullptr;
  scores_.setSize(groups * use.lanes);
}

const float* kgc_CompactScorer::phaseScores(const void* coeffs, const int16_t* waves) {
  const Functions& use = functions(mostLanes_);
  const int32_t blockSize = probe_.blockSize();
  if (blockSize < 2 || probe_.cues == 0) {  // too few to tell a displacement
    scores_.fill(0);
    return scores_.data();
  }
  const int64_t groupWords = int64_t(blockSize) * use.lanes;
  const uint32_t* rows = rows_.data()->words;
  const char* jets = static_cast<const char*>(coeffs);
  for (int32_t first = 0; first < probe_.cues; first += use.lanes) {
    int32_t sums[16];
    use.compare({jets, probe_.cues - first, probe_.levels, probe_.directions}, rows, waves,
                work_.data()->words, sums);
    for (int32_t lane = 0; lane < use.lanes; ++lane)
      scores_[first + lane] = float(sums[lane]) * 0x1p-22f;
    rows += groupWords;
    jets += groupWords * 4;
  }
  return scores_.data();
}

KRT_WIDE static void sumProducts(const uint32_t* magnitudes, const void* coeffs, int32_t blockSize,
                                 int32_t cues, float* scores) {
  using Short [[gnu::may_alias]] = int16_t;
  const auto* a = reinterpret_cast<const Short*>(magnitudes);
  const auto* b = static_cast<const Short*>(coeffs);
  for (int32_t i = 0; i < cues; ++i) {
    uint32_t sum = 0;
    // The phases are multiplied by 0: so all values are taken as they lie.
    for (int32_t j = 0; j < 2 * blockSize; ++j) sum += uint32_t(int32_t(a[j]) * b[j]);
    scores[i] = float(int32_t(sum + 32) >> 6) * 0x1p-22f;
    a += 2 * blockSize;
    b += 2 * blockSize;
  }
}

const float* kgc_CompactScorer::magnitudeScores(const void* coeffs) {
  sumProducts(magnitudes_.data(), coeffs, probe_.blockSize(), probe_.cues, scores_.data());
  return scores_.data();
}
