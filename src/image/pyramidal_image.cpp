#include "image/pyramidal_image.h"

#include "image/block_mean.h"
#include "image/byte_image.h"
#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"
#include "kernel/basic/version.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kim_PyramidalImage, kim_Image);

kim_PyramidalImage::kim_PyramidalImage() : levelClass_(&kim_ByteImage::descriptor()) {
  levels_.setExactSize(true);
  levels_.setSize(1);
}

kim_Image& kim_PyramidalImage::level(int32_t i) const {
  krt_require(i >= 0 && i < levelCount());
  kim_ImagePtr& image = levels_[i];
  if (!image) image.create(i == 0 ? *levelClass_ : level0().classId());
  return *image;
}

void kim_PyramidalImage::setLevelCount(int32_t count) {
  krt_require(count >= 1 && count <= 31);
  if (count == levelCount()) return;
  levels_.setExactSize(false);
  levels_.setSize(count);
  // Levels left over from an earlier, larger count may have another pixel type than level 0.
  for (int32_t i = 1; i < count; ++i)
    if (levels_[i] && levels_[i]->type() != level0().type()) levels_[i] = nullptr;
}

void kim_PyramidalImage::setSize(int32_t width, int32_t height) {
  for (int32_t i = 0; i < levelCount(); ++i) level(i).setSize(width >> i, height >> i);
}

void kim_PyramidalImage::clear() {
  levels_.setSize(1);
  levels_[0].create(*levelClass_);
}

// ---- Building -----------------------------------------------------------------------------------

// Levels may be missing or of another size, since their number can change at any time.
void kim_PyramidalImage::prepareLevels() {
  for (int32_t i = 1; i < levelCount(); ++i) {
    const int32_t width = this->width() >> i;
    const int32_t height = this->height() >> i;
    kim_Image& image = level(i);
    if (image.width() != width || image.height() != height) image.setSize(width, height);
  }
}

template <class Pixel>
static void halveRows(const kim_Image& source, kim_Image& target, int32_t begin, int32_t end) {
  const auto& in = kim_pixels<Pixel>(source);
  auto& out = kim_pixels<Pixel>(target);
  for (int32_t y = begin; y < end; ++y)
    kim_meanOfBlocks(in.row(2 * y), in.row(2 * y + 1), out.row(y), out.width(), 2);
}

using HalveRows = void(const kim_Image& source, kim_Image& target, int32_t begin, int32_t end);

static HalveRows* halvingOf(const kim_Image& image) {
  krt_require(image.type() == kim_BYTE_IMAGE || image.type() == kim_RGB_BYTE_IMAGE);
  return image.type() == kim_BYTE_IMAGE ? halveRows<uint8_t> : halveRows<kbs_RGB>;
}

void kim_PyramidalImage::build() {
  const int32_t last = levelCount() - 1;
  const int32_t bands = height() >> last;
  if (last == 0 || bands == 0) return;
  if (isColour()) return halveColour();
  HalveRows* const halve = halvingOf(level0());
  prepareLevels();
  // A band goes through all levels before the next one starts, while its rows are in the cache.
  for (int32_t band = 0; band < bands; ++band)
    for (int32_t i = 1; i <= last; ++i) {
      const int32_t rows = 1 << (last - i);
      halve(level(i - 1), level(i), band * rows, (band + 1) * rows);
    }
}

void kim_PyramidalImage::completeLevels() {
  const int32_t last = levelCount() - 1;
  const int32_t bands = height() >> last;
  if (last == 0) return;
  if (isColour()) {  // build does whole levels, but only when there is a band
    if (bands == 0 && height() > 0) halveColour();
    return;
  }
  HalveRows* const halve = halvingOf(level0());
  prepareLevels();
  for (int32_t i = 1; i <= last; ++i)
    halve(level(i - 1), level(i), bands << (last - i), level(i).height());
}

bool kim_PyramidalImage::isColour() const { return level0().type() == kim_SEGM_LC_BYTE_IMAGE; }

void kim_PyramidalImage::halveColour() {
  for (int32_t i = 1; i < levelCount(); ++i)
    static_cast<kim_SegmLCByteImage&>(level(i)).halve(
        static_cast<const kim_SegmLCByteImage&>(level(i - 1)), kim_BLOCK_RESAMPLING);
}

// ---- As an image --------------------------------------------------------------------------------

static const kim_Image& flat(const kim_Image& image) {
  if (image.compoundType() != kim_PYRAMIDAL_IMAGE) return image;
  return static_cast<const kim_PyramidalImage&>(image).level0();
}

kim_Image& kim_PyramidalImage::assign(const kim_Image& image) {
  // A source that is one of the smaller levels is copied, or it would be resized before it is read.
  for (int32_t i = 1; i < levelCount(); ++i)
    if (&image == levels_[i].get()) return assign(kbs_as<kim_Image>(*image.clone()));
  if (image.compoundType() == kim_PYRAMIDAL_IMAGE)
    setLevelCount(static_cast<const kim_PyramidalImage&>(image).levelCount());
  const kim_Image& source = flat(image);
  if (source.classId().id != levelClass_->id) {
    levelClass_ = &source.classId();
    levels_.fill(kim_ImagePtr());
  }
  if (width() != source.width() || height() != source.height())
    setSize(source.width(), source.height());
  level0().assign(source);
  build();
  return *this;
}

bool kim_PyramidalImage::equal(const kim_Image& image) const {
  krt_require(!kim_Image::equal(image));
  return false;
}

kim_Image& kim_PyramidalImage::add(const kim_Image& image) {
  level0().add(flat(image));
  build();
  return *this;
}

kim_Image& kim_PyramidalImage::subtract(const kim_Image& image) {
  level0().subtract(flat(image));
  build();
  return *this;
}

kim_Image& kim_PyramidalImage::multiply(const kim_Image& image) {
  level0().multiply(flat(image));
  build();
  return *this;
}

void kim_PyramidalImage::draw(kgr_Graphics& graphics, int32_t x, int32_t y) const {
  level0().draw(graphics, x, y);
}

void kim_PyramidalImage::drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                                    int32_t height) const {
  level0().drawScaled(graphics, x, y, width, height);
}

ksm_OutStream& kim_PyramidalImage::write(ksm_OutStream& out) const {
  kim_Image::write(out);
  kbs_Version(100).write(out);
  krt_fatal();
}

ksm_InStream& kim_PyramidalImage::read(ksm_InStream& in) {
  kim_Image::read(in);
  kbs_Version version;
  version.read(in);
  krt_fatal();
}
