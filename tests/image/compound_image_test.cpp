/*
 * Checks images made of other images: pyramids, which derive smaller levels from level 0, and
 * stereo pairs, which pass operations on to a left and a right image. The pyramid tests set a
 * level count, assign a picture and compare the levels with values computed here or with a second
 * pyramid. The stereo tests cover type codes, arithmetic, copying, drawing and reading from text.
 * Both kinds take on the class of what they are given, so several tests switch classes on one
 * object.
 */
#include "image/pyramidal_image.h"
#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"
#include "image/stereo_image.h"
#include "kernel/runtime/mem_out_stream.h"
#include "pixels.h"
#include "recorder.h"
#include "support/expect_fatal.h"
#include "support/vector_levels.h"

static std::pair<int32_t, int32_t> sizeOf(const kim_Image& image) {
  return {image.width(), image.height()};
}
using Size = std::pair<int32_t, int32_t>;

// The cast is unchecked, so callers must know that the level or half really is a kim_ByteImage.
static const kim_ByteImage& grey(const kim_Image& image) {
  return static_cast<const kim_ByteImage&>(image);
}

TEST(PyramidalImage, HalvesGreyAndColour) {
  // An ASSERT that fails leaves only this lambda, not the whole test.
  atEveryVectorLevel([] {
    const kim_ByteImage source = randomGrey(65, 48);
    kim_PyramidalImage pyramid;
    EXPECT_EQ(pyramid.width(), 0);
    EXPECT_EQ(pyramid.type(), 257);
    EXPECT_TRUE(pyramid.exactSize());
    pyramid.setLevelCount(3);
    pyramid.assign(source);
    EXPECT_FALSE(pyramid.exactSize());
    EXPECT_EQ(sizeOf(pyramid.level(2)), Size(16, 12));
    for (int32_t i = 1; i < 3; ++i) {
      const kim_ByteImage& from = grey(pyramid.level(i - 1));
      const kim_ByteImage& to = grey(pyramid.level(i));
      // Each pixel is the rounded mean of a 2 x 2 square: 1, 2, 2, 2 sum to 7, and (7 + 2) >> 2 is
      // 2. The odd last column of the 65 pixels has no partner and is left out, so the widths run
      // 65, 32, 16.
      for (int32_t y = 0; y < to.height(); ++y)
        for (int32_t x = 0; x < to.width(); ++x)
          ASSERT_EQ(to(x, y), (from(2 * x, 2 * y) + from(2 * x + 1, 2 * y) +
                               from(2 * x, 2 * y + 1) + from(2 * x + 1, 2 * y + 1) + 2) >>
                                  2);
    }
    kim_PyramidalImage colours;
    colours.setLevelCount(3);
    colours.assign(kim_RGBByteImage(source));
    // Halving colours made from grey must match colouring the halved grey.
    EXPECT_TRUE(colours.level(2) == kim_RGBByteImage(pyramid.level(2)));

    // The levels of the two planes are those of their own class: rounded up, and cut.
    colours.assign(kim_SegmLCByteImage(source));
    // The width rounds up at each step: 65, 33, 17.
    EXPECT_EQ(sizeOf(colours.level(2)), Size(17, 12));
    kim_SegmLCByteImage halved;
    halved.halve(static_cast<const kim_SegmLCByteImage&>(colours.level(1)), kim_BLOCK_RESAMPLING);
    EXPECT_TRUE(colours.level(2) == halved);
  });
}

TEST(PyramidalImage, BuildsWholeBands) {
  kim_PyramidalImage pyramid;
  pyramid.setLevelCount(3);
  const auto fill = [&](int32_t height, uint8_t value) {
    kim_ByteImage image(8, height);
    image.fill(value);
    pyramid.assign(image);
  };
  fill(6, 10);
  // Three levels need bands of four rows of level 0. Of six rows only the first four make a band,
  // giving rows 0 and 1 of level 1. Row 2 waits for completeLevels and holds neither 10 nor 20
  // until then.
  fill(6, 20);
  EXPECT_EQ(grey(pyramid.level(1))(0, 1), 20);
  EXPECT_EQ(grey(pyramid.level(1))(0, 2), 0);
  pyramid.completeLevels();
  EXPECT_EQ(grey(pyramid.level(1))(0, 2), 20);
  EXPECT_EQ(grey(pyramid.level(2))(0, 0), 20);
  // Three rows halve to one and then to none, so level 2 keeps its width of 2 with height 0.
  fill(3, 30);
  pyramid.completeLevels();
  EXPECT_EQ(grey(pyramid.level(1))(3, 0), 30);
  EXPECT_EQ(sizeOf(pyramid.level(2)), Size(2, 0));
}

TEST(PyramidalImage, FollowsWhatItIsGiven) {
  const kim_ByteImage source = randomGrey(16, 16);
  kim_PyramidalImage pyramid;
  pyramid.assign(source);
  pyramid.setLevelCount(4);  // levels that appear after the size was set
  pyramid.assign(source);
  EXPECT_EQ(sizeOf(pyramid.level(3)), Size(2, 2));
  kim_PyramidalImage other;
  // The target takes over the level count as well, since level 3 exists in it afterwards.
  other.assign(pyramid);
  EXPECT_TRUE(other.level(3) == pyramid.level(3));
  pyramid.add(source);
  EXPECT_EQ(grey(pyramid.level(0))(1, 1), uint8_t(2 * source(1, 1)));
  pyramid.subtract(other);
  // Multiplying level 0 by zeros has to reach the smaller levels too.
  pyramid.multiply(imageOf<kim_FloatImage>(16, 16, std::vector<float>(256, 0)));
  EXPECT_EQ(grey(pyramid.level(3))(1, 1), 0);
  pyramid.assign(source);
  EXPECT_TRUE(pyramid.level(3) == other.level(3));
  // The source is a level of the target itself, so its pixels must survive the resizing of level 0
  // and the rebuilding of the levels.
  pyramid.assign(pyramid.level(1));
  EXPECT_TRUE(pyramid.level0() == other.level(1));
  EXPECT_FALSE(pyramid.equal(source));
  EXPECT_FATAL(pyramid.equal(other));
  // Float images are refused while there are several levels; after clear, which goes back to one
  // level, the same image is accepted.
  EXPECT_FATAL(pyramid.assign(kim_FloatImage(8, 8)));
  EXPECT_FATAL(pyramid.level(4));
  EXPECT_FATAL(pyramid.setLevelCount(0));
  pyramid.clear();
  EXPECT_EQ(pyramid.levelCount(), 1);
  pyramid.assign(kim_FloatImage(8, 8));
  EXPECT_EQ(pyramid.level0().type(), kim_FLOAT_IMAGE);
  ksm_MemOutStream out(ksm_TEXT);
  EXPECT_FATAL(pyramid.write(out));
}

TEST(PyramidalImage, ForgetsLevelsOfAnotherClass) {
  const kim_ByteImage source = randomGrey(16, 16);
  const kim_RGBByteImage colours(source);
  const kim_SegmLCByteImage planes(source);
  // Both casts are needed because a braced list of two different pointer types has no common type
  // to deduce.
  for (const kim_Image* image :
       {static_cast<const kim_Image*>(&colours), static_cast<const kim_Image*>(&planes)}) {
    kim_PyramidalImage pyramid;
    pyramid.setLevelCount(2);
    pyramid.assign(source);
    // Dropping to one level and coming back must not revive the grey level 1 under an image of
    // another class.
    pyramid.setLevelCount(1);
    pyramid.assign(*image);
    pyramid.setLevelCount(2);
    pyramid.assign(*image);
    EXPECT_EQ(pyramid.level(1).type(), image->type());
  }
}

TEST(StereoImage, KnowsItsTypes) {
  // A pair's type is 512 plus that of its component, and the constructor takes the code with or
  // without the 512: 6 and 518 both give 518. 769 is 512 + 257, a pair of pyramids. 1024 leads to
  // no component type, so only 512 remains.
  const struct {
    int32_t given, component, type;
  } cases[] = {{1, 1, 513}, {518, 6, 518}, {6, 6, 518}, {769, 257, 769}, {1024, 1024, 512}};
  for (const auto& c : cases) {
    const kim_StereoImage image(c.given);
    EXPECT_EQ(image.componentType(), c.component);
    EXPECT_EQ(image.type(), c.type);
  }
  kim_ImagePtr made;
  made.createByType(521);
  EXPECT_EQ(made->type(), 521);
  EXPECT_EQ(made->width(), 0);
  made.createByType(512);  // of nothing in particular
  EXPECT_EQ(made->type(), 512);
  EXPECT_FATAL(made->width());
}

TEST(StereoImage, WorksOnBothImages) {
  const kim_ByteImage grey = imageOf<kim_ByteImage>(3, 1, {1, 2, 3});
  kim_StereoImage pair;
  pair.setSize(3, 1);
  pair.add(grey);
  EXPECT_TRUE(pair.right() == grey);
  // Makes the halves differ, {1, 2, 3} against {2, 4, 6}, so that mixing them up would show.
  pair.right().add(grey);
  kim_StereoImage other(kim_RGB_BYTE_IMAGE);
  other.assign(pair);
  EXPECT_TRUE(other.right() == kim_RGBByteImage(pair.right()));
  // Source and target are the same object, and each half must still come out as zero.
  pair.subtract(pair);
  // The local variable hides the helper function, hence the leading colons.
  EXPECT_EQ(::grey(pair.right())(2, 0), 0);
  EXPECT_FATAL(pair.assign(grey));
  EXPECT_FATAL(pair.equal(kim_StereoImage()));

  // A copy that others make keeps its colours.
  const krt_TmplPtr<kbs_Object> clone = other.clone();
  EXPECT_EQ(kbs_as<kim_Image>(*clone).type(), 518);
  // The grey pair has to become a colour pair here, because images of different classes are never
  // equal.
  pair.deepCopy(other);
  EXPECT_TRUE(pair.left() == other.left());

  Recorder target;
  pair.draw(target, 10, 20);
  // Four columns separate the images. Unscaled, the right one starts at 10 + 3 + 4 = 17; scaled
  // into 10 columns, each gets (10 - 4) / 2 = 3 and the right one starts at 7.
  pair.drawScaled(target, kts_IntRect(0, 0, 10, 1));
  EXPECT_EQ(target.rects, (std::vector<std::vector<int32_t>>{
                              {10, 20, 3, 1}, {17, 20, 3, 1}, {0, 0, 3, 1}, {7, 0, 3, 1}}));
}

TEST(StereoImage, ReadsPairsOfOneKind) {
  const auto read = [](const char* left, const char* right) {
    kim_StereoImage pair;
    pair.readFromString(krt_String("kim_StereoImage 1.00 ") + left + right);
    return pair.type();
  };
  const char* colour = "kim_RGBByteImage 1.00 width = 1\nheight = 1\n[r = 1, g = 2, b = 3]\n";
  const char* empty = "kim_RGBByteImage 1.00 width = 0\nheight = 0\n";
  EXPECT_EQ(read(colour, colour), 518);
  EXPECT_FATAL(read(colour, empty));
  // Refused although neither image has a pixel: 0 x 1 does not pair with 0 x 0.
  EXPECT_FATAL(read("kim_RGBByteImage 1.00 width = 0\nheight = 1\n", empty));
  EXPECT_FATAL(read(empty, "kim_UVByteImage 1.00 width = 0\nheight = 0\n"));
  EXPECT_FATAL(read(empty, "NULL"));

  // No type code makes a chroma image, but a pair of them can be read and copied.
  const char* chroma = "kim_UVByteImage 1.00 width = 1\nheight = 1\n[u = 1, v = 2]\n";
  kim_StereoImage pair;
  pair.readFromString(krt_String("kim_StereoImage 1.00 ") + chroma + chroma);
  const krt_TmplPtr<kbs_Object> clone = pair.clone();
  EXPECT_TRUE(kbs_as<kim_StereoImage>(*clone).right() == pair.right());
  EXPECT_EQ(kbs_as<kim_Image>(*clone).type(), 520);
}
