// The images of complex numbers and of integers.
#include <cmath>
#include <numbers>

#include "image/abs_phase_image.h"
#include "image/complex_image.h"
#include "image/image_ptr_arr.h"
#include "image/int_image.h"
#include "image/short_image.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "pixels.h"
#include "recorder.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"

namespace {

using Ints = std::vector<int32_t>;
using Shorts = std::vector<int16_t>;
using Complexes = std::vector<kbs_Complex>;
using Polars = std::vector<kbs_AbsPhase>;

// Phases count 65536 steps to a full turn and the cast keeps the low 16 bits. 16384 is thus a
// quarter turn, 32768 a half turn, and 49152 is written as -0.5PI in the stream test below.
kbs_AbsPhase polar(float abs, int phase) { return {abs, kbs_Phase(uint16_t(phase))}; }

const kim_ByteImage bytes = imageOf<kim_ByteImage>(2, 1, {3, 200});
const kim_FloatImage floats = imageOf<kim_FloatImage>(2, 1, {1.9f, -2.7f});
const kim_ComplexImage complexes = imageOf<kim_ComplexImage>(2, 1, {{3, 4}, {-1, 0}});
const kim_AbsPhaseImage polars =
    imageOf<kim_AbsPhaseImage>(2, 1, {polar(2, 16384), polar(1, 49152)});
const kim_IntImage ints = imageOf<kim_IntImage>(2, 1, {70000, -5});
const kim_ShortImage shorts = imageOf<kim_ShortImage>(2, 1, {1000, -7});

// Runs the converting constructor on a source of another pixel type and returns the converted
// pixels, so one line can check a whole conversion.
template <class Image>
std::vector<PixelOf<Image>> from(const kim_Image& source) {
  return pixelsOf(Image(source));
}

TEST(NumberImages, ConvertFromOtherPixels) {
  EXPECT_EQ(from<kim_ComplexImage>(bytes), (Complexes{{3, 0}, {200, 0}}));
  EXPECT_EQ(from<kim_ComplexImage>(floats), (Complexes{{1.9f, 0}, {-2.7f, 0}}));
  // Magnitude 2 at a quarter turn is 2i. The tolerance leaves room for rounding when a phase step
  // is turned into real and imaginary parts.
  EXPECT_NEAR(kim_ComplexImage(polars)(0, 0).im, 2, 1e-3);
  // Braces keep this an expression. With parentheses, a statement of this form would declare a
  // variable called ints.
  EXPECT_FATAL(kim_ComplexImage{ints});

  EXPECT_EQ(from<kim_AbsPhaseImage>(bytes), (Polars{polar(3, 0), polar(200, 0)}));
  // A negative float loses its sign: -2.7 becomes magnitude 2.7 at phase 0, not at a half turn.
  // The complex number -1 two lines below does keep its direction, as phase 32768.
  EXPECT_EQ(from<kim_AbsPhaseImage>(floats), (Polars{polar(1.9f, 0), polar(2.7f, 0)}));
  EXPECT_EQ(kim_AbsPhaseImage(complexes)(0, 0).abs, 5);
  EXPECT_EQ(kim_AbsPhaseImage(complexes)(1, 0), polar(1, 32768));
  EXPECT_FATAL(kim_AbsPhaseImage{shorts});

  EXPECT_EQ(from<kim_IntImage>(bytes), (Ints{3, 200}));
  EXPECT_EQ(from<kim_IntImage>(floats), (Ints{1, -2}));
  // Floats are cut towards zero, but 3e9 lies beyond int32_t and NAN has no integer value. Both
  // have to give INT32_MIN.
  EXPECT_EQ(from<kim_IntImage>(imageOf<kim_FloatImage>(2, 1, {3e9f, NAN})),
            (Ints{INT32_MIN, INT32_MIN}));
  EXPECT_FATAL(kim_IntImage{shorts});

  EXPECT_EQ(from<kim_ShortImage>(bytes), (Shorts{3, 200}));
  // 40000.7 is first cut to 40000 in a wider integer, then keeps its low 16 bits: 40000 - 65536 =
  // -25536. It isn't limited to 32767.
  EXPECT_EQ(from<kim_ShortImage>(imageOf<kim_FloatImage>(2, 1, {40000.7f, -1.9f})),
            (Shorts{-25536, -1}));
  // A complex pixel becomes its magnitude, so 3 + 4i gives 5 and -1 gives 1.
  EXPECT_EQ(from<kim_ShortImage>(complexes), (Shorts{5, 1}));
  // Wider integers wrap as well: 70000 - 65536 = 4464.
  EXPECT_EQ(from<kim_ShortImage>(ints), (Shorts{4464, -5}));
  EXPECT_FATAL(kim_ShortImage{polars});
}

TEST(NumberImages, ComplexPixelsAddAndMultiply) {
  kim_ComplexImage image(complexes);
  image.add(bytes);
  EXPECT_EQ(pixelsOf(image), (Complexes{{6, 4}, {199, 0}}));
  image.subtract(bytes);
  // Source and target are the same image, so both parts of a pixel must be read before either is
  // written. (3 + 4i) squared is 9 - 16 + 24i = -7 + 24i.
  image.multiply(image);
  EXPECT_EQ(pixelsOf(image), (Complexes{{-7, 24}, {1, 0}}));
  image.multiply(imageOf<kim_FloatImage>(2, 1, {2, -1}));
  EXPECT_EQ(pixelsOf(image), (Complexes{{-14, 48}, {-1, 0}}));
  image.subtract(imageOf<kim_FloatImage>(2, 1, {1, 1}));
  // The argument may refer to the first pixel of the image being changed. After the subtraction
  // that pixel is -15 + 48i, and its old value must be added to both pixels. Reading it again
  // after the first sum would turn the second pixel, -2, into -32 + 96i instead of -17 + 48i.
  image.add(image.data()[0]);
  EXPECT_EQ(pixelsOf(image), (Complexes{{-30, 96}, {-17, 48}}));
  // Float images can be subtracted from complex ones, as above, but not added.
  EXPECT_FATAL(image.add(floats));
  EXPECT_FATAL(image.subtract(ints));
  EXPECT_FATAL(image.mirror());
  EXPECT_FATAL(image.scale(complexes, 1, 1));
}

TEST(NumberImages, PhasesAddWhereMagnitudesMultiply) {
  kim_AbsPhaseImage image = imageOf<kim_AbsPhaseImage>(2, 1, {polar(3, 49152), polar(2, 5)});
  // Phases add modulo 65536: 49152 + 32768 = 81920, which wraps to 16384, while the magnitudes
  // give 3 * 2 = 6.
  image.multiply(imageOf<kim_AbsPhaseImage>(2, 1, {polar(2, 32768), polar(0.5f, 0)}));
  EXPECT_EQ(pixelsOf(image), (Polars{polar(6, 16384), polar(1, 5)}));
  // Only the size of a float factor counts: -2 doubles the magnitude from 6 to 12 and leaves the
  // phase at 16384.
  image.multiply(imageOf<kim_FloatImage>(2, 1, {-2, 3}));
  EXPECT_EQ(pixelsOf(image), (Polars{polar(12, 16384), polar(3, 5)}));
  // The second factor is -1, that is magnitude 1 at phase 32768, so phase 5 becomes 32773 and the
  // magnitude stays 3.
  image.multiply(complexes);
  EXPECT_EQ(image(1, 0), polar(3, 32773));
  EXPECT_FATAL(image.add(polars));
  EXPECT_FATAL(image.subtract(polars));
  image.mirror();
  EXPECT_EQ(image(0, 0), polar(3, 32773));
}

TEST(NumberImages, IntegerPixelsWrap) {
  kim_IntImage image = imageOf<kim_IntImage>(2, 1, {INT32_MAX, 7});
  // The floats are cut to 1 and -2 before the sum. INT32_MAX + 1 wraps to INT32_MIN.
  image.add(floats);
  EXPECT_EQ(pixelsOf(image), (Ints{INT32_MIN, 5}));
  image.subtract(bytes);
  EXPECT_EQ(pixelsOf(image), (Ints{INT32_MAX - 2, -195}));
  // The first pixel is 2^31 - 3. As 70000 is even, its product with 2^31 vanishes modulo 2^32 and
  // -3 * 70000 remains.
  image.multiply(ints);
  EXPECT_EQ(pixelsOf(image), (Ints{int32_t(-3 * 70000u), 975}));
  // Here the product is cut, not the factor: 975 * 0.5 = 487.5 gives 487, whereas 0.5 cut first
  // would give 0.
  image.multiply(imageOf<kim_FloatImage>(2, 1, {0, 0.5f}));
  EXPECT_EQ(pixelsOf(image), (Ints{0, 487}));

  kim_ShortImage narrow = imageOf<kim_ShortImage>(2, 1, {32700, 5});
  narrow.add(imageOf<kim_ByteImage>(2, 1, {200, 0}));
  // Both values are cut to 0 before they are added, so this changes nothing. Cutting the sum
  // instead would turn 5 - 0.5 into 4.
  narrow.add(imageOf<kim_FloatImage>(2, 1, {0.9f, -0.5f}));
  EXPECT_EQ(pixelsOf(narrow), (Shorts{-32636, 5}));
  // -32636 - 4464 = -37100 wraps to 28436, the value the next product starts from.
  narrow.subtract(ints);
  EXPECT_EQ(pixelsOf(narrow), (Shorts{int16_t(-32636 - 4464), 10}));
  narrow.multiply(shorts);
  EXPECT_EQ(pixelsOf(narrow), (Shorts{int16_t(28436 * 1000), -70}));
  EXPECT_FATAL(narrow.add(complexes));
  EXPECT_FATAL(narrow.multiply(kim_ByteImage(1, 1)));  // fewer pixels
}

TEST(NumberImages, EqualityAllowsForRounding) {
  // Builds two images of one pixel and compares them, so the tolerance under test is that of the
  // image's own operator. The parameters are references, hence the reference in the type that
  // picks the image.
  const auto same = [](const auto& pixel, const auto& other) {
    using Image = std::conditional_t<std::is_same_v<decltype(pixel), const kbs_Complex&>,
                                     kim_ComplexImage, kim_AbsPhaseImage>;
    return imageOf<Image>(1, 1, {pixel}) == imageOf<Image>(1, 1, {other});
  };
  EXPECT_TRUE(same(kbs_Complex(1, 2), kbs_Complex(1.00009f, 2)));
  EXPECT_FALSE(same(kbs_Complex(1, 2), kbs_Complex(1, 2.0004f)));
  // The tolerance is relative to each part: against an exact 0 even 1e-30 differs, while 0.00009
  // beside 1 passes.
  EXPECT_FALSE(same(kbs_Complex(1, 0), kbs_Complex(1, 1e-30f)));
  // Phases are compared around the circle: 65535 and 3 are only 4 steps apart. Ten steps, as in
  // the next line, are too many.
  EXPECT_TRUE(same(polar(1, 65535), polar(1, 3)));
  EXPECT_FALSE(same(polar(1, 0), polar(1, 10)));
  EXPECT_FALSE(same(polar(1, 0), polar(1.0002f, 0)));
  EXPECT_FALSE(ints == imageOf<kim_IntImage>(2, 1, {70000, -6}));
  // Images of different types are unequal, which is an answer and not a fatal error.
  EXPECT_FALSE(ints.equal(shorts));
}

TEST(NumberImages, SectionsRepeatTheBorder) {
  const auto source = imageOf<kim_IntImage>(2, 2, {1000, 2, 3, -5});
  kim_IntImage image;
  // The rectangle reaches one pixel beyond the 2 by 2 source on each side. Coordinates outside
  // take the nearest border pixel, so the corner 1000 fills a 2 by 2 block.
  image.assignSection(source, kts_IntRect(-1, -1, 3, 3));
  EXPECT_EQ(pixelsOf(image),
            (Ints{1000, 1000, 2, 2, 1000, 1000, 2, 2, 3, 3, -5, -5, 3, 3, -5, -5}));
  image.assignSection(image, kts_IntRect(1, 1, 3, 3));  // of itself
  EXPECT_TRUE(image == source);
  // The pasted row starts at column -1: its 3 falls outside and its 200 lands on column 0.
  image.copy(-1, 0, bytes);
  EXPECT_EQ(pixelsOf(image), (Ints{200, 2, 3, -5}));
  image.copy(0, 0, kim_ByteImage());
  EXPECT_EQ(image(0, 0), 200);
  kim_ComplexImage complex;
  complex.assignSection(complexes, kts_IntRect(-1, -1, 2, 1));
  EXPECT_EQ(pixelsOf(complex), (Complexes{{3, 4}, {3, 4}, {-1, 0}, {3, 4}, {3, 4}, {-1, 0}}));
  kim_ShortImage narrow;
  EXPECT_FATAL(narrow.assignSection(ints, kts_IntRect(0, 0, 1, 1)));
}

TEST(NumberImages, ScalingHalvesFirst) {
  const auto nine = imageOf<kim_IntImage>(9, 1, {-1, 0, 3, 4, 5, 5, -3, -4, 900});
  kim_IntImage image;
  // Returns the part of the source that was used. Two halvings need a multiple of 4 columns, so
  // the ninth, 900, is left out and the right end is 8.
  EXPECT_EQ(image.scale(nine, 2, 1).vecMax.x, 8);
  // The second halving takes the means of 0 and 3, and of 5 and -3: 1.5 is cut to 1, and the other
  // is exactly 1.
  EXPECT_EQ(pixelsOf(image), (Ints{1, 1}));  // means 0 3 5 -3, cut towards zero
  const Ints odd = {16777217, 16777218};     // the mean of two rows passes through a float
  image.scale(imageOf<kim_IntImage>(2, 1, odd), 1, 1);
  EXPECT_EQ(image(0, 0), 16777217);
  // The mean is 16777217.5. Floats of this size are 2 apart, so it becomes 16777218, while the
  // mean within a row above is cut to 16777217.
  image.scale(imageOf<kim_IntImage>(1, 2, odd), 1, 1);
  EXPECT_EQ(image(0, 0), 16777218);
  kim_ShortImage narrow;
  const auto eight = imageOf<kim_ShortImage>(8, 1, {-1, 0, 3, 4, 5, 5, -3, -4});
  narrow.scale(eight, 4, 1);
  EXPECT_EQ(pixelsOf(narrow), (Shorts{0, 4, 5, -3}));  // rounded up
  // When enlarging, the first and last pixels stay in place and the step is 1/3 of a source pixel,
  // which gives -100 and -200 between them.
  image.scale(imageOf<kim_IntImage>(2, 1, {0, -300}), 4, 1);
  EXPECT_EQ(pixelsOf(image), (Ints{0, -100, -200, -300}));
  // A source rectangle without width still yields an image of the wanted size, filled with 0. A
  // negative target width, below, yields an empty image.
  image.scale(nine, kts_IntRect(3, 0, 3, 1), 2, 1);
  EXPECT_EQ(pixelsOf(image), (Ints{0, 0}));
  EXPECT_EQ(image.scale(nine, -3, 1).vecMax.x, 9);
  EXPECT_EQ(image.size(), 0);
}

TEST(NumberImages, RotationContinuesThePicture) {
  kim_IntImage source(4, 2);
  for (int32_t i = 0; i < 8; ++i) source.data()[i] = 100 * i;
  kim_IntImage image;
  // With angle 0 the centre doesn't matter, even one outside the picture.
  image.rotate(source, 0, 17, -4);
  EXPECT_TRUE(image == source);
  // A half turn about (2, 1) takes (x, y) to (4 - x, 2 - y). Column 0 would read column 4, one
  // past the end, and takes column 0 of the repeated picture, hence the modulo below.
  image.rotate(source, std::numbers::pi_v<float>, 2, 1);
  for (int32_t y = 0; y < 2; ++y)
    for (int32_t x = 0; x < 4; ++x)
      EXPECT_NEAR(image(x, y), source((4 - x) % 4, (2 - y) % 2), 1) << x << ' ' << y;
  // Far more than one picture beside the picture.
  image.assign(noisePicture(10, 100));
  // The image is its own source here. After a quarter turn a picture 10 wide is sampled up to 50
  // columns from the centre, so it must repeat several times.
  image.rotate(image, std::numbers::pi_v<float> / 2, 5, 50);
  EXPECT_EQ(image.height(), 100);
  kim_ShortImage narrow;
  narrow.rotate(noisePicture(3, 3), 0, 0, 0);
  EXPECT_TRUE(narrow == kim_ShortImage(noisePicture(3, 3)));
}

TEST(NumberImages, ShortPixelsShowPartsOfComplexOnes) {
  kim_ShortImage image;
  // Part 1 is the real part. The range maps to -32767 to 32767, so 3 becomes 98301, which wraps to
  // 32765.
  image.assignRange(complexes, 1, -1, 1);
  EXPECT_EQ(pixelsOf(image), (Shorts{32765, -32767}));  // 3 is far outside and wraps
  image.assignRange(complexes, 2, -4, 4);
  EXPECT_EQ(pixelsOf(image), (Shorts{32767, 0}));
  // Part 3 is the magnitude: in the range 0 to 2, a 2 gives 32767 and the middle value 1 gives 0.
  image.assignRange(polars, 3, 0, 2);
  EXPECT_EQ(pixelsOf(image), (Shorts{32767, 0}));
  EXPECT_FATAL(image.assignRange(complexes, 0, 0, 1));
  EXPECT_FATAL(image.assignRange(floats, 1, 0, 1));
}

TEST(NumberImages, ShortPixelsAreDrawnGrey) {
  Recorder target;
  // An empty image draws nothing, so the recorder ends with just the two rectangles of the later
  // calls.
  kim_ShortImage().draw(target, 1, 2);
  shorts.draw(target, 1, 2);
  // The grey is the low byte of the pixel: 1000 gives 232 and -7 gives 249.
  EXPECT_EQ(target.pixels, (std::vector<uint8_t>{1000 % 256, 256 - 7}));
  shorts.drawScaled(target, 3, 4, 6, 5);
  EXPECT_EQ(target.rects, (std::vector<std::vector<int32_t>>{{1, 2, 2, 1}, {3, 4, 6, 5}}));
}

template <class Image>
void expectRoundTrip(const Image& image, const char* text) {
  // Writes, reads back and compares in both modes. The expected text applies to text mode alone.
  for (const int32_t mode : {ksm_TEXT, ksm_BINARY}) {
    ksm_MemOutStream out(mode);
    image.write(out);
    const std::string written(reinterpret_cast<const char*>(out.data()), size_t(out.size()));
    if (mode == ksm_TEXT) {
      EXPECT_EQ(written, text);
    }
    ksm_MemInStream in(out.data(), uint64_t(out.size()), mode);
    Image read;
    read.read(in);
    EXPECT_TRUE(read == image);
  }
}

TEST(NumberImages, HaveTheseStreamForms) {
  expectRoundTrip(complexes,
                  "kim_ComplexImage 1.00 width = 2\nheight = 1\n( 3 + i4 ), ( -1 + i0 )\n");
  expectRoundTrip(polars,
                  "kim_AbsPhaseImage 1.00 width = 2\nheight = 1\n"
                  "2 exp( 0.5PI i ) , 1 exp( -0.5PI i ) \n");
  expectRoundTrip(ints, "kim_IntImage 1.00 width = 2\nheight = 1\n70000 -5 \n");
  expectRoundTrip(shorts, "kim_ShortImage 1.00 width = 2\nheight = 1\n1000 -7 \n");
  ksm_MemOutStream out(ksm_BINARY);
  polars.write(out);
  // The last term is two pixels of 6 bytes each: 4 for the magnitude and 2 for the phase.
  EXPECT_EQ(out.size(), 6 + 4 + 8 + 2 * 6);
}

TEST(NumberImages, PointerArraysReleaseOnlyWhatTheyOwn) {
  kim_ImagePtr images[2];
  images[0].createByType(kim_SHORT_IMAGE);
  {
    // The view borrows the pointers and the copy shares the same image. Both end with this block,
    // and the image must still exist after it.
    kim_ImgPtrArr view;
    view.lend(images, 2);
    const kim_ImgPtrArr copy(view);
    EXPECT_EQ(copy[0].get(), images[0].get());
  }
  EXPECT_EQ(images[0]->type(), kim_SHORT_IMAGE);
  EXPECT_EQ(kim_ImgPtrArr().classId().id, 0x400fu);
}

TEST(NumberImages, GiveTheSameNumbersEverywhere) {
  kim_IntImage source(noisePicture(61, 47));
  for (int32_t i = 0; i < source.size(); ++i) source.data()[i] = source.data()[i] * 90001 - 9999999;
  kim_IntImage image;
  // The width shrinks to less than half and the height to more than half. The shorts below are
  // widened in x and shrunk in y.
  image.scale(source, 23, 37);
  expectBits("image ints scaled", image.data(), image.size());
  kim_ShortImage narrow;
  narrow.scale(kim_ShortImage(source), 100, 20);
  expectBits("image shorts scaled", narrow.data(), narrow.size());
}

}  // namespace
