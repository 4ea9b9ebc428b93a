// Two ways from one pixel type to another, which support different pairs and differ in some of the
// values: whole bitmaps turn into another type, and sections are copied onto an existing bitmap.
#include <algorithm>

#include "graphics/bitmap.h"
#include "graphics/section.h"
#include "kernel/runtime/convert.h"

namespace {

using Conversion = uint32_t (*)(uint32_t);

uint32_t same(uint32_t p) { return p; }

uint32_t maskToGray(uint32_t p) { return p ? 0xFF : 0; }
uint32_t maskTo555(uint32_t p) { return p ? 0x7FFF : 0; }
uint32_t maskTo565(uint32_t p) { return p ? 0xFFFF : 0; }
uint32_t maskToRGB(uint32_t p) { return p ? 0xFFFFFF : 0; }
// Set pixels become opaque black and clear ones fully transparent, while maskToRGB makes set
// pixels white.
uint32_t maskToARGB(uint32_t p) { return p ? 0xFF000000 : 0; }

// Splits the greys in the middle, 127 to 0 and 128 to 1, where notBlack sets the bit for every
// level above 0.
uint32_t highBit(uint32_t g) { return g >= 128; }
uint32_t notBlack(uint32_t p) { return (p & 0xFFFFFF) != 0; }
// The top five bits of g go into each channel, so 0xFF gives 0x7C00 | 0x3E0 | 0x1F = 0x7FFF. A g
// above 255 would spill from g >> 3 into green.
uint32_t grayTo555(uint32_t g) { return (g & 0xF8) << 7 | (g & 0xF8) << 2 | g >> 3; }
uint32_t grayTo565(uint32_t g) { return (g & 0xF8) << 8 | (g & 0xFC) << 3 | g >> 3; }
uint32_t grayToRGB(uint32_t g) { return g * 0x010101; }

// Red and green move up one bit and green's new lowest bit stays 0: white, 0x7FFF, becomes 0xFFDF
// and not 0xFFFF.
uint32_t from555To565(uint32_t p) { return (p & 0x1F) | (p << 1 & 0xFFC0); }
uint32_t from555ToRGB(uint32_t p) { return (p & 0x7C00) << 9 | (p & 0x3E0) << 6 | (p << 3 & 0xF8); }
uint32_t from565To555(uint32_t p) { return p >> 6 << 5 | (p & 0x1F); }  // p is sign-extended
// The masks drop the copies of the sign bit above bit 15. The channels aren't stretched to the
// full range: 0xFFFF gives 0xF8FCF8.
uint32_t from565ToRGB(uint32_t p) { return (p & 0xF800) << 8 | (p & 0x7E0) << 5 | (p << 3 & 0xF8); }
uint32_t rgbTo555(uint32_t p) { return (p & 0xF80000) >> 9 | (p & 0xF800) >> 6 | (p & 0xF8) >> 3; }
uint32_t rgbTo565(uint32_t p) { return (p & 0xF80000) >> 8 | (p & 0xFC00) >> 5 | (p & 0xF8) >> 3; }

uint32_t withoutAlpha(uint32_t p) { return p & 0xFFFFFF; }
uint32_t hasAlpha(uint32_t p) { return p >> 24 != 0; }
uint32_t highAlphaBit(uint32_t p) { return p >> 31; }
uint32_t alphaTo565(uint32_t p) { return grayTo565(p >> 24); }
uint32_t alphaToRGB(uint32_t p) { return grayToRGB(p >> 24); }

// Alpha bits in the result of toRGB are overwritten with 255, so opaque<same> doesn't keep the
// alpha of ARGB pixels.
template <Conversion toRGB>
uint32_t opaque(uint32_t p) {
  return toRGB(p) | 0xFF000000;
}

// Rows: the source's type; columns: the wanted one; null: no conversion.
constexpr Conversion bitmapConversions[6][6] = {
    {nullptr, nullptr, nullptr, maskTo565, maskToRGB, nullptr},
    {notBlack, nullptr, nullptr, grayTo565, grayToRGB, nullptr},
    {nullptr, nullptr, same, nullptr, from555ToRGB, nullptr},
    {nullptr, nullptr, nullptr, same, from565ToRGB, nullptr},
    {notBlack, nullptr, nullptr, rgbTo565, same, nullptr},
    {nullptr, nullptr, nullptr, rgbTo565, same, nullptr},
};
// Indexed by the wanted type, for ARGB sources whose alpha counts instead of their colour. Alpha
// 0x80 becomes 0x808080 in RGB; in a mask any alpha above 0 sets the bit.
constexpr Conversion alphaConversions[6] = {hasAlpha,   nullptr,    nullptr,
                                            alphaTo565, alphaToRGB, nullptr};

constexpr Conversion sectionConversions[6][6] = {
    {same, maskToGray, maskTo555, maskTo565, maskToRGB, maskToARGB},
    {highBit, same, grayTo555, grayTo565, grayToRGB, opaque<grayToRGB>},
    {nullptr, nullptr, same, from555To565, from555ToRGB, opaque<from555ToRGB>},
    {nullptr, nullptr, from565To555, same, from565ToRGB, opaque<from565ToRGB>},
    {nullptr, nullptr, rgbTo555, rgbTo565, same, opaque<same>},
    {highAlphaBit, nullptr, rgbTo555, rgbTo565, withoutAlpha, opaque<same>},
};

}  // namespace

void kgr_convertBitmap(kgr_Bitmap& destination, const kgr_Bitmap& source, int32_t pixelType,
                       int32_t alignmentExponent, bool useAlpha) {
  // create replaces the destination's pixels before the source is read, so the two can't be one
  // bitmap.
  krt_require(&destination != &source);
  destination.create(pixelType, source.width, source.height, alignmentExponent);
  const Conversion convert = source.pixelType == kgr_LONG_ARGB && useAlpha
                                 ? alphaConversions[pixelType]
                                 : bitmapConversions[source.pixelType][pixelType];
  krt_require(convert);
  for (int32_t y = 0; y < source.filledRows(); ++y)
    for (int32_t x = 0; x < source.width; ++x)
      destination.setPixel(x, y, convert(source.pixel(x, y)));
}

void kgr_Bitmap::convert(const kgr_Bitmap& source, int32_t newType, int32_t newExponent,
                         bool useAlpha) {
  // For mask, grey and ARGB bitmaps that keep their type this copy is the only way through: the
  // tables have no entry for them, so a change of alignment alone is refused.
  if (source.pixelType == newType && source.alignmentExponent == newExponent)
    *this = source;
  else
    kgr_convertBitmap(*this, source, newType, newExponent, useAlpha);
}

void kgr_Bitmap::combineAlpha(const kgr_Bitmap& colour, const kgr_Bitmap& alpha, int32_t newType,
                              int32_t newExponent) {
  create(newType, colour.width, colour.height, newExponent);
  krt_require(newType == kgr_LONG_ARGB && colour.pixelType == kgr_LONG_RGB &&
              alpha.pixelType == kgr_BYTE_GRAY);
  // The alpha bitmap may be larger; the excess is ignored. Colour 0x123456 with alpha 0x80 gives
  // 0x80123456.
  krt_require(alpha.width >= width && alpha.height >= height);
  for (int32_t y = 0; y < filledRows(); ++y)
    for (int32_t x = 0; x < width; ++x)
      setPixel(x, y, withoutAlpha(colour.pixel(x, y)) | alpha.pixel(x, y) << 24);
}

void kgr_Bitmap::copySection(int32_t dstX, int32_t dstY, int32_t dstWidth, int32_t dstHeight,
                             const kgr_Bitmap& source, int32_t srcX, int32_t srcY, int32_t srcWidth,
                             int32_t srcHeight) {
  // Pixels written here could be read again as source, so a copy stands in. It has another
  // address, and the second call gets past this test.
  if (&source == this)
    return copySection(dstX, dstY, dstWidth, dstHeight, kgr_Bitmap(source), srcX, srcY, srcWidth,
                       srcHeight);
  kgr_Section to{dstX, dstY, dstWidth, dstHeight};
  kgr_Section from{srcX, srcY, srcWidth, srcHeight};
  if (kgr_copyEqualSection(*this, to, source, from)) return;
  // Each section is cut to its own bitmap alone, and the steps below follow from the cut sizes: a
  // target that loses half its width doubles the step through the source.
  if (!to.cutTo(*this) || !from.cutTo(source)) return;
  const Conversion convert = sectionConversions[source.pixelType][pixelType];
  krt_require(convert);

  // Positions are sums of steps, not products: stored pictures depend on their rounding.
  krt_TmplArr<int32_t> columns(to.width);
  double position = 0;
  for (int32_t& column : columns) {
    // Two columns onto four: the positions 0, 0.5, 1 and 1.5 give the source columns 0, 0, 1 and
    // 1. The min keeps a position that was rounded up too far inside the section.
    column = from.x + std::min(krt_roundToInt32(float(position - 0.49999)), from.width - 1);
    position += double(from.width) / to.width;
  }
  position = 0;
  for (int32_t r = 0; r < to.height; ++r) {
    const int32_t y = from.y + std::min(krt_toInt32(position), from.height - 1);
    for (int32_t c = 0; c < to.width; ++c)
      setPixel(to.x + c, to.y + r, convert(source.pixel(columns[c], y)));
    position += double(from.height) / to.height;
  }
}
