// Sections scaled with interpolation. Grey sections are stretched corner onto corner; for the
// other types the last source column and row are approached, not reached. Positions are sums of
// single-precision steps: the results depend on their rounding.
#include <algorithm>

#include "graphics/bitmap.h"
#include "graphics/section.h"
#include "kernel/runtime/convert.h"

namespace {

// Where a destination column or row lies in the source: between the pixels `first` and `second`.
struct Place {
  int32_t first;
  int32_t second;
  float weight;  // of the second
};

// `limit` is the bitmap's width or height; a neighbour beyond it has no weight.
Place placeAt(float position, int32_t index, int32_t start, int32_t limit) {
  // The limit is the bitmap's edge, not the section's. Start 10, index 2, position 2.25 and limit
  // 13 give pixel 12 twice, so the weight of 0.25 changes nothing.
  const int32_t first = std::min(start + index, limit - 1);
  return {first, std::min(first + 1, limit - 1), position - float(index)};
}

// Nearly a floor: 1.9 gives 1.41001, rounded to 1, and 2.0 gives 1.50001, rounded to 2. A sum that
// falls just short of a whole number still counts as that number.
int32_t nearestBelow(float position) { return krt_roundToInt32(float(position - 0.49999)); }

float mix(float a, float b, float weight) { return a * (1 - weight) + b * weight; }

// Works out the columns once, then mixes four neighbours for each pixel. Three columns onto five
// take steps of 0.5 and lie at 0, 0.5, 1, 1.5 and 2.
void scaleGray(kgr_Bitmap& destination, const kgr_Section& to, const kgr_Bitmap& source,
               const kgr_Section& from) {
  const float xStep = float(from.width - 1) / float(to.width - 1);  // unused for a single column
  // With a single row the divisor is zero, but the step is added only after that row, when the
  // position is no longer read.
  const float yStep = float(from.height - 1) / float(to.height - 1);
  krt_TmplArr<Place> columns(to.width);
  float position = 0;
  for (int32_t c = 0; c < to.width - 1; ++c) {
    columns[c] = placeAt(position, krt_toInt32(position), from.x, source.width);
    position += xStep;
  }
  const int32_t lastColumn = from.x + from.width - 1;
  // Set directly, so that rounding errors in the sum can't move the right edge.
  columns[to.width - 1] = {lastColumn, lastColumn, 0};
  const int32_t corner = std::min(from.x + krt_roundToInt32(position), source.width - 1);

  position = 0;
  for (int32_t r = 0; r < to.height; ++r) {
    const Place y = placeAt(position, krt_toInt32(position), from.y, source.height);
    const uint8_t* top = source.row(y.first);
    const uint8_t* bottom = source.row(y.second);
    uint8_t* pixels = destination.row(to.y + r) + to.x;
    const bool isLast = r == to.height - 1;  // this row is taken from the top row alone
    for (int32_t c = 0; c < to.width; ++c) {
      const Place& x = columns[c];
      const float upper = mix(top[x.first], top[x.second], x.weight);
      const float lower = mix(bottom[x.first], bottom[x.second], x.weight);
      pixels[c] = uint8_t(krt_toInt32(isLast ? upper : mix(upper, lower, y.weight)));
    }
    if (isLast) pixels[to.width - 1] = top[corner];
    position += yStep;
  }
}

// One colour channel of a pixel. The mask applies after the shift, so the green of 565 is 5 and
// 0x3F.
struct Channel {
  int32_t shift;
  uint32_t mask;
};

// Each step of the interpolation ends in a whole number.
template <size_t N, class ToInt>
uint32_t mixChannels(const Channel (&channels)[N], const ToInt& toInt, const uint32_t (&p)[4],
                     float xWeight, float yWeight) {
  uint32_t result = 0;
  for (const auto& [shift, mask] : channels) {
    const auto level = [&](int i) { return float(p[i] >> shift & mask); };
    // With both weights 0.5 and truncation, 10 and 13 above 20 and 21 give 11 and 20, then 15; a
    // computation without whole steps would give 16.
    const int32_t top = toInt(mix(level(0), level(1), xWeight));
    const int32_t bottom = toInt(mix(level(2), level(3), xWeight));
    result |= uint32_t(toInt(mix(float(top), float(bottom), yWeight))) << shift;
  }
  return result;
}

// p holds the upper pair and then the lower one, left before right. Types other than 565 and RGB
// are treated as ARGB, so callers must keep masks, greys and 555 away.
uint32_t mixPixels(int32_t pixelType, const uint32_t (&p)[4], float xWeight, float yWeight) {
  static constexpr Channel shortChannels[] = {{11, 0x1F}, {5, 0x3F}, {0, 0x1F}};
  static constexpr Channel rgb[] = {{16, 0xFF}, {8, 0xFF}, {0, 0xFF}};
  static constexpr Channel argb[] = {{24, 0xFF}, {16, 0xFF}, {8, 0xFF}, {0, 0xFF}};
  const auto truncate = [](float value) { return krt_toInt32(value); };
  const auto round = [](float value) { return krt_roundToInt32(value); };
  if (pixelType == kgr_SHORT_565_RGB) return mixChannels(shortChannels, round, p, xWeight, yWeight);
  if (pixelType == kgr_LONG_RGB) return mixChannels(rgb, truncate, p, xWeight, yWeight);
  return mixChannels(argb, truncate, p, xWeight, yWeight);
}

void scaleColour(kgr_Bitmap& destination, const kgr_Section& to, const kgr_Bitmap& source,
                 const kgr_Section& from) {
  // Dividing by the full target width keeps the positions short of the last column: three columns
  // onto four end at 1.5, halfway between columns 1 and 2.
  const float xStep = float(from.width - 1) / float(to.width);
  const float yStep = float(from.height - 1) / float(to.height);
  krt_TmplArr<Place> columns(to.width);
  float position = 0;
  for (Place& column : columns) {
    column = placeAt(position, nearestBelow(position), from.x, source.width);
    position += xStep;
  }
  position = 0;
  for (int32_t r = 0; r < to.height; ++r) {
    const Place y = placeAt(position, krt_toInt32(position), from.y, source.height);
    for (int32_t c = 0; c < to.width; ++c) {
      const Place& x = columns[c];
      // Mask bits aren't mixed: the pixel at the first column and row is taken as it is.
      if (destination.pixelType == kgr_BIT_MASK) {
        destination.setPixel(to.x + c, to.y + r, source.pixel(x.first, y.first));
        continue;
      }
      const uint32_t pixels[4] = {source.pixel(x.first, y.first), source.pixel(x.second, y.first),
                                  source.pixel(x.first, y.second),
                                  source.pixel(x.second, y.second)};
      destination.setPixel(to.x + c, to.y + r,
                           mixPixels(destination.pixelType, pixels, x.weight, y.weight));
    }
    position += yStep;
  }
}

}  // namespace

void kgr_Bitmap::copySectionBilinear(int32_t dstX, int32_t dstY, int32_t dstWidth,
                                     int32_t dstHeight, const kgr_Bitmap& source, int32_t srcX,
                                     int32_t srcY, int32_t srcWidth, int32_t srcHeight) {
  if (&source == this)
    return copySectionBilinear(dstX, dstY, dstWidth, dstHeight, kgr_Bitmap(source), srcX, srcY,
                               srcWidth, srcHeight);
  kgr_Section to{dstX, dstY, dstWidth, dstHeight};
  kgr_Section from{srcX, srcY, srcWidth, srcHeight};
  // The plain copy is tried only at the bitmap's origin. Elsewhere equal sizes are interpolated
  // too, and four colour columns onto four then advance by 0.75.
  if (dstX == 0 && dstY == 0 && kgr_copyEqualSection(*this, to, source, from)) return;
  if (!to.cutTo(*this) || !from.cutTo(source)) return;

  kgr_Bitmap converted;
  const bool sameType = source.pixelType == pixelType;
  // Scaling reads pixels of the target's type, so the whole source is converted first. The tables
  // have no conversion to grey or ARGB, so such targets take only sources of their own type. A
  // mask made from ARGB follows the alpha.
  if (!sameType)
    kgr_convertBitmap(converted, source, pixelType, alignmentExponent,
                      source.pixelType == kgr_LONG_ARGB && pixelType == kgr_BIT_MASK);
  const kgr_Bitmap& pixels = sameType ? source : converted;
  if (pixelType == kgr_BYTE_GRAY)
    scaleGray(*this, to, pixels, from);
  else if (pixelType != kgr_SHORT_555_RGB)  // these are never interpolated
    scaleColour(*this, to, pixels, from);
}
