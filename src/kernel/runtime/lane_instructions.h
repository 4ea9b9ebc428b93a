// The x86 instructions behind lane_ops.h, for registers of so many bytes. Each leaves its result in
// the first argument.
#pragma once

#include "kernel/runtime/wide.h"

// Defined only for the widths below and only on x86, so naming another width, or an operation that
// a width lacks, doesn't compile.
template <int32_t bytes>
struct krt_Instructions;

#if KRT_X86
#include <immintrin.h>

// One part. The functions without a KRT_FOR mark need no more than SSE2.
template <>
struct krt_Instructions<16> {
  using Register = __m128i;
  using In = const Register&;

  // Only the low four bits of a place count, so 18 picks byte 2; a place with its top bit set
  // gives 0.
  KRT_FOR_SSSE3 static void shuffleBytes(Register& a, In b) { a = _mm_shuffle_epi8(a, b); }
  // The order of arguments matters: a's bytes are unsigned, b's signed. Sums are clamped to 16
  // bits, so 255 * 127 + 255 * 127 = 64770 becomes 32767.
  KRT_FOR_SSSE3 static void addByteProducts(Register& a, In b) { a = _mm_maddubs_epi16(a, b); }
  // 16384 * 16384 gives 8192. The one product that doesn't fit is -32768 * -32768, which wraps to
  // -32768.
  KRT_FOR_SSSE3 static void roundedProduct(Register& a, In b) { a = _mm_mulhrs_epi16(a, b); }
  static void highProduct(Register& a, In b) { a = _mm_mulhi_epi16(a, b); }
  static void addShortProducts(Register& a, In b) { a = _mm_madd_epi16(a, b); }
  static void meanOfBytes(Register& a, In b) { a = _mm_avg_epu8(a, b); }
  // Signed clamping: 40000 becomes 32767.
  static void packToShorts(Register& a, In b) { a = _mm_packs_epi32(a, b); }
  // Takes signed lanes and clamps them to unsigned bytes: -5 becomes 0 and 300 becomes 255.
  static void packToBytes(Register& a, In b) { a = _mm_packus_epi16(a, b); }

  // The second address is there so that callers can treat both widths alike.
  static void loadParts(Register& a, const void* first, const void*) {
    a = krt_load<Register>(first);
  }
  static void loadRepeated(Register& a, const void* from) { a = krt_load<Register>(from); }
  static void storeParts(In a, void* first, void*) { krt_store(first, a); }
  static void loadWidened(Register& a, const void* from) {
    // Reads just 8 bytes. Interleaving them with zeros clears each upper half, so byte 200 becomes
    // 200 and not a negative value.
    a = _mm_unpacklo_epi8(_mm_loadl_epi64(static_cast<const __m128i*>(from)), Register());
  }
  static void storeNarrowed(In a, void* to) {
    // Packing a with itself only fills the upper half, which isn't stored: 8 bytes are written.
    _mm_storel_epi64(static_cast<__m128i*>(to), _mm_packus_epi16(a, a));
  }

  // One insertion after the other is faster than a gather instruction, and than what compilers make
  // of a list of eight values.
  static void gatherShorts(Register& a, const uint8_t* from, const int32_t* offsets) {
    // The offsets count bytes, not elements of two bytes.
    const auto at = [=](int32_t i) { return krt_load<uint16_t>(from + offsets[i]); };
    a = _mm_cvtsi32_si128(at(0));
    a = _mm_insert_epi16(a, at(1), 1);
    a = _mm_insert_epi16(a, at(2), 2);
    a = _mm_insert_epi16(a, at(3), 3);
    a = _mm_insert_epi16(a, at(4), 4);
    a = _mm_insert_epi16(a, at(5), 5);
    a = _mm_insert_epi16(a, at(6), 6);
    a = _mm_insert_epi16(a, at(7), 7);
  }
  static void gatherWords(Register& a, const uint8_t* from, const int32_t* offsets) {
    const auto at = [=](int32_t i) { return krt_load<int32_t>(from + offsets[i]); };
    a = _mm_setr_epi32(at(0), at(1), at(2), at(3));
  }
};

// Two parts. Shuffles and packs work on each half of 16 bytes by itself; pickWords is the one that
// moves data across the middle.
template <>
struct krt_Instructions<32> {
  using Register = __m256i;
  using In = const Register&;
  using Part = krt_Instructions<16>;

  KRT_FOR_AVX2 static void shuffleBytes(Register& a, In b) { a = _mm256_shuffle_epi8(a, b); }
  KRT_FOR_AVX2 static void addByteProducts(Register& a, In b) { a = _mm256_maddubs_epi16(a, b); }
  KRT_FOR_AVX2 static void roundedProduct(Register& a, In b) { a = _mm256_mulhrs_epi16(a, b); }
  KRT_FOR_AVX2 static void highProduct(Register& a, In b) { a = _mm256_mulhi_epi16(a, b); }
  KRT_FOR_AVX2 static void addShortProducts(Register& a, In b) { a = _mm256_madd_epi16(a, b); }
  KRT_FOR_AVX2 static void meanOfBytes(Register& a, In b) { a = _mm256_avg_epu8(a, b); }
  // The result holds a's lower half, b's lower half, a's upper half, then b's upper half, so it
  // isn't simply a followed by b. The same goes for packToBytes.
  KRT_FOR_AVX2 static void packToShorts(Register& a, In b) { a = _mm256_packs_epi32(a, b); }
  KRT_FOR_AVX2 static void packToBytes(Register& a, In b) { a = _mm256_packus_epi16(a, b); }
  // The low three bits of each place count, so 9 picks word 1.
  KRT_FOR_AVX2 static void pickWords(Register& a, In b) { a = _mm256_permutevar8x32_epi32(a, b); }

  KRT_FOR_AVX2 static void loadParts(Register& a, const void* first, const void* second) {
    a = _mm256_setr_m128i(krt_load<__m128i>(first), krt_load<__m128i>(second));
  }
  KRT_FOR_AVX2 static void loadRepeated(Register& a, const void* from) {
    a = _mm256_broadcastsi128_si256(krt_load<__m128i>(from));
  }
  KRT_FOR_AVX2 static void storeParts(In a, void* first, void* second) {
    krt_store(first, _mm256_castsi256_si128(a));
    krt_store(second, _mm256_extracti128_si256(a, 1));
  }
  KRT_FOR_AVX2 static void loadWidened(Register& a, const void* from) {
    // This widening keeps the order over the whole register: byte 8 lands in lane 8, the first of
    // the upper half.
    a = _mm256_cvtepu8_epi16(krt_load<__m128i>(from));
  }
  KRT_FOR_AVX2 static void storeNarrowed(In a, void* to) {
    // Packing the two halves as separate 16-byte registers keeps the 16 results in order, where a
    // pack of the full width would leave them split between the parts.
    krt_store(to, _mm_packus_epi16(_mm256_castsi256_si128(a), _mm256_extracti128_si256(a, 1)));
  }
  KRT_FOR_AVX2 static void loadFirstWords(Register& a, const void* from, int32_t count) {
    // The comparison fills a lane with ones where its number is below count: for 3, lanes 0 to 2.
    // The masked load leaves the memory of the other lanes alone and sets them to 0.
    const Register wanted = Register(krt_Vector<int32_t, 8>{0, 1, 2, 3, 4, 5, 6, 7} < count);
    a = _mm256_maskload_epi32(static_cast<const int*>(from), wanted);
  }

  KRT_FOR_AVX2 static void gatherShorts(Register& a, const uint8_t* from, const int32_t* offsets) {
    __m128i first, second;
    Part::gatherShorts(first, from, offsets);
    // Sixteen offsets in all, eight for each half.
    Part::gatherShorts(second, from, offsets + 8);
    a = _mm256_setr_m128i(first, second);
  }
  KRT_FOR_AVX2 static void gatherWords(Register& a, const uint8_t* from, const int32_t* offsets) {
    __m128i first, second;
    Part::gatherWords(first, from, offsets);
    Part::gatherWords(second, from, offsets + 4);
    a = _mm256_setr_m128i(first, second);
  }
};

template <>
struct krt_Instructions<64> {
  using Register = __m512i;
  using In = const Register&;

  KRT_FOR_AVX512 static void pickBytes(Register& a, In b) {
    // The mask keeps the lowest byte of every four, so each lane of 32 bits becomes the picked
    // byte, widened with zeros. Only the lowest byte of a place matters, and of that six bits.
    a = _mm512_maskz_permutexvar_epi8(0x1111111111111111, b, a);
  }
  KRT_FOR_AVX512 static void loadFirstWords(Register& a, const void* from, int32_t count) {
    // A count of 3 gives the mask 7, words 0 to 2; the others become 0 and their memory isn't
    // read. krt_loadUpTo handles counts of 16 and more itself, which keeps the shift in range.
    a = _mm512_maskz_loadu_epi32(__mmask16((1 << count) - 1), from);
  }
};
#endif
