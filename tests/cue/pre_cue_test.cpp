#include "cue/pre_cue.h"

#include <gtest/gtest.h>

#include "image/byte_image.h"
#include "image/uv_byte_image.h"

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
  void image(kim_ByteImage& out) const override { out.setSize(2, 1); }
};

TEST(PreCue, GivesThePicturesItHas) {
  kim_ByteImage grey;
  kim_UVByteImage chroma;
  kim_Image& anyGrey = grey;
  GreyPreCue().image(anyGrey);
  EXPECT_EQ(grey.width(), 2);
  EXPECT_EXIT(GreyPreCue().image(static_cast<kim_Image&>(chroma)), testing::ExitedWithCode(1),
              "fatal error");
  EXPECT_FALSE(BarePreCue().hasImage());
  EXPECT_EXIT(BarePreCue().image(anyGrey), testing::ExitedWithCode(1), "fatal error");
}

}  // namespace
