// Two pictures of one scene, as one image. Its size is that of the left one; sizing and arithmetic
// work on both.
#pragma once

#include "image/image_ptr.h"

class kim_StereoImage : public kbs_ObjectImpl<kim_StereoImage, kim_Image> {
 public:
  // `type` is the type code of the two images, with or without kim_STEREO_IMAGE added.
  explicit kim_StereoImage(int32_t type = kim_BYTE_IMAGE);
  kim_StereoImage(const kim_StereoImage& other);
  kim_StereoImage& operator=(const kim_StereoImage& other) {
    assign(other);
    return *this;
  }

  kim_Image& left() const { return made(left_); }
  kim_Image& right() const { return made(right_); }
  int32_t componentType() const { return componentType_; }

  kim_Image& assign(const kim_Image& image) override;  // keeps this pair's component type
  bool equal(const kim_Image& image) const override;   // fatal for another pair
  // With another pair, or with one image for both.
  kim_Image& add(const kim_Image& image) override;
  kim_Image& subtract(const kim_Image& image) override;
  kim_Image& multiply(const kim_Image& image) override;

  int32_t width() const override { return left().width(); }
  int32_t height() const override { return left().height(); }
  int32_t size() const override { return left().size(); }
  int32_t capacity() const override { return left().capacity(); }
  bool ownsData() const override { return left().ownsData(); }
  bool exactSize() const override { return left().exactSize(); }
  int32_t type() const override;
  int32_t compoundType() const override { return kim_STEREO_IMAGE; }
  void setSize(int32_t width, int32_t height) override;
  void setExactSize(bool exact) override;
  void clear() override;  // keeps the component type

  // Side by side, 4 pixels apart.
  using kim_Image::draw;
  using kim_Image::drawScaled;
  void draw(kgr_Graphics& graphics, int32_t x, int32_t y) const override;
  void drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                  int32_t height) const override;

  using kim_Image::copy;
  kbs_Object& copy(const kbs_Object& other) override { return kim_Image::copy(other); }
  kbs_Object& deepCopy(const kbs_Object& other) override;  // also takes over the component type
  krt_TmplPtr<kbs_Object> clone() const override;
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 private:
  kim_Image& made(kim_ImagePtr& image) const;

  mutable kim_ImagePtr left_;  // made when first asked for
  mutable kim_ImagePtr right_;
  int32_t componentType_;
};
