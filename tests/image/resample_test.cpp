/*
 * Tests scaling, copying, rotating and sampling of grey, float and chroma images. Reference
 * repeats the scaling on whole pictures: it takes the section, halves columns and then rows while
 * the target is at most half as large, and mixes what remains. Random sections are compared with
 * it bit for bit, and the row functions are compared with their plain versions over many lengths.
 * The remaining tests use small pictures to fix borders, empty input, in-place use and unsupported
 * image types.
 */
#include "image/byte_rows.h"
#include "pixels.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"
#include "support/vector_levels.h"
#include "tensor/float2d_alt.h"

// The arithmetic of scaling, written down once more, step by step on whole pictures.
template <class Image>
struct Reference {
  using Pixel = PixelOf<Image>;
  static constexpr bool grey = std::is_same_v<Pixel, uint8_t>;

  // Bytes round halves up, so 1 and 2 give 2; floats take the exact mean.
  static Pixel half(Pixel a, Pixel b) {
    if constexpr (grey)
      return Pixel((a + b + 1) >> 1);
    else
      return (a + b) * 0.5f;
  }

  // Splits a source position into the left pixel i and the weight of pixel i + 1. The weight comes
  // from p + 1, whose rounding is part of the result: for the largest float below 2, p + 1 rounds
  // to 3, so i is 1 and the fraction 0, and the weight must be set to 1.
  static void position(float p, int32_t length, int32_t& i, float& weight) {
    const float t = p + 1;
    i = int32_t(p);
    weight = int32_t(t) == i ? 0 : t - float(int32_t(t));
    if (int32_t(t) > i + 1) weight = 1;
    // From the last pixel on, the pair is moved left and its right half gets all the weight, so i
    // + 1 stays inside. A length of 1 gives i = -1.
    if (i >= length - 1) {
      i = length - 2;
      weight = 1;
    }
  }

  // Enlarging spreads the first and last pixels over the whole target: 2 to 3 gives steps of 1/2
  // and positions 0, 0.5, 1. Shrinking uses from / to. Above 1, to is at least 2, so the division
  // is sound.
  static float step(int32_t from, int32_t to) {
    const float f = float(to) / float(from);
    return f < 1 ? 1 / f : f > 1 ? float(from - 1) / float(to - 1) : 1;
  }

  // Returns the section less the columns and rows dropped by halving, which is the part of the
  // source the result shows.
  static kts_IntRect scale(const Image& image, kts_IntRect section, int32_t width, int32_t height,
                           Image& result) {
    Image work;
    work.assignSection(image, section);
    // One column of work stands for unit source columns, so an odd one left over costs that many.
    // From 11 to 2: 11 drops 1 and becomes 5, 5 drops 2 and becomes 2, and 8 columns are shown.
    for (int32_t unit = 1; 2 * width <= work.width(); unit *= 2) {
      if (work.width() & 1) section.vecMax.x -= unit;
      Image next(work.width() / 2, work.height());
      for (int32_t y = 0; y < next.height(); ++y)
        for (int32_t x = 0; x < next.width(); ++x)
          next(x, y) = half(work(2 * x, y), work(2 * x + 1, y));
      work = next;
    }
    // Rows wait until all columns are halved; as bytes round at each halving, the other order
    // could give other values.
    for (int32_t unit = 1; 2 * height <= work.height(); unit *= 2) {
      if (work.height() & 1) section.vecMax.y -= unit;
      Image next(work.width(), work.height() / 2);
      for (int32_t y = 0; y < next.height(); ++y)
        for (int32_t x = 0; x < next.width(); ++x)
          next(x, y) = half(work(x, 2 * y), work(x, 2 * y + 1));
      work = next;
    }
    result = work;
    // At the wanted size the pixels are kept as they are, without mixing.
    if (work.width() == width && work.height() == height) return section;
    result.setSize(width, height);
    // Index -1 arises when an axis is one pixel long; it counts as 0 and has weight 0.
    const auto at = [&](int32_t x, int32_t y) { return x < 0 || y < 0 ? 0.0f : float(work(x, y)); };
    float py = 0;
    // Positions are summed step by step, here and along the row. Multiplying y by the step would
    // round differently and change bits.
    for (int32_t y = 0; y < height; ++y, py += step(work.height(), height)) {
      int32_t iy;
      float wy;
      position(py, work.height(), iy, wy);
      float px = 0;
      for (int32_t x = 0; x < width; ++x, px += step(work.width(), width)) {
        int32_t ix;
        float wx;
        position(px, work.width(), ix, wx);
        const float top = at(ix, iy) * (1 - wx) + at(ix + 1, iy) * wx;
        const float bottom = at(ix, iy + 1) * (1 - wx) + at(ix + 1, iy + 1) * wx;
        // For bytes the cast cuts the fraction instead of rounding it.
        result(x, y) = Pixel(top * (1 - wy) + bottom * wy);
      }
    }
    return section;
  }
};

template <class Image>
static void compareWithReference(const Image& image) {
  std::mt19937 random(5);
  const auto upTo = [&](int32_t n) { return int32_t(random() % uint32_t(n)) + 1; };
  for (int32_t round = 0; round < 400; ++round) {
    // Sections start between -9 and 10 and may end past the picture, so the repeated border is met
    // on all sides.
    const int32_t x = upTo(20) - 10;
    const int32_t y = upTo(20) - 10;
    const kts_IntRect section(x, y, x + upTo(110), y + upTo(50));
    // Every fifth round keeps the width and every seventh the height, which leaves that axis
    // unscaled.
    const int32_t width = round % 5 == 0 ? section.width() : upTo(120);
    const int32_t height = round % 7 == 0 ? section.height() : upTo(60);
    Image expected;
    const kts_IntRect covered = Reference<Image>::scale(image, section, width, height, expected);
    Image scaled;
    const kts_IntRect shown = scaled.scale(image, section, width, height);
    EXPECT_EQ(shown.vecMax, covered.vecMax);
    ASSERT_EQ(pixelsOf(scaled), pixelsOf(expected))
        << section.width() << "x" << section.height() << " to " << width << "x" << height;
    // The same image as source and target must give the same pixels.
    Image self(image);
    self.scale(self, section, width, height);
    ASSERT_TRUE(self == scaled);
  }
}

TEST(Resample, ScalesGreyLikeTheReference) {
  atEveryVectorLevel([] { compareWithReference(randomGrey(101, 47)); });
}
TEST(Resample, ScalesFloatsLikeTheReference) { compareWithReference(randomFloats(101, 47)); }

// Rows of all lengths and steps, so that every tail and every shuffle of the fast loops is met.
TEST(Resample, FastRowsEqualPlainOnes) {
  atEveryVectorLevel([] {
    using Plain = kim_ScalingRules<kim_ByteScaling, uint8_t>;
    // The halving loops read up to 2 · 299 pixels of a row, which 700 covers.
    const kim_ByteImage image = randomGrey(700, 2);
    const uint8_t* a = image.row(0);
    const uint8_t* b = image.row(1);
    for (int32_t from = 1; from < 330; from += from < 70 ? 1 : 23)
      for (int32_t to = from / 2 + 1; to < 2 * from + 80; to += to < 100 ? 1 : 17) {
        const kim_AxisTable columns(from, to);
        kim_LineArr<float> fast(to);
        std::vector<float> plain(to);
        kim_ByteScaling::mixColumns(a, from, columns, fast.data());
        Plain::mixColumns(a, from, columns, plain.data());
        ASSERT_EQ(std::vector<float>(fast.data(), fast.data() + to), plain) << from << " to " << to;
        std::vector<uint8_t> fastRow(to), plainRow(to);
        // The reversed row serves as a second one with the same length and range.
        const std::vector<float> other(plain.rbegin(), plain.rend());
        kim_ByteScaling::mixRows(plain.data(), other.data(), 0.3f, 0.7f, fastRow.data(), to);
        Plain::mixRows(plain.data(), other.data(), 0.3f, 0.7f, plainRow.data(), to);
        ASSERT_EQ(fastRow, plainRow) << to;
      }
    // Starts at 0, so an empty row is tried as well.
    for (int32_t count = 0; count < 300; ++count) {
      std::vector<uint8_t> fast(count), plain(count);
      kim_ByteScaling::halveColumns(a, fast.data(), count);
      Plain::halveColumns(a, plain.data(), count);
      ASSERT_EQ(fast, plain) << count;
      kim_ByteScaling::halveRows(a, b, fast.data(), count);
      Plain::halveRows(a, b, plain.data(), count);
      ASSERT_EQ(fast, plain) << count;
    }
  });
}

TEST(Resample, ScalesToTheLastPixel) {
  kim_ByteImage image;
  for (int32_t width = 3; width < 400; ++width) {
    image.scale(imageOf<kim_ByteImage>(2, 1, {0, 255}), width, 1);
    // The summed steps may end a little short of 1, and the cut then gives 254 instead of 255;
    // anything lower would mean that the last pixel was missed.
    ASSERT_GE(image.data()[width - 1], 254) << width;
  }
}

TEST(Resample, ScalesNothingToNothing) {
  const kim_ByteImage source = randomGrey(10, 10);
  kim_ByteImage image(3, 3);
  const auto size = [&] { return std::pair(image.width(), image.height()); };
  // The section has no width, yet the target gets its 4 · 5 pixels, all 0, and the section comes
  // back unchanged. A target without size empties the image instead.
  const kts_IntRect back = image.scale(source, kts_IntRect(2, 2, 2, 8), 4, 5);
  EXPECT_EQ(back.vecMax, kts_Int2DVec(2, 8));
  EXPECT_EQ(pixelsOf(image), std::vector<uint8_t>(20, 0));
  image.scale(source, 0, 5);
  EXPECT_EQ(size(), std::pair(0, 0));
  image.scale(source, -3, 5);
  EXPECT_EQ(size(), std::pair(0, 0));
  image.scale(kim_ByteImage(), kts_IntRect(0, 0, 5, 5), 2, 2);
  EXPECT_EQ(pixelsOf(image), std::vector<uint8_t>(4, 0));
  EXPECT_FATAL(image.scale(kim_UVByteImage(4, 4), 2, 2));
}

TEST(Resample, SectionsRepeatTheBorder) {
  const auto source = imageOf<kim_ByteImage>(5, 1, {10, 20, 30, 40, 50});
  kim_ByteImage image(6, 1);
  // Columns -2 and -1 repeat the first pixel; the sixth target pixel is not covered and keeps its
  // 0.
  image.copy(0, 0, source, kts_IntRect(-2, 0, 3, 1));
  EXPECT_EQ(pixelsOf(image), (std::vector<uint8_t>{10, 10, 10, 20, 30, 0}));
  // Row -1 repeats row 0, and columns 5 and 6 repeat the 50.
  image.assignSection(source, kts_IntRect(3, -1, 7, 1));
  EXPECT_EQ(pixelsOf(image), (std::vector<uint8_t>{40, 50, 50, 50, 40, 50, 50, 50}));
  image.fill(1);
  // The image is 4 x 2 by now. The 10 falls on column -1 and is cut off, and row 0 keeps its ones.
  image.copy(-1, 1, source);
  EXPECT_EQ(pixelsOf(image), (std::vector<uint8_t>{1, 1, 1, 1, 20, 30, 40, 50}));
  image.copy(5, 0, source);
  image.copy(0, 0, kim_ByteImage());
  EXPECT_EQ(image(0, 0), 1);
  image.assignSection(image, kts_IntRect(1, 1, 3, 2));  // from itself
  EXPECT_EQ(pixelsOf(image), (std::vector<uint8_t>{30, 40}));
  // The section lies wholly outside and still finds the nearest pixel. 300 does not fit a byte and
  // leaves 300 - 256 = 44.
  image.assignSection(imageOf<kim_FloatImage>(1, 1, {300}), kts_IntRect(9, 9, 10, 10));
  EXPECT_EQ(pixelsOf(image), (std::vector<uint8_t>{44}));
  EXPECT_FATAL(image.copy(0, 0, kim_UVByteImage(1, 1)));
}

TEST(Resample, ChromaSectionsWarnWhenTheyMiss) {
  const auto source = imageOf<kim_UVByteImage>(2, 1, {{1, 2}, {3, 4}});
  kim_UVByteImage image(2, 1);
  // Starts just right of the image, so no pixel changes; the next copy has room for its first pair
  // alone.
  image.copy(2, 0, source);
  EXPECT_EQ(image(1, 0), kbs_UV());
  image.copy(1, 0, source);
  EXPECT_EQ(image(1, 0), (kbs_UV{1, 2}));
  image.mirror();
  EXPECT_EQ(image(0, 0), (kbs_UV{1, 2}));
  EXPECT_FATAL(image.copy(0, 0, image));
  EXPECT_FATAL(image.scale(source, 1, 1));
}

TEST(Resample, RotatesPeriodically) {
  const kim_ByteImage source = randomGrey(9, 6);
  kim_ByteImage turned;
  // With angle 0 the centre does not matter, even far outside.
  turned.rotate(source, 0, 100, -100);
  EXPECT_TRUE(turned == source);
  turned.rotate(turned, 0, 3, 3);
  EXPECT_TRUE(turned == source);
  const kim_ByteImage square = randomGrey(9, 9);
  turned.rotate(square, 1.5707963f, 4, 4);
  for (int32_t y = 0; y < 9; ++y)
    for (int32_t x = 0; x < 9; ++x)
      EXPECT_NEAR(turned(x, y), square(8 - y, x), 1);  // cut, not rounded
  kim_ByteImage tall = randomGrey(10, 100);
  turned.rotate(tall, 1.5707963f, 5, 50);  // far outside the source
  EXPECT_EQ(turned.height(), 100);
  // Nothing is asserted about the pixels; the call has to come back.
  turned.rotate(tall, NAN, 5, 50);
  kim_FloatImage floats = randomFloats(8, 4);
  kim_FloatImage turnedFloats;
  turnedFloats.rotate(floats, 3.14159265f, 4, 2);
  // Half a turn about (4, 2) takes (1, 1) to (2 · 4 - 1, 2 · 2 - 1) = (7, 3).
  EXPECT_NEAR(turnedFloats(1, 1), floats(7, 3), 0.1);
}

TEST(Resample, SamplesThroughMaps) {
  const auto source = imageOf<kim_ByteImage>(4, 1, {10, 21, 30, 41});
  kts_Float2DAlt map;
  map.initIdentity();
  kim_ByteImage image;
  image.sampleAffine(source, map, 4, 1);
  EXPECT_TRUE(image == source);
  // The map leads from source to result, so pixel x is read at x - 0.5: pixel 1 lies between 10
  // and 21, and 15.5 becomes 16. Positions outside take the border.
  map.vec.x = 0.5f;
  image.sampleAffine(source, map, 6, 2);
  EXPECT_EQ(pixelsOf(image),  // halves to even
            (std::vector<uint8_t>{10, 16, 26, 36, 41, 41, 10, 16, 26, 36, 41, 41}));
  kim_ByteImage mapped;
  kts_Float2DAlt back = map;
  back.invert();
  // sampleMap wants the opposite direction, from result to source, hence the inverse.
  mapped.sampleMap(source, back, 6, 2);
  EXPECT_TRUE(mapped == image);
  mapped = source;
  mapped.sampleMap(mapped, back, 6, 2);
  EXPECT_TRUE(mapped == image);
  mapped.sampleMap(kim_FloatImage(source), back, 6, 2);
  EXPECT_TRUE(mapped == image);
  const kim_ByteImage grey = randomGrey(9, 6);
  mapped.sampleMap(grey, kts_Float2DAlt({2, 1}, kts_Float2DMat::diagonal(1)), 7, 5);
  for (int32_t y = 0; y < 5; ++y)
    for (int32_t x = 0; x < 7; ++x) EXPECT_EQ(mapped(x, y), grey(x + 2, y + 1));
  // Without an inverse the first pixel fills the result, unlike kim_warp, which gives black.
  image.sampleAffine(source, kts_Float2DAlt(), 2, 1);  // singular
  EXPECT_EQ(pixelsOf(image), (std::vector<uint8_t>{10, 10}));
  // The position 1e10 does not fit 32 bits, so it has to be limited before it becomes an index.
  map.vec.x = -1e10f;  // far right of the source
  image.sampleAffine(source, map, 1, 1);
  EXPECT_EQ(pixelsOf(image), (std::vector<uint8_t>{41}));
  image.sampleAffine(kim_ByteImage(), map, 2, 1);
  EXPECT_EQ(pixelsOf(image), (std::vector<uint8_t>{0, 0}));
}

TEST(Resample, MirrorsAndFlips) {
  auto image = imageOf<kim_FloatImage>(3, 2, {1, 2, 3, 4, 5, 6});
  image.mirror();
  EXPECT_EQ(pixelsOf(image), (std::vector<float>{3, 2, 1, 6, 5, 4}));
  // Flipping swaps the rows; after the mirroring, all six numbers stand in reverse.
  image.flip();
  EXPECT_EQ(pixelsOf(image), (std::vector<float>{6, 5, 4, 3, 2, 1}));
}

TEST(FloatImage, TakesNumbersFromOtherImages) {
  auto image = imageOf<kim_FloatImage>(2, 1, {1, 2.5f});
  const auto grey = imageOf<kim_ByteImage>(2, 1, {2, 4});
  EXPECT_EQ(pixelsOf(image + grey), (std::vector<float>{3, 6.5f}));
  EXPECT_EQ(pixelsOf(image - grey), (std::vector<float>{-1, -1.5f}));
  EXPECT_EQ(pixelsOf(image * grey), (std::vector<float>{2, 10}));
  EXPECT_FATAL(image.assign(kim_UVByteImage(1, 1)));
  // Equality goes by number and not by bits, so a NaN makes an image differ from itself.
  image.data()[0] = NAN;
  EXPECT_FALSE(image == image);
}

TEST(Resample, GivesTheSameBitsEverywhere) {
  atEveryVectorLevel([] {
    const kim_ByteImage grey = randomGrey(301, 203);
    const kim_FloatImage floats = randomFloats(301, 203);
    kim_ByteImage scaled;
    // 301 is halved to 150 and 203 to 101 before mixing, so both stages enter the bits. The floats
    // below are enlarged in height instead.
    scaled.scale(grey, 112, 97);
    expectBits("image grey scaled", scaled.data(), scaled.size());
    kim_FloatImage scaledFloats;
    scaledFloats.scale(floats, 112, 397);
    expectBits("image floats scaled", scaledFloats.data(), scaledFloats.size());
    const kts_Float2DAlt map({-20.3f, 7.7f}, {0.6f, -0.3f, 0.3f, 0.6f});
    scaled.sampleAffine(grey, map, 128, 128);
    expectBits("image grey sampled", scaled.data(), scaled.size());
    scaledFloats.sampleAffine(floats, map, 128, 128);
    expectBits("image floats sampled", scaledFloats.data(), scaledFloats.size());
  });
}
