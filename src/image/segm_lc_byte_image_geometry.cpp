#include <functional>

#include "image/colour_convert.h"
#include "image/colour_scaling.h"
#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"

bool kim_SegmLCByteImage::shares(const kim_Image& image) const {
  if (&image == this || &image == y_.get()) return true;
  if (image.type() != kim_SEGM_LC_BYTE_IMAGE) return false;
  const auto& other = static_cast<const kim_SegmLCByteImage&>(image);
  return other.y_ == y_ || other.uv_ == uv_;
}

static kts_IntRect cutTo(const kim_Image& image, const kts_IntRect& section) {
  return kts_IntRect().intersect(section, kts_IntRect(0, 0, image.width(), image.height()));
}

void kim_SegmLCByteImage::assignSection(const kim_Image& image, const kts_IntRect& section) {
  if (shares(image)) {
    const krt_TmplPtr<kbs_Object> copy = image.clone();
    return assignSection(kbs_as<kim_Image>(*copy), section);
  }
  const kts_IntRect cut = cutTo(image, section);
  if (image.type() == kim_SEGM_LC_BYTE_IMAGE) {
    const auto& source = static_cast<const kim_SegmLCByteImage&>(image);
    const int32_t ratio = source.log2SizeRatio_;
    if (ratio > 0) {  // the pairs stay as they are; the offsets tell where the section begins
      const int64_t x = int64_t(cut.vecMin.x) + source.uvOffsetX_;
      const int64_t y = int64_t(cut.vecMin.y) + source.uvOffsetY_;
      const int64_t mask = (int64_t(1) << ratio) - 1;
      setGeometry(ratio, int32_t(x & mask), int32_t(y & mask));
      setSize(cut.width(), cut.height());
      if (size() == 0) return uv_->setSize(0, 0);
      y_->copy(0, 0, *source.y_, cut);
      const kts_Int2DVec first(int32_t(x >> ratio), int32_t(y >> ratio));
      uv_->assignSection(*source.uv_,
                         kts_IntRect(first, first + kts_Int2DVec(uv_->width(), uv_->height())));
      return;
    }
  }
  setGeometry(0, 0, 0);
  setSize(cut.width(), cut.height());
  if (image.size() > 0) copyFullResolution(image, cut);
}

// This image has the section's size already.
void kim_SegmLCByteImage::copyFullResolution(const kim_Image& image, const kts_IntRect& section) {
  krt_require(!section.isEmpty());
  const kts_Int2DVec& first = section.vecMin;
  switch (image.type()) {
    case kim_BYTE_IMAGE:
      y_->copy(0, 0, image, section);
      uv_->fill({128, 128});
      return;
    case kim_RGB_BYTE_IMAGE: {
      const auto& source = static_cast<const kim_RGBByteImage&>(image);
      for (int32_t y = 0; y < height(); ++y)
        kim_fromRGB(source.row(first.y + y) + first.x, y_->row(y), uv_->row(y), width());
      return;
    }
    case kim_SEGM_LC_BYTE_IMAGE: {
      const auto& source = static_cast<const kim_SegmLCByteImage&>(image);
      y_->copy(0, 0, *source.y_, section);
      kim_ChromaRows pairs = source.chromaRows();
      for (int32_t y = 0; y < height(); ++y)
        std::copy_n(pairs.row(first.y + y) + first.x, width(), uv_->row(y));
      return;
    }
  }
  krt_fatal();
}

bool kim_SegmLCByteImage::hasPairForEachPixel() const {
  return log2SizeRatio_ == 0 && uvOffsetX_ == 0 && uvOffsetY_ == 0 && uv_->width() == width() &&
         uv_->height() == height();
}

kts_IntRect kim_SegmLCByteImage::scale(const kim_Image& image, const kts_IntRect& section,
                                       int32_t width, int32_t height) {
  const kts_Int2DVec size = kim_sectionSize(section);
  if (size.x == 0 || size.y == 0 || width < 1 || height < 1) {
    setSize(0, 0);
    return section;
  }
  kts_IntRect cut = cutTo(image, section);
  if (cut.width() == width && cut.height() == height) {
    assignSection(image, section);
    return section;
  }
  const kim_SegmLCByteImage* source = nullptr;
  if (image.type() == kim_SEGM_LC_BYTE_IMAGE && !shares(image))
    source = static_cast<const kim_SegmLCByteImage*>(&image);
  kim_SegmLCByteImage part;
  if (!source || !source->hasPairForEachPixel() || cut.isEmpty()) {
    part.assignSection(image, section);
    part.setLog2SizeRatio(0, kim_BLOCK_RESAMPLING);
    source = &part;
    cut = kts_IntRect(0, 0, part.width(), part.height());
  }
  setGeometry(0, 0, 0);
  if (cut.isEmpty()) {
    setSize(0, 0);
    return section;
  }
  kts_IntRect covered = y_->scale(*source->y_, cut, width, height);
  kim_scaleSection<kim_UVScaling>(*source->uv_, cut, *uv_, width, height, std::identity());
  covered.vecMax += section.vecMax - cut.vecMax;
  covered.vecMin = section.vecMin;
  return covered;
}

void kim_SegmLCByteImage::mirror() {
  y_->mirror();
  uv_->mirror();
}

void kim_SegmLCByteImage::flip() {
  y_->flip();
  uv_->flip();
}

void kim_SegmLCByteImage::draw(kgr_Graphics& graphics, int32_t x, int32_t y) const {
  kim_RGBByteImage(*this).draw(graphics, x, y);
}

void kim_SegmLCByteImage::drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                                     int32_t height) const {
  kim_RGBByteImage(*this).drawScaled(graphics, x, y, width, height);
}
