/*
 * Checks how a pre-cue fills an image whose type is known only at run time. Three small classes
 * build on each other: one without a picture, one with a grey picture and one that adds colour.
 * The tests call image() through the base type kim_Image, which leads back to the overrides for
 * grey and chroma pictures, or to the fatal path if the pre-cue can't fill that kind.
 */
#include "cue/pre_cue.h"

#include <gtest/gtest.h>

#include "image/byte_image.h"
#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"
#include "image/uv_byte_image.h"
#include "support/expect_fatal.h"

namespace {

class BarePreCue : public kvc_PreCue {
 public:
  int32_t binarySize() const override { return 0; }
  int32_t id() const override { return 1; }
  int32_t width() const override { return 2; }
  int32_t height() const override { return 1; }
};

class GreyPreCue : public BarePreCue {
 public:
  using kvc_PreCue::image;
  bool hasImage() const override { return true; }
  // The pixels are left unset, so tests of the grey picture may look at its size or compare
  // channels but not expect a value.
  void image(kim_ByteImage& out) const override { out.setSize(2, 1); }
};

class ColourPreCue : public GreyPreCue {
 public:
  using GreyPreCue::image;
  void image(kim_ByteImage& out) const override {
    out.setSize(2, 1);
    out.fill(90);
  }
  bool hasColor() const override { return true; }
  // The chroma has the size of the grey picture, hence the log2SizeRatio() of 0 below. With u at
  // the neutral 128 and v at 200 the colour leans to red.
  void uvImage(kim_UVByteImage& out) const override {
    out.setSize(2, 1);
    out.fill({128, 200});
  }
};

TEST(PreCue, MakesColourPicturesOfItsParts) {
  const ColourPreCue colour;
  kim_SegmLCByteImage parts;
  colour.image(static_cast<kim_Image&>(parts));
  EXPECT_EQ(parts.width(), 2);
  EXPECT_EQ(parts.log2SizeRatio(), 0);
  EXPECT_EQ(parts.y().row(0)[1], 90);
  EXPECT_EQ(parts.uv().row(0)[1].v, 200);
  kim_RGBByteImage rgb;
  colour.image(static_cast<kim_Image&>(rgb));
  EXPECT_GT(rgb.row(0)[1].r, rgb.row(0)[1].b);

  // Without colour of its own it gives the grey picture in either form.
  GreyPreCue().image(static_cast<kim_Image&>(parts));
  EXPECT_EQ(parts.width(), 2);
  GreyPreCue().image(static_cast<kim_Image&>(rgb));
  EXPECT_EQ(rgb.row(0)[1].r, rgb.row(0)[1].b);
}

TEST(PreCue, GivesThePicturesItHas) {
  kim_ByteImage grey;
  kim_UVByteImage chroma;
  // Passing grey itself would pick the overload for kim_ByteImage and bypass the choice by type
  // that is tested here.
  kim_Image& anyGrey = grey;
  GreyPreCue().image(anyGrey);
  EXPECT_EQ(grey.width(), 2);
  EXPECT_FATAL(GreyPreCue().image(static_cast<kim_Image&>(chroma)));
  EXPECT_FALSE(BarePreCue().hasImage());
  EXPECT_FATAL(BarePreCue().image(anyGrey));
}

}  // namespace
