// What vector types cannot say, for the bodies of krt_wide. Unless it says otherwise, an operation
// exists from krt_SSSE3 to krt_AVX2, so call it under `if constexpr`. L is the body's krt_Lanes.
//
// A register consists of "parts" of 16 bytes, one or two. Shuffling and packing never leave a part.
#pragma once

#include "kernel/runtime/lane_instructions.h"

template <class L>
using krt_Bytes = krt_Vector<uint8_t, 4 * L::count>;
template <class L>
using krt_Shorts = krt_Vector<int16_t, 2 * L::count>;
template <class L>
using krt_ShortBits = krt_Vector<uint16_t, 2 * L::count>;  // these may wrap around
template <class L>
constexpr int32_t krt_partCount = L::count / 4;

template <class L>
using krt_InstructionsOf = krt_Instructions<4 * L::count>;

// At every level: the vector whose lane i holds i.
template <class Vector>
KRT_INLINE Vector krt_laneNumbers() {
  Vector numbers = {};
  for (uint8_t i = 0; i < sizeof numbers / sizeof numbers[0]; ++i) numbers[i] = i;
  return numbers;
}

// Runs an instruction on a register that holds `first` at the start and the result at the end.
template <class L, class Result, auto instruction, class First, class... Others>
KRT_INLINE Result krt_apply(const First& first, const Others&... others) {
  auto result = typename krt_InstructionsOf<L>::Register(first);
  instruction(result, others...);
  return Result(result);
}
template <class L, class Result, auto instruction, class First, class Second>
KRT_INLINE Result krt_combine(const First& first, const Second& second) {
  return krt_apply<L, Result, instruction>(first, typename krt_InstructionsOf<L>::Register(second));
}
template <class L, class Result, auto instruction, class... Arguments>
KRT_INLINE Result krt_fetch(const Arguments&... arguments) {
  return krt_apply<L, Result, instruction>(Result(), arguments...);
}

// ---- Memory -------------------------------------------------------------------------------------

// 16 bytes for each part. With one part the second address is not used.
template <class L>
KRT_INLINE krt_Bytes<L> krt_loadParts(const void* first, const void* second) {
  return krt_fetch<L, krt_Bytes<L>, krt_InstructionsOf<L>::loadParts>(first, second);
}
template <class L>
KRT_INLINE void krt_storeParts(void* first, void* second, const krt_Bytes<L>& bytes) {
  using Instructions = krt_InstructionsOf<L>;
  Instructions::storeParts(typename Instructions::Register(bytes), first, second);
}
// The same 16 bytes for all parts.
template <class L>
KRT_INLINE krt_Bytes<L> krt_loadRepeated(const void* from) {
  return krt_fetch<L, krt_Bytes<L>, krt_InstructionsOf<L>::loadRepeated>(from);
}

// One byte in memory for each lane of 16 bits. Storing clamps to [0, 255].
template <class L>
KRT_INLINE krt_Shorts<L> krt_loadWidened(const uint8_t* from) {
  return krt_fetch<L, krt_Shorts<L>, krt_InstructionsOf<L>::loadWidened>(from);
}
template <class L>
KRT_INLINE void krt_storeNarrowed(uint8_t* to, const krt_Shorts<L>& values) {
  using Instructions = krt_InstructionsOf<L>;
  Instructions::storeNarrowed(typename Instructions::Register(values), to);
}

// Two or four bytes from each of the offsets.
template <class L>
KRT_INLINE krt_Bytes<L> krt_gatherShorts(const uint8_t* from, const int32_t* offsets) {
  return krt_fetch<L, krt_Bytes<L>, krt_InstructionsOf<L>::gatherShorts>(from, offsets);
}
template <class L>
KRT_INLINE krt_Bytes<L> krt_gatherWords(const uint8_t* from, const int32_t* offsets) {
  return krt_fetch<L, krt_Bytes<L>, krt_InstructionsOf<L>::gatherWords>(from, offsets);
}

// At every level: reads no more than `count` words, and fills the other lanes with 0.
template <class L>
KRT_INLINE typename L::Bits krt_loadUpTo(const void* from, int32_t count) {
  using Bits = typename L::Bits;
  if (count >= L::count) return krt_load<Bits>(from);  // masked loads are not prefetched
  if constexpr (L::level >= krt_AVX2) {
    return krt_fetch<L, Bits, krt_InstructionsOf<L>::loadFirstWords>(from, count);
  } else {
    const auto word = [=](int32_t i) {
      return i < count ? krt_load<uint32_t>(static_cast<const char*>(from) + 4 * i) : 0;
    };
    return Bits{word(0), word(1), word(2), 0};
  }
}

// ---- Moving lanes -------------------------------------------------------------------------------

// Byte i becomes the one that places[i] names in its part, or 0 for krt_NO_BYTE.
constexpr uint8_t krt_NO_BYTE = 0x80;
template <class L>
KRT_INLINE krt_Bytes<L> krt_shuffleBytes(const krt_Bytes<L>& bytes, const krt_Bytes<L>& places) {
  return krt_combine<L, krt_Bytes<L>, krt_InstructionsOf<L>::shuffleBytes>(bytes, places);
}

// Places for krt_shuffleBytes that are the same in every part: place(i) for its byte i.
struct krt_ByteOrder {
  template <class Place>
  constexpr explicit krt_ByteOrder(const Place& place) {
    for (int32_t i = 0; i < 16; ++i) places[i] = uint8_t(place(i));
  }
  uint8_t places[16] = {};
};
template <class L>
KRT_INLINE krt_Bytes<L> krt_shuffleBytes(const krt_Bytes<L>& bytes, const krt_ByteOrder& order) {
  return krt_shuffleBytes<L>(bytes, krt_loadRepeated<L>(order.places));
}

// Lane i becomes the word (krt_AVX2 only) or the byte (krt_AVX512 only) that places[i] names in the
// whole register.
template <class L>
KRT_INLINE typename L::Bits krt_pickWords(const typename L::Bits& words,
                                          const typename L::Bits& places) {
  return krt_combine<L, typename L::Bits, krt_InstructionsOf<L>::pickWords>(words, places);
}
template <class L>
KRT_INLINE typename L::Ints krt_pickBytes(const krt_Bytes<L>& bytes,
                                          const typename L::Ints& places) {
  return krt_combine<L, typename L::Ints, krt_InstructionsOf<L>::pickBytes>(bytes, places);
}

// Each part receives the lanes of a's part, then those of b's, clamped to half their width.
template <class L>
KRT_INLINE krt_Shorts<L> krt_packToShorts(const typename L::Ints& a, const typename L::Ints& b) {
  return krt_combine<L, krt_Shorts<L>, krt_InstructionsOf<L>::packToShorts>(a, b);
}
template <class L>
KRT_INLINE krt_Bytes<L> krt_packToBytes(const krt_Shorts<L>& a, const krt_Shorts<L>& b) {
  return krt_combine<L, krt_Bytes<L>, krt_InstructionsOf<L>::packToBytes>(a, b);
}

// ---- Arithmetic ---------------------------------------------------------------------------------

// At every level: the sum of all lanes, in no particular order.
template <class Vector>
KRT_INLINE auto krt_sumOfLanes(const Vector& lanes) {
  using Lane = std::decay_t<decltype(lanes[0])>;
  constexpr int32_t count = sizeof(Vector) / sizeof(Lane);
  if constexpr (count == 2) {
    return lanes[0] + lanes[1];
  } else {
    using Half = krt_Vector<Lane, count / 2>;
    return krt_sumOfLanes(krt_load<Half>(&lanes) +
                          krt_load<Half>(reinterpret_cast<const Half*>(&lanes) + 1));
  }
}

// At every level: the signed values in the lower and the upper 16 bits of each lane.
template <class Ints>
KRT_INLINE Ints krt_lowerHalves(const Ints& lanes) {
  return Ints(krt_Vector<uint32_t, sizeof(Ints) / 4>(lanes) << 16) >> 16;
}
template <class Ints>
KRT_INLINE Ints krt_upperHalves(const Ints& lanes) {
  return lanes >> 16;
}

// (a + b + 1) >> 1
template <class L>
KRT_INLINE krt_Bytes<L> krt_meanOfBytes(const krt_Bytes<L>& a, const krt_Bytes<L>& b) {
  return krt_combine<L, krt_Bytes<L>, krt_InstructionsOf<L>::meanOfBytes>(a, b);
}
// (a * b) >> 16
template <class L>
KRT_INLINE krt_Shorts<L> krt_highProduct(const krt_Shorts<L>& a, const krt_Shorts<L>& b) {
  return krt_combine<L, krt_Shorts<L>, krt_InstructionsOf<L>::highProduct>(a, b);
}
// (a * b + 16384) >> 15
template <class L>
KRT_INLINE krt_Shorts<L> krt_roundedProduct(const krt_Shorts<L>& a, const krt_Shorts<L>& b) {
  return krt_combine<L, krt_Shorts<L>, krt_InstructionsOf<L>::roundedProduct>(a, b);
}

// Each lane of the result has two values and two signed factors in its halves, and becomes the sum
// of the two products.
template <class L>
KRT_INLINE krt_Shorts<L> krt_addByteProducts(const krt_Bytes<L>& values,
                                             const krt_Shorts<L>& factors) {
  return krt_combine<L, krt_Shorts<L>, krt_InstructionsOf<L>::addByteProducts>(values, factors);
}
template <class L>
KRT_INLINE typename L::Ints krt_addShortProducts(const krt_Shorts<L>& values, int16_t lowFactor,
                                                 int16_t highFactor) {
  const auto factors = typename L::Bits() + (uint16_t(lowFactor) | uint32_t(highFactor) << 16);
  return krt_combine<L, typename L::Ints, krt_InstructionsOf<L>::addShortProducts>(values, factors);
}
