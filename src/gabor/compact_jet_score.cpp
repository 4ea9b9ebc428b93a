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

namespace {

// Arithmetic shift of lanes that are kept unsigned, since their products may wrap.
template <class L>
KRT_INLINE typename L::Bits shift(typename L::Bits value, int32_t by) {
  return typename L::Bits(typename L::Ints(value) >> by);
}

template <class L, int32_t from, size_t... i>
KRT_INLINE typename L::Bits interleave(typename L::Bits a, typename L::Bits b,
                                       std::index_sequence<i...>) {
  return __builtin_shufflevector(a, b, int(i % 2 * L::count + i / 2 + from)...);
}

// Transposes a square of lanes. Interleaving the first half of all values with the second rotates
// the bits of each value's index by one, so after log2(n) steps row and column are swapped.
template <class L>
KRT_INLINE void transpose(typename L::Bits (&rows)[L::count]) {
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

// Calls take(j, vector) for each coefficient j of up to L::count jets, with one jet in each lane.
// Lanes without a jet repeat the first.
template <class L, class Take>
KRT_INLINE void sideBySide(const char* jets, int32_t count, int32_t blockSize, const Take& take) {
  using Bits = typename L::Bits;
  constexpr int32_t n = L::count;
  const auto jet = [&](int32_t lane) {
    return jets + (lane < count ? int64_t(lane) * blockSize * 4 : 0);
  };
  if (blockSize < n) {
    for (int32_t j = 0; j < blockSize; ++j) {
      uint32_t lanes[n];
      for (int32_t lane = 0; lane < n; ++lane) std::memcpy(&lanes[lane], jet(lane) + 4 * j, 4);
      take(j, krt_load<Bits>(lanes));
    }
    return;
  }
  for (int32_t j = 0; j < blockSize; j += n) {
    const int32_t from = std::min(j, blockSize - n);  // the last group may overlap the one before
    Bits rows[n];
#pragma GCC unroll 16
    for (int32_t lane = 0; lane < n; ++lane) rows[lane] = krt_load<Bits>(jet(lane) + 4 * from);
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

// Prefetches the next `lanes` jets. The hardware cannot predict the order in which they are read.
KRT_INLINE void prefetchNext(const Group& group, int32_t lanes) {
  const int64_t jetBytes = int64_t(group.levels) * group.directions * 4;
  const int64_t end = std::min(2 * lanes, group.count) * jetBytes;
  for (int64_t at = lanes * jetBytes; at < end; at += 64) __builtin_prefetch(group.jets + at);
}

template <class L>
struct Displacement {
  typename L::Bits x = {}, y = {};

  // The phase shift k . d, in radians with 16 fraction bits. The y axes of k and d are opposed.
  KRT_INLINE typename L::Bits shiftOf(uint32_t kx, uint32_t ky) const {
    return shift<L>(kx * x - ky * y, 6);
  }
};

// The measured phase difference, which is in the high half, minus the predicted one.
template <class L>
KRT_INLINE typename L::Bits phaseError(typename L::Bits difference, typename L::Bits predicted) {
  return shift<L>(difference - (shift<L>(predicted * 163u, 10) << 16), 16);
}

// The equations for the displacement, as in jet_similarity.cpp.
template <class L>
struct Equations {
  using Bits = typename L::Bits;
  using Ints = typename L::Ints;
  Bits xx = {}, xy = {}, yy = {}, xu = {}, yu = {};

  KRT_INLINE void add(Bits product, Bits phase, uint32_t kx, uint32_t ky) {
    const Bits weight = shift<L>(product + 8192u, 14);
    const Bits wx = shift<L>(kx * weight, 14);
    const Bits wy = shift<L>(-ky * weight, 14);
    xu += shift<L>(phase * wx, 2);
    yu += shift<L>(phase * wy, 2);
    xx += shift<L>(kx * wx, 2);
    xy += shift<L>(-ky * wx, 2);
    yy += shift<L>(-ky * wy, 2);
  }

  KRT_INLINE void solve(int32_t scale, Displacement<L>& disp) const {
    const Bits a = shift<L>(xx, scale), b = shift<L>(xy, scale), c = shift<L>(yy, scale);
    const Bits u = shift<L>(xu, scale), v = shift<L>(yu, scale);
    const Bits det = shift<L>(a * c - b * b, 6);
    const Bits solvable = Bits(det != 0u);
    // Lanes have no integer division. A double quotient is exact enough to truncate to the same.
    const auto divisors =
        __builtin_convertvector(Ints(det | (~solvable & 1u)), typename L::Doubles);
    const Bits quotient = Bits(__builtin_convertvector(1073741824.0 / divisors, Ints));
    const Bits x = shift<L>(shift<L>(c * u - b * v, 10) * quotient, 16);
    const Bits y = shift<L>(shift<L>(v * a - b * u, 10) * quotient, 16);
    disp.x = (x & solvable) | (disp.x & ~solvable);
    disp.y = (y & solvable) | (disp.y & ~solvable);
  }
};

// `rows` are the coefficients of the probe, `rowStep` words apart; `work` has room for two
// registers for each of them. Gives a score for each lane.
template <class L>
KRT_INLINE typename L::Floats compare(const Group& group, const uint32_t* rows, int32_t rowStep,
                                      const int16_t* waves, uint32_t* work) {
  using Bits = typename L::Bits;
  constexpr int32_t n = L::count;
  const int32_t blockSize = group.levels * group.directions;
  sideBySide<L>(group.jets, group.count, blockSize, [&](int32_t j, Bits b) KRT_INLINE_LAMBDA {
    const Bits a = krt_load<Bits>(rows + int64_t(j) * rowStep);
    const Bits product = shift<L>(a << 16, 16) * shift<L>(b << 16, 16);
    const Bits difference = (a & 0xFFFF0000u) - (b & 0xFFFF0000u);
    krt_store(work + int64_t(2 * j) * n, product);
    krt_store(work + int64_t(2 * j + 1) * n, difference);
  });
  const auto product = [&](int32_t j)
                           KRT_INLINE_LAMBDA { return krt_load<Bits>(work + int64_t(2 * j) * n); };
  const auto difference = [&](int32_t j) KRT_INLINE_LAMBDA {
    return krt_load<Bits>(work + int64_t(2 * j + 1) * n);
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
  return __builtin_convertvector(typename L::Ints(sum), typename L::Floats) * 0x1p-22f;
}

}  // namespace

uint32_t* kgc_CompactScorer::column(int32_t jet) {
  // Not taken from `words`, since callers go on into the next Line.
  return reinterpret_cast<uint32_t*>(rows_.data() + jet / jetsPerLine * probe_.blockSize()) +
         jet % jetsPerLine;
}

void kgc_CompactScorer::setProbe(const kgc_CompactJets& probe) {
  probe_ = probe;
  probe_.coeffs = nullptr;
  const int32_t blockSize = probe.blockSize();
  const int32_t lines = (probe.cues + jetsPerLine - 1) / jetsPerLine;
  scores_.setSize(lines * jetsPerLine);
  magnitudes_.setSize(probe.cues * blockSize);
  if (magnitudes_.size() == 0) return;
  std::memcpy(magnitudes_.data(), probe.coeffs, size_t(magnitudes_.size()) * 4);
  for (uint32_t& coeff : magnitudes_) coeff &= 0xFFFFu;

  if (rows_.size() < lines * blockSize) rows_.setSize(lines * blockSize);
  if (work_.size() < 2 * blockSize) work_.setSize(2 * blockSize);
  krt_wide<krt_AVX2, krt_AVX512>([=, this]<class L>(L) {
    for (int32_t first = 0; first < probe.cues; first += L::count) {
      const char* jets = static_cast<const char*>(probe.coeffs) + int64_t(first) * blockSize * 4;
      uint32_t* rows = column(first);
      sideBySide<L>(jets, probe.cues - first, blockSize,
                    [=](int32_t j, typename L::Bits coeffs)
                        KRT_INLINE_LAMBDA { krt_store(rows + int64_t(j) * jetsPerLine, coeffs); });
    }
  });
}

const float* kgc_CompactScorer::phaseScores(const void* coeffs, const int16_t* waves) {
  const int32_t blockSize = probe_.blockSize();
  if (blockSize < 2) {  // too few coefficients to estimate a displacement
    scores_.fill(0);
    return scores_.data();
  }
  krt_wide<krt_SSE42, krt_AVX2, krt_AVX512>([=, this]<class L>(L) {
    for (int32_t first = 0; first < probe_.cues; first += L::count) {
      const Group group = {static_cast<const char*>(coeffs) + int64_t(first) * blockSize * 4,
                           probe_.cues - first, probe_.levels, probe_.directions};
      prefetchNext(group, L::count);
      krt_store(&scores_[first],
                compare<L>(group, column(first), jetsPerLine, waves, work_.data()->words));
    }
  });
  return scores_.data();
}

KRT_INLINE static void sumProducts(const uint32_t* magnitudes, const void* coeffs,
                                   int32_t blockSize, int32_t cues, float* scores) {
  using Short [[gnu::may_alias]] = int16_t;
  const auto* a = reinterpret_cast<const Short*>(magnitudes);
  const auto* b = static_cast<const Short*>(coeffs);
  for (int32_t i = 0; i < cues; ++i) {
    uint32_t sum = 0;
    // The probe's phases are 0, so a plain dot product of all 16-bit values leaves them out.
    for (int32_t j = 0; j < 2 * blockSize; ++j) sum += uint32_t(int32_t(a[j]) * b[j]);
    scores[i] = float(int32_t(sum + 32) >> 6) * 0x1p-22f;
    a += 2 * blockSize;
    b += 2 * blockSize;
  }
}

const float* kgc_CompactScorer::magnitudeScores(const void* coeffs) {
  krt_wide([&] {
    sumProducts(magnitudes_.data(), coeffs, probe_.blockSize(), probe_.cues, scores_.data());
  });
  return scores_.data();
}
