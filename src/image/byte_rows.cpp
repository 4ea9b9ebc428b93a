#include "image/byte_rows.h"

#include "kernel/runtime/lane_ops.h"

namespace {

template <int32_t channels>
KRT_INLINE void halveChannels(const uint8_t* __restrict in, uint8_t* __restrict out,
                              int32_t count) {
  for (int32_t i = 0; i < count; ++i)
    for (int32_t c = 0; c < channels; ++c) {
      const int64_t at = int64_t(2 * channels) * i + c;
      out[int64_t(channels) * i + c] = kim_ByteScaling::half(in[at], in[at + channels]);
    }
}

// Compilers vectorise three channels badly. Here the row is averaged with itself shifted by one
// pixel, and every second result is kept, which gives three pixels in each 16-byte part of a
// register. It reads up to 1 byte and writes up to 7 bytes beyond them. Returns the number of
// pixels done.
template <class L>
KRT_INLINE int32_t halveRGB(const uint8_t* in, uint8_t* out, int32_t count) {
  constexpr krt_ByteOrder everySecond([](int32_t i) { return i < 9 ? i / 3 * 6 + i % 3 : 0; });
  constexpr int32_t step = 3 * krt_partCount<L>;
  int32_t done = 0;
  for (; done + step + 3 <= count; done += step, in += 6 * step, out += 3 * step) {
    const auto means =
        krt_meanOfBytes<L>(krt_loadParts<L>(in, in + 18), krt_loadParts<L>(in + 3, in + 21));
    krt_storeParts<L>(out, out + 9, krt_shuffleBytes<L>(means, everySecond));
  }
  return done;
}

// Interpolates a row of bytes at the positions of a kim_AxisTable.
template <int32_t channels>
struct ColumnMixer {
  // For RGB each of the two weighted pixels is truncated to an integer; for grey and chroma only
  // the final result is.
  static constexpr bool cutsProducts = channels == 3;
  // How many bytes of the row are loaded at once.
  template <class L>
  static constexpr int32_t reach = L::level == krt_AVX512 ? 64 : 16;

  ColumnMixer(const uint8_t* rowA, int32_t rowBytesA, const kim_AxisTable& columns)
      : row(rowA),
        rowBytes(rowBytesA),
        size(columns.size),
        next(columns.next),
        firsts(columns.first.data()),
        weights(columns.weight.data()),
        starts(columns.start.data()),
        shuffles(columns.shuffle.data()) {}

  void mixOneByOne(float* __restrict out) const {
    for (int32_t i = 0; i < size; ++i) {
      const float a = float(row[firsts[i]]) * (1 - weights[i]);
      const float b = float(row[firsts[i] + next]) * weights[i];
      out[i] = cutsProducts ? float(int32_t(a) + int32_t(b)) : a + b;
    }
  }

  // Loads the left and the right source byte of the table entries from i on, one entry per lane.
  template <class L, class Ints = typename L::Ints>
  KRT_INLINE void fetch(uint32_t i, Ints& left, Ints& right) const {
    if constexpr (L::level == krt_AVX512) {
      // Entry i may be a pixel's last channel while later entries read earlier channels of the same
      // pixel, so the load starts that much earlier.
      const int32_t start = std::clamp(firsts[i] - (channels - 1), 0, rowBytes - reach<L>);
      const auto bytes = krt_load<krt_Bytes<L>>(row + start);
      const Ints places = krt_load<Ints>(firsts + i) - start;
      left = krt_pickBytes<L>(bytes, places);
      right = krt_pickBytes<L>(bytes, places + next);
    } else {
      constexpr int32_t group = kim_AxisTable::groupSize(channels);
      const int32_t* start = starts + i / group;
      const auto bytes = L::count > group ? krt_loadParts<L>(row + start[0], row + start[1])
                                          : krt_loadRepeated<L>(row + start[0]);
      const Ints pairs = Ints(krt_shuffleBytes<L>(bytes, krt_load<krt_Bytes<L>>(shuffles + i)));
      left = pairs & 0xFFFF;
      right = pairs >> 16;
    }
  }

  template <class L>
  KRT_INLINE void mixInLanes(float* out) const {
    using Ints = typename L::Ints;
    using Floats = typename L::Floats;
#pragma GCC unroll 2
    for (int32_t i = 0; i < size; i += L::count) {
      Ints left, right;
      fetch<L>(uint32_t(i), left, right);
      const Floats weight = krt_load<Floats>(weights + i);
      const Floats a = __builtin_convertvector(left, Floats) * (1.0f - weight);
      const Floats b = __builtin_convertvector(right, Floats) * weight;
      const Ints cut = __builtin_convertvector(a, Ints) + __builtin_convertvector(b, Ints);
      krt_store(out + i, cutsProducts ? __builtin_convertvector(cut, Floats) : a + b);
    }
  }

  const uint8_t* row;
  int32_t rowBytes;
  int32_t size;
  int32_t next;
  const int32_t* firsts;
  const float* weights;
  const int32_t* starts;
  const uint32_t* shuffles;
};

// Returns the number of bytes written. Less than one register of them is left for the caller.
template <class L>
KRT_INLINE int32_t mixRowsInLanes(const float* a, const float* b, float weightA, float weightB,
                                  uint8_t* out, int32_t count) {
  using Ints = typename L::Ints;
  using Floats = typename L::Floats;
  constexpr int32_t n = L::count;
  const auto mixed = [=](int32_t i) KRT_INLINE_LAMBDA {
    const Floats sum = krt_load<Floats>(a + i) * weightA + krt_load<Floats>(b + i) * weightB;
    return __builtin_convertvector(sum, Ints);
  };
  int32_t i = 0;
  for (; i + 4 * n <= count; i += 4 * n) {
    Ints bytes = Ints(krt_packToBytes<L>(krt_packToShorts<L>(mixed(i), mixed(i + n)),
                                         krt_packToShorts<L>(mixed(i + 2 * n), mixed(i + 3 * n))));
    if constexpr (krt_partCount<L> == 2)
      bytes = __builtin_shufflevector(bytes, bytes, 0, 4, 1, 5, 2, 6, 3, 7);
    krt_store(out + i, bytes);
  }
  return i;
}

}  // namespace

template <int32_t channels>
void kim_halveByteColumns(const uint8_t* in, uint8_t* out, int32_t count) {
  krt_wide<krt_SSSE3, krt_AVX2>([=]<class L>(L) {
    int64_t done = 0;
    if constexpr (channels == 3 && L::level >= krt_SSSE3) done = halveRGB<L>(in, out, count);
    halveChannels<channels>(in + 2 * channels * done, out + channels * done, int32_t(count - done));
  });
}
template void kim_halveByteColumns<1>(const uint8_t*, uint8_t*, int32_t);
template void kim_halveByteColumns<2>(const uint8_t*, uint8_t*, int32_t);
template void kim_halveByteColumns<3>(const uint8_t*, uint8_t*, int32_t);

template <int32_t channels>
void kim_mixByteColumns(const uint8_t* row, int32_t rowBytes, const kim_AxisTable& columns,
                        float* out) {
  using Mixer = ColumnMixer<channels>;
  krt_wide<krt_SSSE3, krt_AVX2, krt_AVX512>([=, &columns]<class L>(L) {
    const Mixer mixer(row, rowBytes, columns);
    if constexpr (L::level >= krt_SSSE3) {
      using Narrow = krt_Lanes<std::min(L::level, krt_AVX2)>;
      if (rowBytes >= Mixer::template reach<L>) return mixer.template mixInLanes<L>(out);
      if (rowBytes >= Mixer::template reach<Narrow>) return mixer.template mixInLanes<Narrow>(out);
    }
    mixer.mixOneByOne(out);
  });
}
template void kim_mixByteColumns<1>(const uint8_t*, int32_t, const kim_AxisTable&, float*);
template void kim_mixByteColumns<2>(const uint8_t*, int32_t, const kim_AxisTable&, float*);
template void kim_mixByteColumns<3>(const uint8_t*, int32_t, const kim_AxisTable&, float*);

void kim_ByteScaling::mixRows(const float* a, const float* b, float weightA, float weightB,
                              uint8_t* out, int32_t count) {
  krt_wide<krt_SSSE3, krt_AVX2, krt_AVX512>([=]<class L>(L) {
    int32_t i = 0;
    // With 512 bits the compiler vectorises the plain loop well by itself.
    if constexpr (L::level == krt_SSSE3 || L::level == krt_AVX2)
      i = mixRowsInLanes<L>(a, b, weightA, weightB, out, count);
    for (; i < count; ++i) out[i] = finish(a[i], b[i], weightA, weightB);
  });
}
