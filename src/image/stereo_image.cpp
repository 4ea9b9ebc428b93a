#include "image/stereo_image.h"

#include "kernel/basic/version.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kim_StereoImage, kim_Image);

kim_StereoImage::kim_StereoImage(int32_t type)
    : componentType_(
          type > kim_STEREO_IMAGE && type < 2 * kim_STEREO_IMAGE ? type - kim_STEREO_IMAGE : type) {
}

// Copies clone their images, since a stream may have brought a class that createByType cannot make.
static kim_ImagePtr cloned(const kim_ImagePtr& image) {
  if (!image) return nullptr;
  const krt_TmplPtr<kbs_Object> clone = image->clone();
  return krt_TmplPtr<kim_Image>(&kbs_as<kim_Image>(*clone));
}

kim_StereoImage::kim_StereoImage(const kim_StereoImage& other)
    : left_(cloned(other.left_)),
      right_(cloned(other.right_)),
      componentType_(other.componentType_) {}

kim_Image& kim_StereoImage::made(kim_ImagePtr& image) const {
  if (!image) {
    krt_require(componentType_ != kim_STEREO_IMAGE);  // pairs would nest without end
    image.createByType(componentType_);
  }
  return *image;
}

int32_t kim_StereoImage::type() const {
  return componentType_ < kim_STEREO_IMAGE ? kim_STEREO_IMAGE + componentType_ : kim_STEREO_IMAGE;
}

void kim_StereoImage::setSize(int32_t width, int32_t height) {
  left().setSize(width, height);
  right().setSize(width, height);
}

void kim_StereoImage::setExactSize(bool exact) {
  left().setExactSize(exact);
  right().setExactSize(exact);
}

void kim_StereoImage::clear() {
  left_ = nullptr;
  right_ = nullptr;
}

static const kim_StereoImage* pair(const kim_Image& image) {
  return image.compoundType() == kim_STEREO_IMAGE ? static_cast<const kim_StereoImage*>(&image)
                                                  : nullptr;
}

kim_Image& kim_StereoImage::assign(const kim_Image& image) {
  const kim_StereoImage* other = pair(image);
  krt_require(other);
  left().assign(other->left());
  right().assign(other->right());
  return *this;
}

kbs_Object& kim_StereoImage::deepCopy(const kbs_Object& other) {
  const kim_StereoImage source(kbs_as<kim_StereoImage>(other));
  left_ = source.left_;
  right_ = source.right_;
  componentType_ = source.componentType_;
  return *this;
}

krt_TmplPtr<kbs_Object> kim_StereoImage::clone() const { return krt_new<kim_StereoImage>(*this); }

bool kim_StereoImage::equal(const kim_Image& image) const {
  krt_require(!kim_Image::equal(image));
  return false;
}

kim_Image& kim_StereoImage::add(const kim_Image& image) {
  const kim_StereoImage* other = pair(image);
  left().add(other ? other->left() : image);
  right().add(other ? other->right() : image);
  return *this;
}

kim_Image& kim_StereoImage::subtract(const kim_Image& image) {
  const kim_StereoImage* other = pair(image);
  left().subtract(other ? other->left() : image);
  right().subtract(other ? other->right() : image);
  return *this;
}

kim_Image& kim_StereoImage::multiply(const kim_Image& image) {
  const kim_StereoImage* other = pair(image);
  left().multiply(other ? other->left() : image);
  right().multiply(other ? other->right() : image);
  return *this;
}

void kim_StereoImage::draw(kgr_Graphics& graphics, int32_t x, int32_t y) const {
  left().draw(graphics, x, y);
  right().draw(graphics, x + width() + 4, y);
}

void kim_StereoImage::drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                                 int32_t height) const {
  const int32_t half = width / 2 - 2;
  left().drawScaled(graphics, x, y, half, height);
  right().drawScaled(graphics, x + half + 4, y, half, height);
}

ksm_OutStream& kim_StereoImage::write(ksm_OutStream& out) const {
  kim_Image::write(out);
  kbs_Version(100).write(out);
  left().write(out);
  right().write(out);
  return out;
}

ksm_InStream& kim_StereoImage::read(ksm_InStream& in) {
  kim_Image::read(in);
  kbs_Version version;
  version.read(in);
  kbs_Version(100).check(version);
  left_.read(in);
  right_.read(in);
  krt_require(left_ && right_);
  krt_require(left_->type() == right_->type());
  krt_require(left_->width() == right_->width() && left_->height() == right_->height());
  componentType_ = left_->type();
  return in;
}
