/*
 * Checks kgr_Bitmap and the pixel helpers around it: memory layout, colour conversion, drawing,
 * and copying of sections with and without interpolation. Bitmaps are built from lists of pixel
 * values and read back into lists or rows of characters, so expectations show pixels and never row
 * padding. Shapes that don't fit and unsupported conversions must end in the fatal path, while
 * drawing on a bit mask only warns. A last round compares fingerprints of larger noisy pictures
 * for every pixel type, and a small do-nothing graphics class serves to test the counted pointer.
 */
#include "graphics/bitmap.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "graphics/graphics.h"
#include "kernel/basic/value_objs.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"
#include "support/warnings.h"

namespace {

// The height follows from the number of pixels, which must be a multiple of width. Rows are padded
// to multiples of 4 bytes (exponent 2).
kgr_Bitmap bitmapOf(int32_t type, int32_t width, const std::vector<uint32_t>& pixels) {
  kgr_Bitmap bitmap;
  bitmap.create(type, width, int32_t(pixels.size()) / width, 2);
  for (size_t i = 0; i < pixels.size(); ++i)
    bitmap.setPixel(int32_t(i) % width, int32_t(i) / width, pixels[i]);
  return bitmap;
}

// Goes through pixel() row by row, so padding bytes don't appear and values come as the pixel type
// returns them, sign extension included.
std::vector<uint32_t> pixelsOf(const kgr_Bitmap& bitmap) {
  std::vector<uint32_t> pixels;
  for (int32_t y = 0; y < bitmap.height; ++y)
    for (int32_t x = 0; x < bitmap.width; ++x) pixels.push_back(bitmap.pixel(x, y));
  return pixels;
}

using Pixels = std::vector<uint32_t>;

TEST(Bitmap, PadsItsRows) {
  // A row is rounded up to a multiple of 2 to the power of exponent bytes. Ten mask bits need 2
  // bytes, which stay 2 with exponent 0 and become 4 with exponent 2; three 16 bit pixels need 6
  // bytes and get 8.
  const struct {
    int32_t type, width, exponent, stride;
  } cases[] = {{kgr_BIT_MASK, 10, 2, 4},    {kgr_BIT_MASK, 10, 0, 2}, {kgr_BYTE_GRAY, 3, 2, 4},
               {kgr_BYTE_GRAY, 3, 0, 3},    {kgr_LONG_RGB, 3, 2, 12}, {kgr_SHORT_565_RGB, 3, 2, 8},
               {kgr_SHORT_555_RGB, 3, 0, 6}};
  for (const auto& c : cases) {
    kgr_Bitmap bitmap;
    bitmap.create(c.type, c.width, 2, c.exponent);
    EXPECT_EQ(bitmap.stride, c.stride);
    EXPECT_EQ(bitmap.size(), 2 * c.stride);
  }
}

TEST(Bitmap, RefusesShapesThatDoNotFit) {
  // The second shape also has 2 to the power of 32 bytes. INT32_MAX gray pixels fit by themselves,
  // but rounding the row up to 4 bytes passes the largest int32_t. The remaining rows have
  // negative sizes, exponents out of range and numbers that name no pixel type.
  const struct {
    int32_t type, width, height, exponent;
  } cases[] = {{kgr_LONG_RGB, 65536, 65536, 2},  // 0 bytes in 32 bits
               {kgr_LONG_RGB, 32768, 32768, 2},
               {kgr_BYTE_GRAY, INT32_MAX, 1, 2},
               {kgr_BYTE_GRAY, -1, 1, 2},
               {kgr_BYTE_GRAY, 1, -1, 2},
               {kgr_BYTE_GRAY, 1, 1, 29},
               {kgr_BYTE_GRAY, 1, 1, -1},
               {6, 1, 1, 2},
               {-1, 1, 1, 2}};
  for (const auto& c : cases)
    EXPECT_FATAL(kgr_Bitmap().create(c.type, c.width, c.height, c.exponent));
}

TEST(Bitmap, WrapsPixelsWithoutOwningThem) {
  uint8_t pixels[] = {1, 2, 3, 4};
  kgr_Bitmap copy;
  {
    kgr_Bitmap bitmap;
    // Exponent 0 makes the stride 2, so that the rows match the array, which has no padding.
    bitmap.wrap(pixels, kgr_BYTE_GRAY, 2, 2, 0);
    // Copying a wrapped bitmap copies its pixels: the later setPixel reaches the array but not the
    // copy, and the copy stays usable after the wrapper is gone.
    copy = bitmap;
    bitmap.setPixel(1, 1, 9);
  }
  EXPECT_EQ(pixels[3], 9);
  EXPECT_EQ(pixelsOf(copy), (Pixels{1, 2, 3, 4}));
  EXPECT_EQ(pixelsOf(kgr_Bitmap(copy)), pixelsOf(copy));
}

TEST(Bitmap, KeepsPixelsOfEveryType) {
  // 16 bit pixels are read as signed numbers, so 0xF800 comes back with its upper half filled with
  // ones. 555 pixels leave the top bit clear and show no such effect here.
  EXPECT_EQ(bitmapOf(kgr_SHORT_565_RGB, 1, {0xF800}).pixel(0, 0), 0xFFFFF800u);
  EXPECT_EQ(bitmapOf(kgr_SHORT_555_RGB, 1, {0x7C00}).pixel(0, 0), 0x7C00u);
  EXPECT_EQ(bitmapOf(kgr_LONG_ARGB, 1, {0x80123456}).pixel(0, 0), 0x80123456u);
  // Ten bits reach into a second byte of the row.
  const Pixels bits{1, 0, 0, 1, 1, 0, 1, 0, 0, 1};
  EXPECT_EQ(pixelsOf(bitmapOf(kgr_BIT_MASK, 10, bits)), bits);
}

TEST(PixelTypes, ConvertColours) {
  // A mask bit depends on the sum of the channels: 384 gives 0 and 385 gives 1, although both have
  // 128 as their truncated mean. Gray is that mean, 764 / 3 = 254. Alpha is kept by the ARGB type
  // and dropped by plain RGB.
  const struct {
    int32_t type;
    uint8_t r, g, b, a;
    uint32_t pixel;
  } packed[] = {
      {kgr_BIT_MASK, 128, 128, 128, 0, 0},      {kgr_BIT_MASK, 129, 128, 128, 0, 1},
      {kgr_BYTE_GRAY, 255, 255, 254, 0, 254},   {kgr_SHORT_555_RGB, 255, 0, 255, 0, 0x7C1F},
      {kgr_SHORT_565_RGB, 0, 255, 0, 0, 0x7E0}, {kgr_LONG_RGB, 1, 2, 3, 4, 0x010203},
      {kgr_LONG_ARGB, 1, 2, 3, 200, 0xC8010203}};
  for (const auto& c : packed)
    EXPECT_EQ(kgr_rgbaToPixel(c.type, c.r, c.g, c.b, c.a), c.pixel) << c.type;
  // Short channels are only shifted up, with zeros in the low bits: 31 becomes 248 and 63 becomes
  // 252, so white doesn't return as 255.
  EXPECT_EQ(kgr_pixelToRGB(kgr_SHORT_565_RGB, 0xFFFF), (kbs_RGB{248, 252, 248}));
  EXPECT_EQ(kgr_pixelToRGB(kgr_SHORT_555_RGB, 0x7FFF), (kbs_RGB{248, 248, 248}));
  EXPECT_EQ(kgr_pixelToRGB(kgr_BIT_MASK, 7), (kbs_RGB{255, 255, 255}));
}

TEST(Bitmap, ScalesIntensity) {
  kgr_Bitmap gray = bitmapOf(kgr_BYTE_GRAY, 2, {255, 3});
  // Fractions are cut off: 127.5 becomes 127 and 1.5 becomes 1.
  gray.scaleIntensity(0.5f);
  EXPECT_EQ(pixelsOf(gray), (Pixels{127, 1}));
  kgr_Bitmap colour = bitmapOf(kgr_LONG_ARGB, 1, {0x80102030});
  // Alpha isn't an intensity and keeps its 0x80.
  colour.scaleIntensity(2);
  EXPECT_EQ(pixelsOf(colour), (Pixels{0x80204060}));
  kgr_Bitmap mask = bitmapOf(kgr_BIT_MASK, 3, {1, 0, 1});
  // A mask has no intensities to scale. At 0.5 it stays as it is, while below that, at 0.4, its
  // bits are inverted.
  mask.scaleIntensity(0.5f);
  EXPECT_EQ(pixelsOf(mask), (Pixels{1, 0, 1}));
  mask.scaleIntensity(0.4f);
  EXPECT_EQ(pixelsOf(mask), (Pixels{0, 1, 0}));
}

// Drawing: a picture is given as its rows, '#' for a drawn pixel.
std::string drawn(int32_t type, int32_t width, int32_t height, auto draw) {
  // The rows show nonzero pixels, so this relies on create() giving a picture of zeros. draw runs
  // after it and may still change the clip rectangle.
  kgr_Bitmap bitmap;
  bitmap.create(type, width, height, 2);
  draw(bitmap);
  std::string rows;
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) rows += bitmap.pixel(x, y) ? '#' : '.';
    rows += ' ';
  }
  return rows;
}

TEST(Drawing, DrawsShapes) {
  const struct {
    const char* rows;
    int32_t width, height;
    void (*draw)(kgr_Bitmap&);
  } cases[] = {
      {"##... ..#.. ...## ", 5, 3, [](kgr_Bitmap& b) { b.drawLine(0, 0, 4, 2, 7); }},
      {"##... ..#.. ...## ", 5, 3, [](kgr_Bitmap& b) { b.drawLine(4, 2, 0, 0, 7); }},
      {"...# ..#. .#.. #... ", 4, 4, [](kgr_Bitmap& b) { b.drawLine(3, 0, 0, 3, 7); }},
      {"..#. .### ..#. ", 4, 3,
       [](kgr_Bitmap& b) {
         // Both lines leave the picture; what lies inside is drawn as if they had not been cut.
         b.drawLine(9, 1, 1, 1, 7);
         b.drawLine(2, -5, 2, 5, 7);
       }},
      {"#... #... .#.. ", 4, 3, [](kgr_Bitmap& b) { b.drawLine(-1, -2, 1, 2, 7); }},
      {"##. #.. #.. ", 3, 3,
       [](kgr_Bitmap& b) {
         // A rectangle one pixel high or wide is a plain line.
         b.drawRect(0, 0, 2, 1, 7);
         b.drawRect(0, 0, 1, 3, 7);
       }},
      {"###. ..#. ###. .... ", 4, 4, [](kgr_Bitmap& b) { b.drawRect(-2, 0, 5, 3, 7); }},
      {"### ### ", 3, 2, [](kgr_Bitmap& b) { b.fillRect(-5, -5, INT32_MAX, 50, 7); }},
      {"... ... ", 3, 2,
       [](kgr_Bitmap& b) {
         // No width or no height means nothing to draw, not even an edge.
         b.fillRect(0, 0, 0, 5, 7);
         b.drawRect(0, 0, 3, 0, 7);
       }},
      {".##. #### #### .##. ", 4, 4, [](kgr_Bitmap& b) { b.fillOval(0, 0, 4, 4, 7); }},
      {".##. #..# #..# .##. ", 4, 4, [](kgr_Bitmap& b) { b.drawOval(0, 0, 4, 4, 7); }},
      {"..###.. .#####. ####### .#####. ..###.. ", 7, 5,
       [](kgr_Bitmap& b) { b.fillOval(0, 0, 7, 5, 7); }},
      {"..###.. .#...#. #.....# .#...#. ..###.. ", 7, 5,
       [](kgr_Bitmap& b) { b.drawOval(0, 0, 7, 5, 7); }},
      {".#. ", 3, 1,
       [](kgr_Bitmap& b) {
         // The upper clip bound is exclusive: 1 to 2 leaves column 1 alone. The loop also tries
         // columns outside the bitmap.
         b.clipXMin = 1, b.clipXMax = 2;
         for (int32_t x = -1; x < 4; ++x) b.drawPixel(x, 0, 7);
       }},
      {"... .#. ... ", 3, 3,
       [](kgr_Bitmap& b) {
         // Each of these shapes crosses the one pixel left open, so anything more in the result
         // was drawn past the clip rectangle.
         b.clipXMin = b.clipYMin = 1, b.clipXMax = b.clipYMax = 2;
         b.drawLine(0, 0, 2, 2, 7);
         b.drawLine(1, 0, 1, 2, 7);
         b.fillOval(0, 0, 3, 3, 7);
       }},
      {"### ### ", 3, 2,
       [](kgr_Bitmap& b) {
         b.clipXMin = b.clipYMin = 1;
         b.create(b.pixelType, 3, 2, 2);  // a new picture, whole again
         b.fillRect(0, 0, 3, 2, 7);
       }},
  };
  // One type each for pixels of one, two and four bytes. The fill value 7 is nonzero in all of
  // them.
  for (const auto& c : cases)
    for (const int32_t type : {kgr_BYTE_GRAY, kgr_SHORT_565_RGB, kgr_LONG_RGB})
      EXPECT_EQ(drawn(type, c.width, c.height, c.draw), c.rows) << type;
}

TEST(Drawing, LeavesBitMasksAlone) {
  // Must exist before the drawing call to collect its warning. The text is compared in full,
  // signature included.
  const Warnings warnings;
  kgr_Bitmap mask = bitmapOf(kgr_BIT_MASK, 2, {0, 0});
  mask.fillRect(0, 0, 2, 1, 1);
  EXPECT_EQ(pixelsOf(mask), (Pixels{0, 0}));
  ASSERT_EQ(warnings.texts.size(), 1u);
  EXPECT_EQ(warnings.texts[0],
            "void kgr_Bitmap::fillRect( int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, "
            "uint32 fillA ): drawing on 1 bit bitmaps not supported");
}

TEST(Drawing, MovesOverlappingBlocks) {
  // The blocks overlap, so each pixel must be read before it is overwritten: a shift by 1 turns 1,
  // 2, 3 into 1, 1, 2, where a careless copy from the left would give 1, 1, 1. Pixels that nothing
  // moves onto keep their value. INT32_MAX moves everything out of the picture and must not
  // overflow.
  const struct {
    int32_t deltaX, deltaY;
    Pixels expected;
  } cases[] = {{1, 0, {1, 1, 2, 4, 4, 5, 7, 7, 8}},   {-1, 0, {2, 3, 3, 5, 6, 6, 8, 9, 9}},
               {0, 1, {1, 2, 3, 1, 2, 3, 4, 5, 6}},   {0, -1, {4, 5, 6, 7, 8, 9, 7, 8, 9}},
               {-1, -1, {5, 6, 3, 8, 9, 6, 7, 8, 9}}, {INT32_MAX, 0, {1, 2, 3, 4, 5, 6, 7, 8, 9}}};
  for (const auto& c : cases) {
    kgr_Bitmap bitmap = bitmapOf(kgr_SHORT_555_RGB, 3, {1, 2, 3, 4, 5, 6, 7, 8, 9});
    bitmap.move(0, 0, 3, 3, c.deltaX, c.deltaY);
    EXPECT_EQ(pixelsOf(bitmap), c.expected);
  }
  // The 4 in the last column is neither moved nor overwritten, so the third column keeps its 3.
  kgr_Bitmap clipped = bitmapOf(kgr_BYTE_GRAY, 4, {1, 2, 3, 4});
  clipped.clipXMax = 3;
  clipped.move(0, 0, 4, 1, -1, 0);  // what lies behind the clip rectangle stays
  EXPECT_EQ(pixelsOf(clipped), (Pixels{2, 3, 3, 4}));
}

// Marks a conversion that must end in the fatal path. It works only as long as no case expects
// this value as a pixel.
constexpr uint32_t fatal = 0xDEAD;

// The same pixel through both conversions: of a whole bitmap and of a section.
TEST(Conversion, TurnsPixelsIntoOtherTypes) {
  // The two ways differ. A whole bitmap supports fewer of these pairs, sets a mask bit for the
  // gray value 0x7F and keeps the alpha byte on the way to RGB; a section compares with a
  // threshold and drops the alpha. Gray 0x14 in 565 is 2, 5 and 2 in the three channels, which
  // gives 0x10A2.
  const struct {
    int32_t from, to;
    uint32_t pixel, bitmap, section;
  } cases[] = {
      {kgr_BIT_MASK, kgr_BYTE_GRAY, 1, fatal, 0xFF},
      {kgr_BIT_MASK, kgr_LONG_RGB, 1, 0xFFFFFF, 0xFFFFFF},
      {kgr_BIT_MASK, kgr_LONG_ARGB, 1, fatal, 0xFF000000},
      {kgr_BYTE_GRAY, kgr_BIT_MASK, 0x7F, 1, 0},
      {kgr_BYTE_GRAY, kgr_SHORT_555_RGB, 0xFF, fatal, 0x7FFF},
      {kgr_BYTE_GRAY, kgr_SHORT_565_RGB, 0x14, 0x10A2, 0x10A2},
      {kgr_BYTE_GRAY, kgr_LONG_RGB, 0x80, 0x808080, 0x808080},
      {kgr_BYTE_GRAY, kgr_LONG_ARGB, 0x80, fatal, 0xFF808080},
      {kgr_SHORT_555_RGB, kgr_SHORT_565_RGB, 0x7FFF, fatal, 0xFFFFFFDF},
      {kgr_SHORT_555_RGB, kgr_LONG_RGB, 0x7C1F, 0xF800F8, 0xF800F8},
      {kgr_SHORT_565_RGB, kgr_SHORT_555_RGB, 0xF81F, fatal, 0xFFFFFC1F},
      {kgr_SHORT_565_RGB, kgr_LONG_RGB, 0xFFFF, 0xF8FCF8, 0xF8FCF8},
      {kgr_SHORT_565_RGB, kgr_BYTE_GRAY, 0xFFFF, fatal, fatal},
      {kgr_LONG_RGB, kgr_SHORT_555_RGB, 0xFF00FF, fatal, 0x7C1F},
      {kgr_LONG_RGB, kgr_SHORT_565_RGB, 0x00FF00, 0x7E0, 0x7E0},
      {kgr_LONG_RGB, kgr_BIT_MASK, 0x000100, 1, fatal},
      {kgr_LONG_RGB, kgr_LONG_ARGB, 0x123456, fatal, 0xFF123456},
      {kgr_LONG_ARGB, kgr_LONG_RGB, 0x80123456, 0x80123456, 0x123456},
      {kgr_LONG_ARGB, kgr_BIT_MASK, 0x80123456, fatal, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.from << " to " << c.to);
    // Two equal pixels let convert() be checked on the second one, and shrinking them to one
    // column can't change the value.
    const kgr_Bitmap source = bitmapOf(c.from, 2, {c.pixel, c.pixel});
    kgr_Bitmap bitmap;
    kgr_Bitmap section = bitmapOf(c.to, 1, {0});
    // The conversion is passed as a function, because it must run inside EXPECT_FATAL when it is
    // meant to fail.
    const auto check = [](uint32_t expected, const auto& convert) {
      if (expected == fatal)
        EXPECT_FATAL(convert());
      else
        EXPECT_EQ(convert(), expected);
    };
    check(c.bitmap, [&] {
      bitmap.convert(source, c.to, 2, false);
      return bitmap.pixel(1, 0);
    });
    check(c.section, [&] {
      section.copySection(0, 0, 1, 1, source, 0, 0, 2, 1);
      return section.pixel(0, 0);
    });
  }
}

TEST(Conversion, UsesAlpha) {
  const kgr_Bitmap source = bitmapOf(kgr_LONG_ARGB, 1, {0x80123456});
  // With the last argument true the picture shows the alpha, here 0x80, as gray and ignores the
  // colour. In 565 that is 16, 32 and 16, or 0x8410, sign extended.
  const struct {
    int32_t type;
    uint32_t pixel;
  } cases[] = {{kgr_BIT_MASK, 1}, {kgr_SHORT_565_RGB, 0xFFFF8410}, {kgr_LONG_RGB, 0x808080}};
  kgr_Bitmap bitmap;
  for (const auto& c : cases) {
    bitmap.convert(source, c.type, 2, true);
    EXPECT_EQ(bitmap.pixel(0, 0), c.pixel);
  }
  // The gray picture replaces the top byte of the colours, so 0xFF gives way to 0x40. Both
  // pictures must have the same size.
  bitmap.combineAlpha(bitmapOf(kgr_LONG_RGB, 1, {0xFF123456}), bitmapOf(kgr_BYTE_GRAY, 1, {0x40}),
                      kgr_LONG_ARGB, 2);
  EXPECT_EQ(bitmap.pixel(0, 0), 0x40123456u);
  EXPECT_FATAL(bitmap.combineAlpha(bitmapOf(kgr_LONG_RGB, 2, {1, 2}),
                                   bitmapOf(kgr_BYTE_GRAY, 1, {0x40}), kgr_LONG_ARGB, 2));
}

TEST(Sections, SampleTheNearestPixel) {
  // Target column i takes source column i * sourceWidth / width, cut to a whole number: for 3 to 2
  // columns these are 0 and 1.5, hence 10 and 11. In the last case the 9 becomes 4 first, which
  // gives columns 0, 1 and 2.
  const struct {
    int32_t width, sourceWidth;
    Pixels expected;
  } cases[] = {{8, 4, {10, 10, 11, 11, 12, 12, 13, 13}},
               {2, 4, {10, 12}},
               {2, 3, {10, 11}},
               {3, 9, {10, 11, 12}}};  // cut to the source's 4 columns and stretched
  const kgr_Bitmap source = bitmapOf(kgr_BYTE_GRAY, 4, {10, 11, 12, 13});
  for (const auto& c : cases) {
    kgr_Bitmap bitmap;
    bitmap.create(kgr_BYTE_GRAY, c.width, 1, 2);
    bitmap.copySection(0, 0, c.width, 1, source, 0, 0, c.sourceWidth, 1);
    EXPECT_EQ(pixelsOf(bitmap), c.expected);
  }
}

TEST(Sections, KeepWhatLiesAround) {
  kgr_Bitmap mask = bitmapOf(kgr_BIT_MASK, 5, {1, 1, 1, 1, 1});
  // Source columns 1 to 3 hold 0, 200, 0 and become the bits 0, 1, 0. The outer two bits share
  // their byte with them and must survive.
  mask.copySection(1, 0, 3, 1, bitmapOf(kgr_BYTE_GRAY, 4, {0, 0, 200, 0}), 1, 0, 3, 1);
  EXPECT_EQ(pixelsOf(mask), (Pixels{1, 0, 1, 0, 1}));
  kgr_Bitmap self = bitmapOf(kgr_LONG_ARGB, 3, {0x20000001, 0x20000002, 0x20000003});
  // Source and target overlap by one column; reading pixels already written would give 1, 1, 1 in
  // the low digits.
  self.copySection(1, 0, 2, 1, self, 0, 0, 2, 1);  // as it was before, alpha included
  EXPECT_EQ(pixelsOf(self), (Pixels{0x20000001, 0x20000001, 0x20000002}));
  // The first target lies wholly outside. The second stretches column 0 over columns -1 and 0, so
  // the only visible one gets its own value.
  self.copySection(3, 0, 2, 1, self, 0, 0, 2, 1);
  self.copySection(-1, 0, 2, 1, self, 0, 0, 1, 1);
  EXPECT_EQ(pixelsOf(self), (Pixels{0x20000001, 0x20000001, 0x20000002}));
}

TEST(Sections, ReachBeyond32767Columns) {
  kgr_Bitmap source;
  source.create(kgr_BYTE_GRAY, 80000, 1, 2);
  source.setPixel(70000, 0, 9);
  kgr_Bitmap bitmap = bitmapOf(kgr_BYTE_GRAY, 8, Pixels(8));
  // Each target column stands for 10000 source columns, so the last one reads column 70000, which
  // a 16 bit coordinate can't hold.
  bitmap.copySection(0, 0, 8, 1, source, 0, 0, 80000, 1);
  EXPECT_EQ(pixelsOf(bitmap), (Pixels{0, 0, 0, 0, 0, 0, 0, 9}));
}

TEST(Sections, Interpolate) {
  // The target is one pixel larger and the section starts at (1, 1), so a mix-up of target and
  // source coordinates would show. Only the section is returned.
  const auto scaled = [](int32_t type, int32_t width, int32_t height, const kgr_Bitmap& source) {
    kgr_Bitmap bitmap;
    bitmap.create(type, width + 1, height + 1, 2);
    bitmap.copySectionBilinear(1, 1, width, height, source, 0, 0, source.width, source.height);
    Pixels pixels;
    for (int32_t y = 1; y <= height; ++y)
      for (int32_t x = 1; x <= width; ++x) pixels.push_back(bitmap.pixel(x, y));
    return pixels;
  };
  // Gray reaches both ends: the step is (2 - 1) / (5 - 1) = 0.25 columns. A target one pixel wide
  // would divide by zero this way, and gives the first pixel instead.
  EXPECT_EQ(scaled(kgr_BYTE_GRAY, 5, 1, bitmapOf(kgr_BYTE_GRAY, 2, {0, 100})),
            (Pixels{0, 25, 50, 75, 100}));
  const kgr_Bitmap gray = bitmapOf(kgr_BYTE_GRAY, 2, {10, 20, 30, 40});
  EXPECT_EQ(scaled(kgr_BYTE_GRAY, 3, 3, gray), (Pixels{10, 15, 20, 20, 25, 30, 30, 35, 40}));
  EXPECT_EQ(scaled(kgr_BYTE_GRAY, 2, 2, gray), pixelsOf(gray));
  EXPECT_EQ(scaled(kgr_BYTE_GRAY, 1, 1, gray), (Pixels{10}));
  // Colours approach the last column: steps of half a pixel.
  EXPECT_EQ(scaled(kgr_LONG_RGB, 2, 1, bitmapOf(kgr_LONG_RGB, 2, {0x640A00, 0x001400})),
            (Pixels{0x640A00, 0x320F00}));
  // Gray turned into colour uses the colour steps, even at equal size: 10, then 15 between 10 and
  // 20, 20 between 10 and 30, and 25 amid all four.
  EXPECT_EQ(scaled(kgr_LONG_RGB, 2, 2, gray), (Pixels{0x0A0A0A, 0x0F0F0F, 0x141414, 0x191919}));
  EXPECT_EQ(scaled(kgr_LONG_ARGB, 2, 1, bitmapOf(kgr_LONG_ARGB, 2, {0xFF000000, 0x01000002})),
            (Pixels{0xFF000000, 0x80000001}));
  // Each channel goes from 0 to 3. Halfway, 1.5 is rounded up to 2, which gives 0x1042.
  EXPECT_EQ(scaled(kgr_SHORT_565_RGB, 2, 1, bitmapOf(kgr_SHORT_565_RGB, 2, {0x0000, 0x1863})),
            (Pixels{0x0000, 0x1042}));
  // Masks aren't blended: the steps 0, 0.5, 1 and 1.5 are cut to columns 0, 0, 1 and 1. An alpha
  // of 1 is enough to set the bit.
  EXPECT_EQ(scaled(kgr_BIT_MASK, 4, 1, bitmapOf(kgr_LONG_ARGB, 3, {0, 0x01000000, 0})),
            (Pixels{0, 0, 1, 1}));
  EXPECT_FATAL(scaled(kgr_BYTE_GRAY, 1, 1, bitmapOf(kgr_LONG_RGB, 1, {0})));
}

TEST(Sections, HaveTheSamePixelsEverywhere) {
  for (int32_t type = kgr_BIT_MASK; type <= kgr_LONG_ARGB; ++type) {
    Pixels noise(37 * 29);
    uint32_t value = 1;
    // The pixels come from a fixed sequence that wraps at 32 bits. Changing its numbers or the
    // sizes below changes the fingerprints.
    for (uint32_t& pixel : noise) pixel = value = value * 1664525 + 1013904223;
    if (type == kgr_BIT_MASK)
      for (uint32_t& pixel : noise) pixel = pixel >> 31;
    const kgr_Bitmap source = bitmapOf(type, 37, noise);
    kgr_Bitmap bitmap = bitmapOf(type, 100, Pixels(100 * 60));
    bitmap.copySection(1, 2, 61, 17, source, 3, 1, 30, 27);
    bitmap.copySectionBilinear(5, 20, 83, 40, source, 0, 0, 37, 29);
    // Masks can't be drawn on. The line starts and ends outside the bitmap, which brings clipping
    // into the fingerprint.
    if (type != kgr_BIT_MASK) {
      bitmap.drawLine(-7, 3, 120, 51, 0x5A5A5A5A);
      bitmap.drawOval(11, 5, 72, 49, 0xA5A5A5A5);
    }
    const Pixels pixels = pixelsOf(bitmap);
    expectBits("bitmap sections, pixel type " + std::to_string(type), pixels.data(),
               int64_t(pixels.size()));
  }
}

// The least that makes the abstract class usable; the tests need only an object of the right type.
class Target : public kgr_Graphics {
 public:
  krt_TmplPtr<kbs_Object> clone() const override { return krt_new<Target>(); }
  int32_t width() const override { return 0; }
  int32_t height() const override { return 0; }
  void setColor(int32_t, int32_t, int32_t) override {}
  void drawLine(int32_t, int32_t, int32_t, int32_t) override {}
  void fillRect(int32_t, int32_t, int32_t, int32_t) override {}
  void drawCircle(int32_t, int32_t, int32_t) override {}
  void drawDot(int32_t, int32_t, int32_t) override {}
  void drawBitmap(int32_t, int32_t, int32_t, int32_t, const kgr_Bitmap&, int32_t, int32_t, int32_t,
                  int32_t) override {}
};

TEST(Graphics, PointersHoldOnlyTargets) {
  // clone() puts the object on the heap, where counted pointers can own it; the temporary itself
  // is gone after this line.
  const krt_TmplPtr<kbs_Object> target = Target().clone();
  kgr_GraphicsPtr pointer;
  // assign() returns the pointer itself. It shares the object, so the count rises to 2 and falls
  // back once nullptr is assigned. An object of another class is refused at run time.
  EXPECT_EQ(pointer.assign(target).get(), target.get());
  EXPECT_EQ(target->count, 2u);
  pointer.assign(nullptr);
  EXPECT_EQ(target->count, 1u);
  EXPECT_FATAL(pointer.assign(krt_new<kbs_IntObj>(1)));
}

}  // namespace
