// A pixel of the patch is a blend of the four pixels around its place in the picture. Places are
// 16.16 fixed-point numbers, so the inner loops need no floats. The upper and the lower pair are
// blended first, to 12 bits, then the two results:
//
//   top = (p(x, y) * (65536 - fx) + p(x + 1, y) * fx + 2048) >> 12       bottom: the same in y + 1
//   pixel = (top * (65536 - fy) + bottom * fy + 524288) >> 20
//
// At the border and beyond it, only the one or two nearest border pixels are blended.
#include "image/preprocess/warp.h"

#include "image/byte_image.h"
#include "image/uv_byte_image.h"
#include "kernel/runtime/lane_ops.h"
#include "tensor/float2d_alt.h"
#include "tensor/rect.h"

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
  // Converts the grid to a picture that was cropped at (x0, y0) and then halved `halvings` times.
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

// Makes the grid from the inverse of the map. False for a singular map, and for one whose grid
// would overflow the fixed-point range.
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
KRT_INLINE void halveRows(const uint8_t* upper, const uint8_t* lower, uint8_t* out, int32_t width) {
  // A group goes through a local buffer, so that the loop vectorises although `out` may alias.
  constexpr int32_t group = 32;
  const auto mean = [&](int32_t i, int32_t c) KRT_INLINE_LAMBDA {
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
    krt_wide([=, out = work.data()] {
      for (int32_t y = 0; y < height; ++y)
        halveRows<channels>(in + 2 * y * stride, in + (2 * y + 1) * stride,
                            out + int64_t(y) * width * channels, width);
    });
    in = work.data();
    stride = int64_t(width) * channels;
  }
  return {work.data(), width, height};
}

// ---- Sampling -----------------------------------------------------------------------------------

// Clips the columns [begin, end) of a row to those with 0 <= start + i * step < limit.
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

// Blends a group of pixels at a time, each of their bytes in a lane of 16 bits. All places must lie
// inside a picture with sides below 2^15 bytes, so they fit into 32 bits whatever the steps do.
//
// A fraction counts as signed here: f' = f - 65536 from one half on. Then
//   top = 16 * nearer + round(8 * (right - left) * f' / 32768)
// where `nearer` is the left pixel for f' >= 0, else the right one; and the same with rows.
template <class L, int channels>
class LaneBlender {
 public:
  static constexpr int32_t group = 2 * L::count / channels;

  static bool canBlend(const Picture& picture, int32_t count) {
    return count >= group && picture.width <= INT16_MAX / channels && picture.height <= INT16_MAX;
  }

  // `nextRow` points to the picture's second row.
  LaneBlender(const uint8_t* pixels, const uint8_t* nextRow, const Place& step)
      : pixels_(pixels), nextRow_(nextRow), stride_(int16_t(nextRow - pixels)), step_(step) {}

  KRT_INLINE void blendRow(const Place& start, uint8_t* out, int32_t count) const {
    blendGroups(start, out, count - count % group);
    const int32_t last = count - group;
    if (count % group > 0)  // an overlapping last group replaces a scalar tail
      blendGroups({start.x + last * step_.x, start.y + last * step_.y}, out + last * channels,
                  group);
  }

 private:
  using Shorts = krt_Shorts<L>;
  using Fractions = krt_ShortBits<L>;

  KRT_INLINE void blendGroups(const Place& start, uint8_t* out, int32_t count) const {
    constexpr int32_t most = 256;  // offsets at a time
    const Fractions pixelOfLane = krt_laneNumbers<Fractions>() / channels;
    Fractions fx = uint16_t(start.x) + pixelOfLane * uint16_t(step_.x);
    Fractions fy = uint16_t(start.y) + pixelOfLane * uint16_t(step_.y);
    for (int32_t done = 0; done < count; done += most) {
      const int32_t columns = std::min(count - done, most);
      alignas(32) int32_t offsets[most];
      findOffsets({start.x + done * step_.x, start.y + done * step_.y}, columns, offsets);
      for (int32_t i = 0; i < columns; i += group, out += group * channels) {
        krt_storeNarrowed<L>(out, blend(offsets + i, Shorts(fx), Shorts(fy)));
        fx += uint16_t(group * step_.x);
        fy += uint16_t(group * step_.y);
      }
    }
  }

  // Where in the picture's bytes the upper left pixel of each place lies.
  KRT_INLINE void findOffsets(const Place& start, int32_t count, int32_t* offsets) const {
    using Bits = typename L::Bits;
    Bits x = uint32_t(start.x) + krt_laneNumbers<Bits>() * uint32_t(step_.x);
    Bits y = uint32_t(start.y) + krt_laneNumbers<Bits>() * uint32_t(step_.y);
    for (int32_t i = 0; i < count; i += L::count) {
      const Shorts columnAndRow = Shorts(x >> 16 | (y & 0xFFFF0000u));
      krt_store(offsets + i, krt_addShortProducts<L>(columnAndRow, channels, stride_));
      x += uint32_t(L::count * step_.x);
      y += uint32_t(L::count * step_.y);
    }
  }

  // For each lane its byte, and that of the same channel in the next pixel.
  KRT_INLINE static krt_Bytes<L> neighbours(const uint8_t* row, const int32_t* offsets) {
    if constexpr (channels == 1) return krt_gatherShorts<L>(row, offsets);
    constexpr krt_ByteOrder byChannel([](int32_t i) { return i / 4 * 4 + i % 2 * 2 + i / 2 % 2; });
    return krt_shuffleBytes<L>(krt_gatherWords<L>(row, offsets), byChannel);
  }

  KRT_INLINE Shorts blend(const int32_t* offsets, const Shorts& fx, const Shorts& fy) const {
    const Shorts nearer = (fx >> 15 & 0x1010) ^ 0x0010;  // the factors 16 and 0, or 0 and 16
    const Shorts difference = Shorts() + 0x08F8;         // the factors -8 and 8
    const auto blendColumns = [&](const uint8_t* row) KRT_INLINE_LAMBDA {
      const krt_Bytes<L> pairs = neighbours(row, offsets);
      return krt_addByteProducts<L>(pairs, nearer) +
             krt_roundedProduct<L>(krt_addByteProducts<L>(pairs, difference), fx);
    };
    const Shorts top = blendColumns(pixels_);
    const Shorts down = blendColumns(nextRow_) - top;
    const Shorts nearerRow = top + (down & fy >> 15);
    return (nearerRow + krt_highProduct<L>(down, fy) + 8) >> 4;
  }

  const uint8_t* pixels_;
  const uint8_t* nextRow_;
  int16_t stride_;
  Place step_;
};

template <int channels>
class Bilinear {
 public:
  explicit Bilinear(const Picture& picture)
      : picture_(picture),
        stride_(int64_t(picture.width) * channels),
        nextRow_(picture.pixels + stride_) {}

  template <class L>
  KRT_INLINE void sampleRow(L, const Place& start, const Place& step, uint8_t* out,
                            int32_t width) const {
    int32_t begin = 0;
    int32_t end = width;
    const Place last = {start.x + (width - 1) * step.x, start.y + (width - 1) * step.y};
    if (!inside(start) || !inside(last)) {
      cutColumns(start.x, step.x, int64_t(picture_.width - 1) << 16, begin, end);
      cutColumns(start.y, step.y, int64_t(picture_.height - 1) << 16, begin, end);
    }
    sampleBorder(start, step, out, 0, begin);
    blendRow<L>({start.x + begin * step.x, start.y + begin * step.y}, step, out + begin * channels,
                end - begin);
    sampleBorder(start, step, out, end, width);
  }

 private:
  bool inside(const Place& place) const {  // with a neighbour to the right and one below
    return place.x >= 0 && place.x >> 16 < picture_.width - 1 && place.y >= 0 &&
           place.y >> 16 < picture_.height - 1;
  }

  template <class L>
  KRT_INLINE void blendRow(const Place& start, const Place& step, uint8_t* out,
                           int32_t count) const {
    if constexpr (L::level >= krt_SSSE3) {
      using Blender = LaneBlender<L, channels>;
      if (Blender::canBlend(picture_, count))
        return Blender(picture_.pixels, nextRow_, step).blendRow(start, out, count);
    }
    const uint8_t* pixels = picture_.pixels;
    const int64_t stride = stride_;
    for (int32_t i = 0; i < count; ++i) {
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
  const uint8_t* const nextRow_;
};

class Nearest {
 public:
  explicit Nearest(const Picture& picture) : picture_(picture) {}

  template <class L>
  void sampleRow(L, const Place& start, const Place& step, uint8_t* out, int32_t width) const {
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
  uint8_t* out = reinterpret_cast<uint8_t*>(target.data());
  krt_wide<krt_SSSE3, krt_AVX2>([=](auto lanes) {
    for (int32_t y = 0; y < height; ++y)
      sampler.sampleRow(lanes, grid.at(0, y), grid.column, out + int64_t(y) * width * channels,
                        width);
  });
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
