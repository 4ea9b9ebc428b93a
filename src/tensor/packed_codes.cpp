#include "tensor/packed_codes.h"

#include <utility>

#include "kernel/basic/float_arr.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/runtime/convert.h"

float kts_packValues(const kbs_FloatArr& values, int32_t bits, kbs_ShortArr& words) {
  krt_require(bits >= 2 && bits <= 16);
  const float largest = std::max(values.max(), -values.min());
  const int32_t steps = (1 << (bits - 1)) - 1;
  const float scale = largest > 0 ? float(steps) / largest : 1;
  words.setSize(int32_t((int64_t(bits) * values.size() >> 4) + 1));

  uint32_t pending = 0;
  int32_t pendingBits = 0;
  int16_t* word = words.data();
  for (const float value : values) {
    const uint32_t field = uint32_t(krt_roundToInt32(scale * value)) & ((1u << bits) - 1);
    pending |= field << pendingBits;
    pendingBits += bits;
    if (pendingBits >= 16) {
      *word++ = int16_t(pending);
      pending >>= 16;
      pendingBits -= 16;
    }
  }
  *word = int16_t(pending);
  return largest / float(steps << (16 - bits));
}

namespace {

// Field I of 16 fields that take B bits each.
template <int B, size_t I>
int16_t field(const kts_PackedWord* words) {
  constexpr int first = int(I) * B / 16;
  constexpr int shift = int(I) * B % 16;
  uint32_t window = words[first];
  if constexpr (shift + B > 16) window |= uint32_t(words[first + 1]) << 16;
  return int16_t(int16_t(window >> shift << (16 - B)) >> (16 - B));
}

template <int B, size_t... I>
void unpackGroup(const kts_PackedWord* words, int16_t* out, std::index_sequence<I...>) {
  ((out[I] = field<B, I>(words)), ...);
}

template <int B>
void unpackBlock(const kts_PackedWord* words, int16_t* out) {
  for (int group = 0; group < kts_PackedBlocks::blockSize / 16; ++group)
    unpackGroup<B>(words + group * B, out + group * 16, std::make_index_sequence<16>());
}

constexpr void (*unpackers[])(const kts_PackedWord* words, int16_t* out) = {
    nullptr,         nullptr,         unpackBlock<2>,  unpackBlock<3>,  unpackBlock<4>,
    unpackBlock<5>,  unpackBlock<6>,  unpackBlock<7>,  unpackBlock<8>,  unpackBlock<9>,
    unpackBlock<10>, unpackBlock<11>, unpackBlock<12>, unpackBlock<13>, unpackBlock<14>,
    unpackBlock<15>, unpackBlock<16>,
};

}  // namespace

kts_PackedBlocks::kts_PackedBlocks(const void* words, int64_t wordCount, int32_t bits)
    : unpack_(unpackers[bits]),
      step_(bits * blockSize / 16),
      words_(static_cast<const kts_PackedWord*>(words)),
      end_(words_ + wordCount) {}

const int16_t* kts_PackedBlocks::next() {
  if (end_ - words_ >= step_) {
    unpack_(words_, values_);
    words_ += step_;
  } else {
    kts_PackedWord padded[blockSize] = {};
    std::copy(words_, end_, padded);
    unpack_(padded, values_);
    words_ = end_;
  }
  return values_;
}
