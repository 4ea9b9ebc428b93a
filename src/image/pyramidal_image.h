// A picture at several resolutions: each level has half the sides of the one before.
//
// As an image it is its level 0; whatever changes that level through this class also rebuilds the
// others. Pyramids of grey, RGB and luminance-chrominance images can have more than one level.
#pragma once

#include "image/image_ptr_arr.h"

class kim_PyramidalImage : public kbs_ObjectImpl<kim_PyramidalImage, kim_Image> {
 public:
  kim_PyramidalImage();
  kim_PyramidalImage(const kim_PyramidalImage& other) : kim_PyramidalImage() { assign(other); }
  kim_PyramidalImage& operator=(const kim_PyramidalImage& other) {
    assign(other);
    return *this;
  }

  int32_t levelCount() const { return levels_.size(); }
  void setLevelCount(int32_t count);  // 1 to 31
  kim_Image& level0() const { return level(0); }
  kim_Image& level(int32_t i) const;

  // Computes the other levels from level 0, in bands of 2^(levels - 1) rows. Rows below the last
  // whole band are left to completeLevels, except in a colour pyramid that has at least one band.
  void build();
  void completeLevels();

  // Takes over the class of the image; from a pyramid also the number of levels.
  kim_Image& assign(const kim_Image& image) override;
  bool equal(const kim_Image& image) const override;  // fatal for another pyramid
  kim_Image& add(const kim_Image& image) override;
  kim_Image& subtract(const kim_Image& image) override;
  kim_Image& multiply(const kim_Image& image) override;

  int32_t width() const override { return level0().width(); }
  int32_t height() const override { return level0().height(); }
  int32_t size() const override { return level0().size(); }
  int32_t capacity() const override { return level0().capacity(); }
  bool ownsData() const override { return level0().ownsData(); }
  bool exactSize() const override { return levels_.exactSize(); }  // of the list of levels
  void setExactSize(bool exact) override { levels_.setExactSize(exact); }
  int32_t type() const override { return kim_PYRAMIDAL_IMAGE + kim_BYTE_IMAGE; }
  int32_t compoundType() const override { return kim_PYRAMIDAL_IMAGE; }
  void setSize(int32_t width, int32_t height) override;
  void clear() override;  // one empty level

  using kim_Image::draw;
  using kim_Image::drawScaled;
  void draw(kgr_Graphics& graphics, int32_t x, int32_t y) const override;
  void drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                  int32_t height) const override;

  // A pyramid has no stream form: `write` and `read` are fatal after the version number.
  using kim_Image::copy;
  kbs_Object& copy(const kbs_Object& other) override { return kim_Image::copy(other); }
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 private:
  bool isColour() const;  // whether the levels are luminance-chrominance images
  void halveColour();
  void prepareLevels();

  mutable kim_ImgPtrArr levels_;  // made when first asked for
  const kbs_ClassId* levelClass_;
};
