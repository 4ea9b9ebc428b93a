// The vector code multiplies by signed 16-bit factors, which reach only 0.5 in the fixed point of
// yuv.h. Larger factors are split: their whole part is added to the result separately, and the
// factor of green is spread over two products. Both are exact, so the results equal those of the
// formulas. Each 16-byte part of a register converts eight pixels per step.
#include "image/colour_convert.h"

#include "image/yuv.h"
#include "kernel/runtime/lane_ops.h"

namespace {

template <class Ints>
KRT_INLINE Ints rounded(const Ints& sum) {
  return (sum + 32768) >> 16;
}

// Two neighbouring bytes of each of four pixels, widened to 16 bits.
constexpr krt_ByteOrder twoChannels(int32_t first, int32_t pixelSize) {
  return krt_ByteOrder(
      [=](int32_t i) { return i % 2 ? krt_NO_BYTE : first + i / 4 * pixelSize + i / 2 % 2; });
}

// Y, U and V of four pixels for each part of a register. U and V still lack their offset of 128.
template <class L>
struct YuvLanes {
  KRT_INLINE explicit YuvLanes(const krt_Bytes<L>& pixels) {
    constexpr krt_ByteOrder redGreenOrder = twoChannels(0, 3), greenBlueOrder = twoChannels(1, 3);
    const auto redGreen = krt_Shorts<L>(krt_shuffleBytes<L>(pixels, redGreenOrder));
    const auto greenBlue = krt_Shorts<L>(krt_shuffleBytes<L>(pixels, greenBlueOrder));
    const auto sum = [&](int16_t red, int16_t green, int16_t moreGreen, int16_t blue)
                         KRT_INLINE_LAMBDA {
                           return rounded(krt_addShortProducts<L>(redGreen, red, green) +
                                          krt_addShortProducts<L>(greenBlue, moreGreen, blue));
                         };
    y = sum(19596, 19235, 19234, 7471);
    u = sum(-9568, -18874, 0, 28443);
    v = sum(40436 - 65536, -16942, -16941, -6554) + (typename L::Ints(redGreen) & 0xFFFF);
  }
  typename L::Ints y, u, v;
};

// Returns how many pixels it did. Reading goes up to 4 bytes beyond them.
template <class L>
KRT_INLINE int32_t fromRGBInLanes(const kbs_RGB* in, uint8_t* grey, kbs_UV* pairs, int32_t count) {
  constexpr krt_ByteOrder inPairs([](int32_t i) { return i / 2 + i % 2 * 8; });
  constexpr int32_t step = 8 * krt_partCount<L>;
  int32_t i = 0;
  for (; i + step + 2 <= count; i += step) {
    const kbs_RGB* lastPart = in + i + step - 8;
    const YuvLanes<L> a(krt_loadParts<L>(in + i, lastPart));
    const YuvLanes<L> b(krt_loadParts<L>(in + i + 4, lastPart + 4));
    krt_storeNarrowed<L>(grey + i, krt_packToShorts<L>(a.y, b.y));
    const auto chroma = krt_packToBytes<L>(krt_packToShorts<L>(a.u, b.u) + 128,
                                           krt_packToShorts<L>(a.v, b.v) + 128);
    krt_store(pairs + i, krt_shuffleBytes<L>(chroma, inPairs));
  }
  return i;
}

// Interleaves eight pixels into 24 bytes of RGB and returns the 16 from byte `first` on. `redGreen`
// holds eight red bytes, then eight green ones.
template <class L, int32_t first>
KRT_INLINE krt_Bytes<L> interleave(const krt_Bytes<L>& redGreen, const krt_Bytes<L>& blue) {
  constexpr krt_ByteOrder redGreenOrder([](int32_t i) {
    const int32_t pixel = (first + i) / 3, channel = (first + i) % 3;
    return channel < 2 ? 8 * channel + pixel : krt_NO_BYTE;
  });
  constexpr krt_ByteOrder blueOrder(
      [](int32_t i) { return (first + i) % 3 == 2 ? (first + i) / 3 : krt_NO_BYTE; });
  return krt_shuffleBytes<L>(redGreen, redGreenOrder) | krt_shuffleBytes<L>(blue, blueOrder);
}

// Returns how many pixels it did.
template <class L>
KRT_INLINE int32_t toRGBInLanes(const uint8_t* grey, const kbs_UV* pairs, kbs_RGB* out,
                                int32_t count) {
  using Shorts = krt_Shorts<L>;
  constexpr krt_ByteOrder firstPairs = twoChannels(0, 2), lastPairs = twoChannels(8, 2);
  constexpr int32_t step = 8 * krt_partCount<L>;
  // krt_roundedProduct shifts by 15 bits instead of 16, so the factors are halved.
  const Shorts redFactor = Shorts() + (74442 - 65536) / 2;
  const Shorts blueFactor = Shorts() + (133770 - 2 * 65536) / 2;
  int32_t i = 0;
  for (; i + step <= count; i += step) {
    const auto chroma = krt_load<krt_Bytes<L>>(pairs + i);
    const auto greenShift = [&](const krt_ByteOrder& order) KRT_INLINE_LAMBDA {
      const Shorts uv = Shorts(krt_shuffleBytes<L>(chroma, order)) - 128;
      return rounded(krt_addShortProducts<L>(uv, -25947, 65536 - 37899));
    };
    const Shorts y = krt_loadWidened<L>(grey + i);
    const Shorts u = (Shorts(chroma) & 255) - 128;
    const Shorts v = Shorts(krt_ShortBits<L>(chroma) >> 8) - 128;
    const Shorts r = y + v + krt_roundedProduct<L>(v, redFactor);
    const Shorts g = y - v + krt_packToShorts<L>(greenShift(firstPairs), greenShift(lastPairs));
    const Shorts b = y + u + u + krt_roundedProduct<L>(u, blueFactor);

    const auto redGreen = krt_packToBytes<L>(r, g), blue = krt_packToBytes<L>(b, b);
    uint8_t* bytes = reinterpret_cast<uint8_t*>(out + i);
    uint8_t* lastPart = bytes + 3 * (step - 8);
    krt_storeParts<L>(bytes, lastPart, interleave<L, 0>(redGreen, blue));
    krt_storeParts<L>(bytes + 8, lastPart + 8, interleave<L, 8>(redGreen, blue));
  }
  return i;
}

}  // namespace

void kim_fromRGB(const kbs_RGB* in, uint8_t* grey, kbs_UV* pairs, int32_t count) {
  const int32_t done = krt_wide<krt_SSSE3, krt_AVX2>([=]<class L>(L) {
    if constexpr (L::level >= krt_SSSE3) return fromRGBInLanes<L>(in, grey, pairs, count);
    return 0;
  });
  for (int32_t i = done; i < count; ++i) {
    grey[i] = kim_grey(in[i]);
    pairs[i] = kim_chroma(in[i]);
  }
}

void kim_toRGB(const uint8_t* grey, const kbs_UV* pairs, kbs_RGB* out, int32_t count) {
  int32_t i = krt_wide<krt_SSSE3, krt_AVX2>([=]<class L>(L) {
    if constexpr (L::level >= krt_SSSE3) return toRGBInLanes<L>(grey, pairs, out, count);
    return 0;
  });
  if (i == count) return;
  kbs_UV pair = pairs[i];
  kim_ChromaShift shift(pair);
  for (; i < count; ++i) {
    if (pairs[i] != pair) {  // neighbours often have the same chroma
      pair = pairs[i];
      shift = kim_ChromaShift(pair);
    }
    out[i] = kim_colour(grey[i], shift);
  }
}
