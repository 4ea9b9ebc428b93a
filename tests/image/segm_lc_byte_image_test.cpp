/*
 * Tests an image made of a luminance plane and a chrominance plane that may be coarser by a power
 * of two and shifted by an offset. Most cases build their input with picture, which goes through
 * the text reader, and judge results with pairOf, the definition of which pair belongs to a pixel.
 * Copying, cutting, scaling, converting and changing the ratio are all held to that mapping.
 * Chrominance planes carry their own coordinates as values, so a wrong shift shows up as a wrong
 * number.
 */
#include "image/segm_lc_byte_image.h"

#include "image/rgb_byte_image.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "pixels.h"
#include "support/expect_fatal.h"
#include "support/vector_levels.h"

using Bytes = std::vector<uint8_t>;
using Pairs = std::vector<kbs_UV>;
using Size = std::pair<int32_t, int32_t>;

// Lets GoogleTest print pairs as numbers; streamed directly, the bytes would appear as characters.
static void PrintTo(const kbs_UV& p, std::ostream* out) {
  *out << "(" << int(p.u) << ", " << int(p.v) << ")";
}

static Size sizeOf(const kim_Image& image) { return {image.width(), image.height()}; }

// Pairs that tell where they stand in their plane.
static kim_UVByteImage places(int32_t width, int32_t height) {
  // Values are coordinates cut to a byte, so they are distinct only up to 256 columns and rows.
  kim_UVByteImage plane(width, height);
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x) plane(x, y) = {uint8_t(x), uint8_t(y)};
  return plane;
}

// A picture whose planes are of the given sizes, read from its text form.
static kim_SegmLCByteImage picture(Size luminance, Size chrominance, int32_t ratio, int32_t offsetX,
                                   int32_t offsetY) {
  // Repeated calls must yield the same grey picture for the same size, because several tests build
  // a second picture and expect it to be equal.
  kbs_String grey, pairs;
  randomGrey(luminance.first, luminance.second).writeToString(grey);
  places(chrominance.first, chrominance.second).writeToString(pairs);
  kim_SegmLCByteImage image;
  image.readFromString(krt_String().format(
      "kim_SegmLCByteImage 1.01 luminance image (y):\n%slog2SizeRatio = %i\nuvOffsetX = %i\n"
      "uvOffsetY = %i\nchrominance image (uv):\n%s",
      grey.c_str(), ratio, offsetX, offsetY, pairs.c_str()));
  return image;
}

// By its definition: the pair of each pixel.
static kbs_UV pairOf(const kim_SegmLCByteImage& image, int32_t x, int32_t y) {
  // The offset is added before the shift, so it counts in luminance pixels. With ratio 1 and
  // offset 1, pixels 0 to 3 use the pair columns 0, 1, 1 and 2.
  return image.uv()((x + image.uvOffsetX()) >> image.log2SizeRatio(),
                    (y + image.uvOffsetY()) >> image.log2SizeRatio());
}

TEST(SegmLCByteImage, SharesThePlanesItIsGiven) {
  // The ratio is the smallest one at which the chrominance is wide enough. For 640 pixels, 321 and
  // 320 columns suffice at ratio 1 and 160 at ratio 2, but 159 needs ratio 3, where 80 would do.
  const struct {
    int32_t grey, chroma, ratio;
  } cases[] = {{640, 640, 0}, {640, 320, 1}, {640, 321, 1},
               {640, 160, 2}, {640, 159, 3}, {0, 0, 0}};
  kim_SegmLCByteImage image;
  for (const auto& c : cases) {
    image.setImages(krt_new<kim_ByteImage>(c.grey, 1), krt_new<kim_UVByteImage>(c.chroma, 1));
    EXPECT_EQ(image.log2SizeRatio(), c.ratio) << c.chroma;
  }
  const kim_ByteImagePtr grey = krt_new<kim_ByteImage>(2, 1);
  image.setImages(grey, krt_new<kim_UVByteImage>(1, 1));
  image.y()(0, 0) = 9;
  EXPECT_EQ((*grey)(0, 0), 9);
  // Clearing lets go of the shared planes without emptying them, and the ratio outlives it. The
  // setSize below therefore still works at ratio 1 and rounds up: 7 by 8 pixels get 4 by 4 pairs.
  image.clear();
  EXPECT_EQ(grey->width(), 2);
  EXPECT_EQ(image.log2SizeRatio(), 1);
  image.setSize(7, 8);
  EXPECT_EQ(sizeOf(image.uv()), Size(4, 4));
  EXPECT_FATAL(image.setImages(grey, krt_new<kim_UVByteImage>()));
  EXPECT_FATAL(image.setImages(nullptr, krt_new<kim_UVByteImage>()));
  EXPECT_FATAL(image.capacity());
}

TEST(SegmLCByteImage, TakesOverOtherImages) {
  // Four pixels shifted by one reach pair column (3 + 1) >> 1 = 2, which is why three columns are
  // needed.
  kim_SegmLCByteImage image = picture({4, 2}, {3, 1}, 1, 1, 0);
  const kim_SegmLCByteImage copy(image);
  EXPECT_TRUE(copy == image);
  EXPECT_TRUE(*image.clone() == image);
  EXPECT_NE(&copy.y(), &image.y());
  EXPECT_FALSE(picture({4, 2}, {3, 1}, 1, 0, 0) == image);
  EXPECT_FALSE(picture({4, 2}, {3, 2}, 1, 1, 0) == picture({4, 2}, {3, 2}, 1, 1, 1));
  kim_SegmLCByteImage other(image);
  // Had the copy shared its chrominance, this write would change both images and they would still
  // compare equal.
  other.uv()(2, 0).v = 99;
  EXPECT_FALSE(other == image);
  // The argument is the image's own luminance plane, so assign must not destroy it before reading
  // it. Grey input gets a neutral pair of 128 for each of the 4 * 2 pixels, and the old offset is
  // dropped.
  image.assign(image.y());
  EXPECT_TRUE(image.y() == copy.y());
  EXPECT_EQ(pixelsOf(image.uv()), Pairs(8, {128, 128}));
  EXPECT_EQ(image.uvOffsetX(), 0);
  EXPECT_FATAL(image.assign(kim_FloatImage(1, 1)));
  image.setSize(5, 0);
  EXPECT_EQ(sizeOf(kim_RGBByteImage(image)), Size(5, 0));
}

TEST(SegmLCByteImage, HalvesAndDoublesPlanes) {
  atEveryVectorLevel([] {
    // Halved sizes round up. In the block case 1, 2, 4 and 5 average to 3, and the edge pair 3 and
    // 6 gives 4, as 4.5 is rounded down. On the five-pixel ramp the linear results equal columns
    // 1, 3 and 4, the last one standing in for a missing column 5.
    const struct {
      Size from;
      Bytes pixels;
      kim_ResamplingKind kind;
      Size to;
      Bytes expected;
    } cases[] = {
        {{3, 3}, {1, 2, 3, 4, 5, 6, 7, 8, 9}, kim_BLOCK_RESAMPLING, {2, 2}, {3, 4, 7, 9}},
        {{4, 1}, {10, 20, 30, 40}, kim_LINEAR_RESAMPLING, {2, 1}, {20, 36}},
        {{5, 1}, {10, 20, 30, 40, 50}, kim_LINEAR_RESAMPLING, {3, 1}, {20, 40, 50}},
        {{3, 3},
         {10, 20, 30, 40, 50, 60, 70, 80, 90},
         kim_LINEAR_RESAMPLING,
         {2, 2},
         {50, 60, 80, 90}},
        {{2, 2}, {0, 100, 100, 200}, kim_LINEAR_RESAMPLING, {1, 1}, {124}},
        {{0, 0}, {}, kim_BLOCK_RESAMPLING, {0, 0}, {}},
    };
    for (const auto& c : cases) {
      const auto source = imageOf<kim_ByteImage>(c.from.first, c.from.second, c.pixels);
      kim_ByteImage halved;
      kim_halveLuminance(source, halved, c.kind);
      EXPECT_EQ(sizeOf(halved), c.to);
      EXPECT_EQ(pixelsOf(halved), c.expected);
      kim_UVByteImage pairs(c.from.first, c.from.second);
      for (int32_t i = 0; i < pairs.size(); ++i) pairs.data()[i] = {c.pixels[i], c.pixels[i]};
      // Reads from a temporary copy, because halving a plane into itself is a fatal error, as
      // checked further down. Both bytes of a pair hold the luminance value, so one list of
      // expected values serves both planes.
      kim_halveChrominance(kim_UVByteImage(pairs), pairs, c.kind);
      for (int32_t i = 0; i < pairs.size(); ++i)
        EXPECT_EQ(pairs.data()[i], (kbs_UV{c.expected[i], c.expected[i]}));
    }
    auto pairs = imageOf<kim_UVByteImage>(2, 1, {{10, 20}, {30, 40}});
    kim_UVByteImage doubled;
    kim_doubleChrominance(pairs, doubled, kim_BLOCK_RESAMPLING);
    EXPECT_EQ(pixelsOf(doubled), (Pairs{{10, 20},
                                        {10, 20},
                                        {30, 40},
                                        {30, 40},  //
                                        {10, 20},
                                        {10, 20},
                                        {30, 40},
                                        {30, 40}}));
    EXPECT_FATAL(kim_halveChrominance(pairs, pairs, kim_BLOCK_RESAMPLING));
    EXPECT_FATAL(kim_doubleChrominance(pairs, pairs, kim_BLOCK_RESAMPLING));
    EXPECT_FATAL(kim_halveChrominance(pairs, doubled, kim_ResamplingKind(3)));
    // Linear doubling puts each old pair in an odd column and the mean of its neighbours in the
    // even one: column 2 is the mean of 10 and 30, that is 20. Column 0 has no left neighbour and
    // repeats the first pair. This kind may work in place, while the block kind may not.
    kim_doubleChrominance(pairs, pairs, kim_LINEAR_RESAMPLING);  // in place
    EXPECT_EQ(pixelsOf(pairs), (Pairs{{10, 20},
                                      {10, 20},
                                      {20, 30},
                                      {30, 40},  //
                                      {10, 20},
                                      {10, 20},
                                      {20, 30},
                                      {30, 40}}));
  });
}

// Every way to full resolution keeps the pair of each pixel.
TEST(SegmLCByteImage, KeepsTheColourOfEachPixel) {
  // The chrominance sizes have to cover the last pixel. For 9 by 7 at ratio 2 with offsets 3 and
  // 2, the last indices are (8 + 3) >> 2 = 2 and (6 + 2) >> 2 = 2, hence 3 by 3. The case with 5
  // by 4 pairs has one row to spare.
  const struct {
    Size luminance, chrominance;
    int32_t ratio, offsetX, offsetY;
  } cases[] = {{{4, 2}, {2, 1}, 1, 0, 0}, {{5, 3}, {3, 2}, 1, 0, 0},  {{5, 3}, {3, 2}, 1, 1, 0},
               {{9, 7}, {3, 3}, 2, 3, 2}, {{33, 9}, {5, 2}, 3, 0, 7}, {{3, 2}, {3, 2}, 0, 0, 0},
               {{3, 2}, {5, 4}, 0, 2, 1}, {{1, 4}, {1, 2}, 1, 0, 0}};
  for (const auto& c : cases) {
    const auto source = picture(c.luminance, c.chrominance, c.ratio, c.offsetX, c.offsetY);
    const kim_RGBByteImage colours(source);
    kim_SegmLCByteImage full(source);
    full.setLog2SizeRatio(0, kim_BLOCK_RESAMPLING);
    for (int32_t y = 0; y < source.height(); ++y)
      for (int32_t x = 0; x < source.width(); ++x) {
        // Converting the pixel on its own, with just its pair, shows that no neighbouring colour
        // leaks into it during the full conversion.
        kim_SegmLCByteImage pixel;
        pixel.setSize(1, 1);
        pixel.y()(0, 0) = source.y()(x, y);
        pixel.uv()(0, 0) = pairOf(source, x, y);
        ASSERT_EQ(colours(x, y), kim_RGBByteImage(pixel)(0, 0)) << c.ratio << " " << x << " " << y;
        ASSERT_EQ(pairOf(full, x, y), pairOf(source, x, y)) << c.ratio << " " << x << " " << y;
      }
    // And so does every section.
    for (int32_t x = 0; x < source.width(); ++x) {
      kim_SegmLCByteImage section;
      // The section starts one row above the picture and must be cut back to row 0. Starting at
      // each column in turn also lands inside chrominance blocks, so the section needs an offset
      // of its own: at ratio 2 and offset 3, column 2 lies at (2 + 3) >> 2 = 1 with 1 left over.
      section.assignSection(source, kts_IntRect(x, -1, source.width(), source.height()));
      EXPECT_EQ(section.log2SizeRatio(), c.ratio);
      EXPECT_EQ(sizeOf(section), Size(source.width() - x, source.height()));
      for (int32_t i = 0; i < section.size(); ++i) {
        const int32_t sx = i % section.width();
        const int32_t sy = i / section.width();
        ASSERT_EQ(pairOf(section, sx, sy), pairOf(source, x + sx, sy)) << x << " " << i;
        ASSERT_EQ(section.y()(sx, sy), source.y()(x + sx, sy));
      }
    }
  }
}

TEST(SegmLCByteImage, ChangesItsRatio) {
  auto image = picture({8, 8}, {8, 8}, 0, 0, 0);
  // Blocks of four columns holding 0 to 3 and 4 to 7 average to 1.5 and 5.5, which round down to 1
  // and 5.
  image.setLog2SizeRatio(2, kim_BLOCK_RESAMPLING);
  EXPECT_EQ(pixelsOf(image.uv()), (Pairs{{1, 1}, {5, 1}, {1, 5}, {5, 5}}));
  image.setLog2SizeRatio(1, kim_LINEAR_RESAMPLING);
  EXPECT_EQ(sizeOf(image.uv()), Size(4, 4));
  // Going back to ratio 1, this even position is the mean of all four pairs: (1 + 5) / 2 = 3 in
  // both directions.
  EXPECT_EQ(image.uv()(2, 2), (kbs_UV{3, 3}));
  // Doubling turns 3 columns into 6. An offset of 3 pixels is one whole column of two plus 1, so
  // one column is dropped and the offset becomes 1. The rows are cut from 6 to the 4 that eight
  // unshifted pixels need.
  image = picture({8, 8}, {3, 3}, 2, 3, 0);
  image.setLog2SizeRatio(1, kim_LINEAR_RESAMPLING);
  EXPECT_EQ(image.uvOffsetX(), 1);
  EXPECT_EQ(sizeOf(image.uv()), Size(5, 4));
  EXPECT_EQ(image.uv()(0, 0), (kbs_UV{0, 0}));
  image.clear();
  // An empty image has no pairs to resample but still takes on the ratio.
  image.setLog2SizeRatio(5, kim_BLOCK_RESAMPLING);
  EXPECT_EQ(image.log2SizeRatio(), 5);
  EXPECT_FATAL(image.setLog2SizeRatio(-1, kim_BLOCK_RESAMPLING));
}

TEST(SegmLCByteImage, HalvesForPyramids) {
  for (int32_t offset : {0, 1})
    for (const auto kind : {kim_BLOCK_RESAMPLING, kim_LINEAR_RESAMPLING}) {
      const auto source = picture({7, 5}, {4, 3}, 1, offset, offset);
      kim_SegmLCByteImage halved;
      halved.halve(source, kind);
      // Both planes round up: 7 by 5 becomes 4 by 3, whose pairs at the unchanged ratio are 2 by
      // 2. The source's offset must be worked into the new pairs, since the result starts at 0.
      EXPECT_EQ(sizeOf(halved), Size(4, 3));
      EXPECT_EQ(sizeOf(halved.uv()), Size(2, 2));
      EXPECT_EQ(halved.log2SizeRatio(), 1);
      EXPECT_EQ(halved.uvOffsetX(), 0);
      EXPECT_TRUE(source == picture({7, 5}, {4, 3}, 1, offset, offset));
      kim_ByteImage grey;
      kim_halveLuminance(source.y(), grey, kind);
      EXPECT_TRUE(halved.y() == grey);
    }
}

TEST(SegmLCByteImage, CutsSections) {
  const kim_ByteImage grey = randomGrey(10, 10);
  kim_SegmLCByteImage image = picture({4, 2}, {3, 1}, 1, 1, 0);
  // The part outside the picture is cut off, leaving 3 by 3 from the top left corner. The target's
  // earlier ratio and offset must not survive: a grey source gives one neutral pair for each
  // pixel.
  image.assignSection(grey, kts_IntRect(-2, -2, 3, 3));
  EXPECT_EQ(sizeOf(image.uv()), Size(3, 3));
  EXPECT_EQ(image.y()(2, 2), grey(2, 2));
  EXPECT_EQ(image.uv()(2, 2), (kbs_UV{128, 128}));
  const kim_RGBByteImage colours(picture({10, 10}, {10, 10}, 0, 0, 0));
  image.assignSection(colours, kts_IntRect(1, 2, 20, 9));
  const kim_SegmLCByteImage whole(colours);
  EXPECT_EQ(image.uv()(3, 4), whole.uv()(4, 6));
  // Cuts the image out of itself. Its origin was (1, 2) in the whole picture, so the new (1, 0) is
  // (1 + 1 + 1, 2 + 1 + 0) = (3, 3) there.
  image.assignSection(image, kts_IntRect(1, 1, 3, 2));
  EXPECT_EQ(image.uv()(1, 0), whole.uv()(3, 3));
  EXPECT_FATAL(image.assignSection(grey, kts_IntRect(10, 0, 12, 5)));
  EXPECT_FATAL(image.assignSection(kim_FloatImage(2, 2), kts_IntRect(0, 0, 1, 1)));
  // A section starting just past the last column of such an image yields no columns and no pairs,
  // whereas the same from a grey picture is fatal above.
  image.assignSection(picture({4, 2}, {2, 1}, 1, 0, 0), kts_IntRect(4, 0, 6, 2));
  EXPECT_EQ(sizeOf(image), Size(0, 2));
  EXPECT_EQ(image.uv().size(), 0);
}

TEST(SegmLCByteImage, Scales) {
  kim_SegmLCByteImage image;
  const kim_ByteImage grey = randomGrey(16, 16);
  const auto last = [&](const kts_IntRect& section, int32_t width, int32_t height) {
    return image.scale(grey, section, width, height).vecMax;
  };
  // The returned corner is where the part of the source really used ends. Nine columns scaled to 4
  // are used in steps of two, so 8 of them count: from column 1 this ends at 9, from column 0 at
  // 8. An empty section ends where it starts and leaves the image empty.
  EXPECT_EQ(last({0, 0, 16, 16}, 4, 4), kts_Int2DVec(16, 16));
  EXPECT_EQ(last({1, 0, 10, 8}, 4, 4), kts_Int2DVec(9, 8));
  EXPECT_EQ(last({-3, 0, 9, 8}, 4, 4), kts_Int2DVec(8, 8));  // cut to 9 columns
  EXPECT_EQ(last({3, 0, 3, 8}, 4, 4), kts_Int2DVec(3, 8));
  EXPECT_EQ(image.width(), 0);

  // Both planes like a grey picture, whatever the source's ratio.
  for (const auto& source :
       {picture({23, 19}, {23, 19}, 0, 0, 0), picture({23, 19}, {12, 10}, 1, 1, 0),
        picture({23, 19}, {7, 6}, 2, 3, 3)}) {
    // The expected chrominance comes from spreading the pairs to full resolution and scaling one
    // channel as if it were a grey picture. Scaling must therefore take the source's ratio and
    // offset into account.
    kim_SegmLCByteImage full(source);
    full.setLog2SizeRatio(0, kim_BLOCK_RESAMPLING);
    kim_ByteImage u(23, 19);
    for (int32_t i = 0; i < u.size(); ++i) u.data()[i] = full.uv().data()[i].u;
    // The section is 20 by 17, so the sizes mix shrinking, enlarging and an unchanged height.
    for (const Size& to : {Size(5, 30), Size(40, 4), Size(11, 9), Size(17, 17)}) {
      const kts_IntRect section(2, 1, 22, 18);
      image.scale(source, section, to.first, to.second);
      kim_ByteImage expected;
      expected.scale(source.y(), section, to.first, to.second);
      EXPECT_TRUE(image.y() == expected);
      expected.scale(u, section, to.first, to.second);
      ASSERT_EQ(sizeOf(image.uv()), to);
      for (int32_t i = 0; i < image.size(); ++i)
        ASSERT_EQ(image.uv().data()[i].u, expected.data()[i]) << source.log2SizeRatio();
      // Source and target are the same object here, so scale must not overwrite what it has yet to
      // read.
      kim_SegmLCByteImage self(source);
      self.scale(self, section, to.first, to.second);
      EXPECT_TRUE(self == image);
    }
    image.scale(source, 23, 19);
    EXPECT_TRUE(image == source);
  }
}

TEST(SegmLCByteImage, IsMirrored) {
  auto image = picture({3, 2}, {3, 2}, 0, 0, 0);
  image.mirror();
  image.flip();
  // Mirroring and flipping together turn the picture by half, so the pairs appear in exactly
  // reversed order.
  EXPECT_EQ(pixelsOf(image.uv()), (Pairs{{2, 1}, {1, 1}, {0, 1}, {2, 0}, {1, 0}, {0, 0}}));
  EXPECT_EQ(image.y()(0, 0), randomGrey(3, 2)(2, 1));
}

TEST(SegmLCByteImage, ReadsOldAndPictureForms) {
  const auto read = [](Size luminance, Size chrominance) {
    kbs_String grey, pairs;
    kim_ByteImage(luminance.first, luminance.second).writeToString(grey);
    kim_UVByteImage(chrominance.first, chrominance.second).writeToString(pairs);
    // The target starts out with an offset of 1, which the older text form does not mention;
    // reading must reset it and work out the ratio from the plane sizes.
    kim_SegmLCByteImage image = picture({4, 2}, {3, 1}, 1, 1, 0);
    image.readFromString(krt_String().format(
        "kim_SegmLCByteImage 1.00 luminance image (y):\n%schrominance image (uv):\n%s",
        grey.c_str(), pairs.c_str()));
    EXPECT_EQ(image.uvOffsetX(), 0);
    return image.log2SizeRatio();
  };
  EXPECT_EQ(read({64, 48}, {32, 24}), 1);
  EXPECT_EQ(read({64, 48}, {64, 48}), 0);
  // The width alone settles the ratio here, although the chrominance is as high as the luminance.
  EXPECT_EQ(read({64, 48}, {32, 48}), 1);
  EXPECT_FATAL(read({64, 48}, {0, 0}));
  EXPECT_FATAL(picture({4, 2}, {3, 1}, 31, 0, 0));
  EXPECT_FATAL(picture({4, 2}, {3, 1}, 1, -1, 0));
  EXPECT_FATAL(kim_RGBByteImage(picture({4, 2}, {0, 0}, 1, 0, 0)));  // no colour to be had

  const auto source = picture({4, 2}, {2, 1}, 1, 0, 0);
  // The PPM stream gives back an equal object. Through TIFF and BMP the image returns as it would
  // after a conversion to RGB and back, so the comparison goes through kim_RGBByteImage.
  for (int32_t mode : {ksm_TIFF, ksm_BMP, ksm_PPM}) {
    ksm_MemOutStream out(mode);
    source.write(out);
    ksm_MemInStream in(out.data(), uint64_t(out.size()), mode);
    kim_SegmLCByteImage back;
    back.read(in);
    if (mode == ksm_PPM)  // carries the object
      EXPECT_TRUE(back == source);
    else
      EXPECT_TRUE(back == kim_SegmLCByteImage(kim_RGBByteImage(source))) << mode;
  }
}
