// A pixel of the patch is a blend of the four pixels around its place in the picture. Places are
// 16.16 fixed-point numbers, so the inner loops know no floats. The upper and the lower pair are
// blended first, to 12 bits, then the two results:
//
//   top = (p(x, y) * (65536 - fx) + p(x + 1, y) * fx + 2048) >> 12       bottom: the same in y + 1
//   pixel = (top * (65536 - fy) + bottom * fy + 524288) >> 20
//
// Beyond the border only the pixels that are left take part.
#include "image/preprocess/warp.h"

#include "image/byte_image.h"
#include "image/uv_byte_image.h"
#include "kernel/runtime/wide.h"
#include "tensor/float2d_alt.h"
#include "tensor/rect.h"

#if defined(__x86_64__) || defined(__i386__)
#include <immintrin.h>
#define KIM_AVX2 1
#endif

namespace {

struct Picture {  // rows without gaps, one or two bytes a pixel
  const uint8_t* pixels;
  int32_t width;
  int32_t height;
};

struct Place {
  int64_t x = 0;
  int64_t y = 0;
};

// Where the patch's pixels lie in the picture: origin + i * column + j * row.
struct Grid {
  Place origin;
  Place column;
  Place row;

  Place at(int64_t i, int64_t j) const {
    return {origin.x + i * column.x + j * row.x, origin.y + i * column.y + j * row.y};
  }
  // The grid on a picture that starts at (x0, y0) and was halved so many times.
  void moveTo(int32_t x0, int32_t y0, int32_t halvings) {
    origin.x -= int64_t(x0) << 16;
    origin.y -= int64_t(y0) << 16;
    for (Place* place : {&origin, &column, &row}) {
      place->x >>= halvings;
      place->y >>= halvings;
    }
  }
};

bool toFixed(float value, int64_t& fixed) {
  if (!(std::fabs(value) < 0x1p24f)) return false;
  fixed = int64_t(value * 65536.0f + 0.5f);
  return true;
}

// False for a map without inverse, and for one that spreads the patch beyond any picture.
bool invert(const kts_Float2DAlt& map, int32_t width, int32_t height, Grid& grid) {
  if (map.mat.det() == 0) return false;
  kts_Float2DAlt back = map;
  back.invert();
  const bool fits = toFixed(back.mat.xx, grid.column.x) && toFixed(back.mat.xy, grid.row.x) &&
                    toFixed(back.mat.yx, grid.column.y) && toFixed(back.mat.yy, grid.row.y) &&
                    toFixed(back.vec.x, grid.origin.x) && toFixed(back.vec.y, grid.origin.y);
  const auto reach = [](const Place& step, int32_t count) {
    return double(std::max(std::abs(step.x), std::abs(step.y))) * count;
  };
  return fits && reach(grid.column, width) < 0x1p60 && reach(grid.row, height) < 0x1p60;
}

// ---- Averaging down -----------------------------------------------------------------------------

// Two rows become one of half the width. The target may be the first row itself, or lie before it.
template <int channels>
KRT_WIDE void halveRows(const uint8_t* upper, const uint8_t* lower, uint8_t* out, int32_t width) {
  constexpr int32_t group = 32;  // collected apart, so that the compiler need not fear the overlap
  const auto mean = [&](int32_t i, int32_t c) {
    const int32_t left = 2 * channels * i + c;
    const int32_t right = left + channels;
    return uint8_t((upper[left] + upper[right] + lower[left] + lower[right] + 2) >> 2);
  };
  int32_t i = 0;
  for (; i + group <= width; i += group) {
    uint8_t means[group * channels];
    for (int32_t k = 0; k < group; ++k)
      for (int32_t c = 0; c < channels; ++c) means[k * channels + c] = mean(i + k, c);
    std::memcpy(out + i * channels, means, sizeof means);
  }
  for (; i < width; ++i)
    for (int32_t c = 0; c < channels; ++c) out[i * channels + c] = mean(i, c);
}

// How often the part of the picture under the patch is halved: until neighbours in the patch lie no
// farther apart than the distance, but never to less than two pixels a side.
int32_t countHalvings(const Grid& grid, float distance, const Picture& picture) {
  if (!(distance > 0)) return 0;
  const auto larger = [](const Place& step) {
    return std::max(std::abs(step.x), std::abs(step.y));
  };
  const int64_t step = std::min(larger(grid.column), larger(grid.row));
  const int64_t limit = int64_t(std::min(distance, 0x1p24f) * 65536.0f);
  int32_t halvings = 0;
  while (limit < step >> halvings) ++halvings;
  while (halvings > 0 && int64_t(std::min(picture.width, picture.height)) >> halvings < 2)
    --halvings;
  return halvings;
}

// The pixels of the picture between the patch's corners, and two more to the right and below.
kts_IntRect regionUnder(const Grid& grid, int32_t width, int32_t height, const Picture& picture) {
  Place min = grid.origin;
  Place max = grid.origin;
  for (const Place& corner : {grid.at(width, 0), grid.at(0, height), grid.at(width, height)}) {
    min = {std::min(min.x, corner.x), std::min(min.y, corner.y)};
    max = {std::max(max.x, corner.x), std::max(max.y, corner.y)};
  }
  const auto inside = [](int64_t place, int32_t length) {
    return int32_t(std::clamp<int64_t>(place, 0, length));
  };
  return {inside(min.x >> 16, picture.width), inside(min.y >> 16, picture.height),
          inside((max.x >> 16) + 2, picture.width), inside((max.y >> 16) + 2, picture.height)};
}

template <int channels>
Picture reduce(const Picture& picture, const kts_IntRect& region, int32_t halvings,
               kbs_ByteArr& work) {
  const uint8_t* in =
      picture.pixels + (int64_t(region.vecMin.y) * picture.width + region.vecMin.x) * channels;
  int64_t stride = int64_t(picture.width) * channels;
  int32_t width = region.width();
  int32_t height = region.height();
  work.setSize((width >> 1) * (height >> 1) * channels);
  for (; halvings > 0; --halvings) {
    width >>= 1;
    height >>= 1;
    for (int32_t y = 0; y < height; ++y)
      halveRows<channels>(in + 2 * y * stride, in + (2 * y + 1) * stride,
                          work.data() + int64_t(y) * width * channels, width);
    in = work.data();
    stride = int64_t(width) * channels;
  }
  return {work.data(), width, height};
}

// ---- Sampling -----------------------------------------------------------------------------------

// Cuts the columns [begin, end) of a row to those with 0 <= start + i * step < limit.
void cutColumns(int64_t start, int64_t step, int64_t limit, int32_t& begin, int32_t& end) {
  if (step < 0) {
    start = limit - 1 - start;
    step = -step;
  }
  if (step == 0) {
    if (start < 0 || start >= limit) end = begin;
    return;
  }
  const auto firstFrom = [&](int64_t bound) {
    return start >= bound ? 0 : (bound - start + step - 1) / step;
  };
  begin = int32_t(std::max<int64_t>(begin, std::min<int64_t>(firstFrom(0), end)));
  end = int32_t(std::clamp<int64_t>(firstFrom(limit), begin, end));
}

#ifdef KIM_AVX2
// Sixteen times a byte with that of the same channel in the next pixel. One insertion after the
// other is faster here than gathering, or than what compilers make of _mm_setr_epi16.
template <int channels>
[[gnu::target("avx2")]] inline __m256i sixteenPairs(const uint8_t* pixels, const int32_t* offsets) {
  if constexpr (channels == 1) {
    const auto eight = [&](const int32_t* at) __attribute__((target("avx2"), always_inline)) {
      const auto pair = [&](int i) __attribute__((target("avx2"), always_inline)) {
        uint16_t both;
        std::memcpy(&both, pixels + at[i], 2);
        return both;
      };
      __m128i pairs = _mm_cvtsi32_si128(pair(0));
      pairs = _mm_insert_epi16(pairs, pair(1), 1);
      pairs = _mm_insert_epi16(pairs, pair(2), 2);
      pairs = _mm_insert_epi16(pairs, pair(3), 3);
      pairs = _mm_insert_epi16(pairs, pair(4), 4);
      pairs = _mm_insert_epi16(pairs, pair(5), 5);
      pairs = _mm_insert_epi16(pairs, pair(6), 6);
      return _mm_insert_epi16(pairs, pair(7), 7);
    };
    return _mm256_setr_m128i(eight(offsets), eight(offsets + 8));
  } else {
    const auto four = [&](const int32_t* at) __attribute__((target("avx2"), always_inline)) {
      const auto pair = [&](int i) __attribute__((target("avx2"), always_inline)) {
        int32_t both;
        std::memcpy(&both, pixels + at[i], 4);
        return both;
      };
      __m128i pairs = _mm_cvtsi32_si128(pair(0));
      pairs = _mm_insert_epi32(pairs, pair(1), 1);
      pairs = _mm_insert_epi32(pairs, pair(2), 2);
      return _mm_insert_epi32(pairs, pair(3), 3);
    };
    const __m256i order = _mm256_broadcastsi128_si256(
        _mm_setr_epi8(0, 2, 1, 3, 4, 6, 5, 7, 8, 10, 9, 11, 12, 14, 13, 15));
    return _mm256_shuffle_epi8(_mm256_setr_m128i(four(offsets), four(offsets + 4)), order);
  }
}

// Sixteen bytes of the patch at a time, in 16-bit lanes; returns how many pixels it made. All
// places must lie inside a picture with sides below 2^15 bytes, so they fit into 32 bits whatever
// the steps do.
//
// A fraction counts as signed here: f' = f - 65536 from one half on. Then
//   top = 16 * nearer + round(8 * (right - left) * f' / 32768)
// where `nearer` is the left pixel for f' >= 0, else the right one; and the same with rows.
template <int channels>
[[gnu::target("avx2")]] int32_t blendRowWide(const Picture& picture, const Place& start,
                                             const Place& step, uint8_t* out, int32_t count) {
  constexpr int32_t group = 16 / channels;
  constexpr int32_t most = 256;  // offsets at a time
  const int64_t stride = int64_t(picture.width) * channels;
  if (count < group || stride > INT16_MAX || picture.height > INT16_MAX) return 0;
  const uint8_t* upperRow = picture.pixels;
  const uint8_t* lowerRow = upperRow + stride;

  const __m256i eight = _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7);
  const __m256i stepX = _mm256_set1_epi32(int32_t(step.x));
  const __m256i stepY = _mm256_set1_epi32(int32_t(step.y));
  const __m256i nextX = _mm256_slli_epi32(stepX, 3);
  const __m256i nextY = _mm256_slli_epi32(stepY, 3);
  __m256i x =
      _mm256_add_epi32(_mm256_set1_epi32(int32_t(start.x)), _mm256_mullo_epi32(eight, stepX));
  __m256i y =
      _mm256_add_epi32(_mm256_set1_epi32(int32_t(start.y)), _mm256_mullo_epi32(eight, stepY));

  const __m256i pixelOfLane =
      channels == 1 ? _mm256_setr_epi16(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15)
                    : _mm256_setr_epi16(0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6, 7, 7);
  const __m256i fractionStepX = _mm256_set1_epi16(int16_t(step.x));
  const __m256i fractionStepY = _mm256_set1_epi16(int16_t(step.y));
  const __m256i nextFx = _mm256_slli_epi16(fractionStepX, channels == 1 ? 4 : 3);
  const __m256i nextFy = _mm256_slli_epi16(fractionStepY, channels == 1 ? 4 : 3);
  __m256i fx = _mm256_add_epi16(_mm256_set1_epi16(int16_t(start.x)),
                                _mm256_mullo_epi16(pixelOfLane, fractionStepX));
  __m256i fy = _mm256_add_epi16(_mm256_set1_epi16(int16_t(start.y)),
                                _mm256_mullo_epi16(pixelOfLane, fractionStepY));

  const __m256i pixelAndRow = _mm256_set1_epi32(int32_t(stride) << 16 | channels);
  const __m256i difference = _mm256_set1_epi16(0x08F8);  // the bytes -8 and 8
  const __m256i left = _mm256_set1_epi16(0x0010);
  const __m256i leftToRight = _mm256_set1_epi16(0x1010);
  const __m256i half = _mm256_set1_epi16(8);

  int32_t done = 0;
  while (done + group <= count) {
    const int32_t columns = std::min((count - done) & -group, most);
    alignas(32) int32_t offsets[most];
    for (int32_t i = 0; i < columns; i += 8) {
      const __m256i whole = _mm256_blend_epi16(_mm256_srli_epi32(x, 16), y, 0b10101010);
      _mm256_store_si256(reinterpret_cast<__m256i*>(offsets + i),
                         _mm256_madd_epi16(whole, pixelAndRow));
      x = _mm256_add_epi32(x, nextX);
      y = _mm256_add_epi32(y, nextY);
    }
    for (int32_t i = 0; i < columns; i += group) {
      const __m256i nearer =
          _mm256_xor_si256(_mm256_and_si256(_mm256_srai_epi16(fx, 15), leftToRight), left);
      const auto mix = [&](__m256i pairs) __attribute__((target("avx2"), always_inline)) {
        return _mm256_add_epi16(_mm256_maddubs_epi16(pairs, nearer),
                                _mm256_mulhrs_epi16(_mm256_maddubs_epi16(pairs, difference), fx));
      };
      const __m256i top = mix(sixteenPairs<channels>(upperRow, offsets + i));
      const __m256i bottom = mix(sixteenPairs<channels>(lowerRow, offsets + i));
      const __m256i nearerRow = _mm256_blendv_epi8(top, bottom, _mm256_srai_epi16(fy, 15));
      const __m256i between = _mm256_mulhi_epi16(_mm256_sub_epi16(bottom, top), fy);
      const __m256i mixed =
          _mm256_srai_epi16(_mm256_add_epi16(_mm256_add_epi16(nearerRow, between), half), 4);
      _mm_storeu_si128(
          reinterpret_cast<__m128i*>(out + (done + i) * channels),
          _mm_packus_epi16(_mm256_castsi256_si128(mixed), _mm256_extracti128_si256(mixed, 1)));
      fx = _mm256_add_epi16(fx, nextFx);
      fy = _mm256_add_epi16(fy, nextFy);
    }
    done += columns;
  }
  return done;
}
#endif

template <int channels>
class Bilinear {
 public:
  explicit Bilinear(const Picture& picture)
      : picture_(picture), stride_(int64_t(picture.width) * channels) {}

  void sampleRow(const Place& start, const Place& step, uint8_t* out, int32_t width) const {
    int32_t begin = 0;
    int32_t end = width;
    const Place last = {start.x + (width - 1) * step.x, start.y + (width - 1) * step.y};
    if (!inside(start) || !inside(last)) {
      cutColumns(start.x, step.x, int64_t(picture_.width - 1) << 16, begin, end);
      cutColumns(start.y, step.y, int64_t(picture_.height - 1) << 16, begin, end);
    }
    sampleBorder(start, step, out, 0, begin);
    blendRow({start.x + begin * step.x, start.y + begin * step.y}, step, out + begin * channels,
             end - begin);
    sampleBorder(start, step, out, end, width);
  }

 private:
  bool inside(const Place& place) const {  // with a neighbour to the right and one below
    return place.x >= 0 && place.x >> 16 < picture_.width - 1 && place.y >= 0 &&
           place.y >> 16 < picture_.height - 1;
  }

  void blendRow(const Place& start, const Place& step, uint8_t* out, int32_t count) const {
    int32_t i = 0;
#ifdef KIM_AVX2
    if (__builtin_cpu_supports("avx2")) {
      constexpr int32_t group = 16 / channels;
      i = blendRowWide<channels>(picture_, start, step, out, count);
      if (i > 0 && i < count) {  // the last group once more instead of a few pixels on their own
        i = count - group;
        i += blendRowWide<channels>(picture_, {start.x + i * step.x, start.y + i * step.y}, step,
                                    out + i * channels, group);
      }
    }
#endif
    const uint8_t* pixels = picture_.pixels;
    const int64_t stride = stride_;
    for (; i < count; ++i) {
      const int64_t x = start.x + i * step.x;
      const int64_t y = start.y + i * step.y;
      const int32_t fx = int32_t(x & 0xFFFF);
      const int32_t fy = int32_t(y & 0xFFFF);
      const uint8_t* p = pixels + (y >> 16) * stride + (x >> 16) * channels;
      for (int32_t c = 0; c < channels; ++c, ++p) {
        const int32_t top = (p[0] * (65536 - fx) + p[channels] * fx + 2048) >> 12;
        const int32_t bottom = (p[stride] * (65536 - fx) + p[stride + channels] * fx + 2048) >> 12;
        out[i * channels + c] = uint8_t((top * (65536 - fy) + bottom * fy + 524288) >> 20);
      }
    }
  }

  // Columns [begin, end), none of which has all four pixels around it.
  void sampleBorder(const Place& start, const Place& step, uint8_t* out, int32_t begin,
                    int32_t end) const {
    for (int32_t i = begin; i < end; ++i) {
      const int64_t x = start.x + i * step.x;
      const int64_t y = start.y + i * step.y;
      const int64_t column = std::clamp<int64_t>(x >> 16, 0, picture_.width - 1);
      const int64_t row = std::clamp<int64_t>(y >> 16, 0, picture_.height - 1);
      const uint8_t* p = picture_.pixels + row * stride_ + column * channels;
      int64_t next = 0;  // to the second pixel, if one axis is inside
      int32_t f = 0;
      if (x >= 0 && x >> 16 < picture_.width - 1) {
        next = channels;
        f = int32_t(x & 0xFFFF);
      } else if (y >= 0 && y >> 16 < picture_.height - 1) {
        next = stride_;
        f = int32_t(y & 0xFFFF);
      }
      for (int32_t c = 0; c < channels; ++c, ++p)
        out[i * channels + c] = uint8_t((p[0] * (65536 - f) + p[next] * f + 32768) >> 16);
    }
  }

  const Picture picture_;
  const int64_t stride_;
};

class Nearest {
 public:
  explicit Nearest(const Picture& picture) : picture_(picture) {}

  void sampleRow(const Place& start, const Place& step, uint8_t* out, int32_t width) const {
    for (int32_t i = 0; i < width; ++i) {
      const int64_t x = (start.x + i * step.x + 32768) >> 16;
      const int64_t y = (start.y + i * step.y + 32768) >> 16;
      out[i] = picture_.pixels[std::clamp<int64_t>(y, 0, picture_.height - 1) * picture_.width +
                               std::clamp<int64_t>(x, 0, picture_.width - 1)];
    }
  }

 private:
  const Picture picture_;
};

template <class Sampler, class Pixel>
void warp(kim_PixelImage<Pixel>& target, const kim_PixelImage<Pixel>& source,
          const kts_Float2DAlt& map, int32_t width, int32_t height, kbs_ByteArr& work,
          float distance) {
  constexpr int channels = sizeof(Pixel);
  Grid grid;
  if (source.size() == 0 || !invert(map, width, height, grid)) {
    target.setSize(width, height);
    return target.fill(Pixel());
  }
  const auto bytes = [](auto* pixels) { return reinterpret_cast<const uint8_t*>(pixels); };
  Picture picture = {bytes(source.data()), source.width(), source.height()};
  int32_t halvings = countHalvings(grid, distance, picture);
  if (halvings > 0) {
    const kts_IntRect region = regionUnder(grid, width, height, picture);
    while (halvings > 0 && std::min(region.width(), region.height()) >> halvings < 2) --halvings;
    if (halvings > 0) {
      picture = reduce<channels>(picture, region, halvings, work);
      grid.moveTo(region.vecMin.x, region.vecMin.y, halvings);
    }
  }
  if (halvings == 0 && &target == &source) {
    work.setSize(source.size() * channels);
    std::memcpy(work.data(), picture.pixels, size_t(work.size()));
    picture.pixels = work.data();
  }
  target.setSize(width, height);
  if (target.size() == 0) return;
  const Sampler sampler(picture);
  for (int32_t y = 0; y < height; ++y)
    sampler.sampleRow(grid.at(0, y), grid.column, reinterpret_cast<uint8_t*>(target.row(y)), width);
}

}  // namespace

void kim_warp(kim_ByteImage& target, const kim_ByteImage& source, const kts_Float2DAlt& map,
              int32_t width, int32_t height, kbs_ByteArr& work, float samplingDistance,
              bool bilinear) {
  const auto kind = bilinear ? kim_warpBilinear : kim_warpNearest;
  kind(target, source, map, width, height, work, samplingDistance);
}

void kim_warp(kim_ByteImage& target, const kim_ByteImage& source, const kts_Float2DAlt& map,
              int32_t width, int32_t height, float samplingDistance, bool bilinear) {
  kbs_ByteArr work;
  kim_warp(target, source, map, width, height, work, samplingDistance, bilinear);
}

void kim_warpBilinear(kim_ByteImage& target, const kim_ByteImage& source, const kts_Float2DAlt& map,
                      int32_t width, int32_t height, kbs_ByteArr& work, float samplingDistance) {
  warp<Bilinear<1>>(target, source, map, width, height, work, samplingDistance);
}

void kim_warpNearest(kim_ByteImage& target, const kim_ByteImage& source, const kts_Float2DAlt& map,
                     int32_t width, int32_t height, kbs_ByteArr& work, float samplingDistance) {
  warp<Nearest>(target, source, map, width, height, work, samplingDistance);
}

void kim_warpUV(kim_UVByteImage& target, const kim_UVByteImage& source, const kts_Float2DAlt& map,
                int32_t width, int32_t height, kbs_ByteArr& work, float samplingDistance,
                bool bilinear) {
  krt_require(bilinear);
  kim_warpUVBilinear(target, source, map, width, height, work, samplingDistance);
}

void kim_warpUV(kim_UVByteImage& target, const kim_UVByteImage& source, const kts_Float2DAlt& map,
                int32_t width, int32_t height, float samplingDistance, bool bilinear) {
  kbs_ByteArr work;
  kim_warpUV(target, source, map, width, height, work, samplingDistance, bilinear);
}

void kim_warpUVBilinear(kim_UVByteImage& target, const kim_UVByteImage& source,
                        const kts_Float2DAlt& map, int32_t width, int32_t height, kbs_ByteArr& work,
                        float samplingDistance) {
  warp<Bilinear<2>>(target, source, map, width, height, work, samplingDistance);
}
