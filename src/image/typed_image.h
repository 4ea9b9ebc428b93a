// Images with one value a pixel, row after row without gaps.
//
// kim_PixelImage<Pixel> holds the pixels; whoever knows an image's type code reads them there:
//
//   const kim_PixelImage<int32_t>& sums = kim_pixels<int32_t>(image);
//
// kim_TypedImage<Self, Pixel> adds the operations of a registered image class. What differs between
// the classes, such as conversion and rounding, is in the traits in each class's source file
// (typed_image_class.h).
#pragma once

#include "image/image.h"
#include "kernel/basic/colour.h"
#include "kernel/basic/phase.h"
#include "kernel/basic/tmpl_arr.h"

// The type code that belongs to a type of pixels.
template <class Pixel>
inline constexpr int32_t kim_pixelType = 0;
template <>
inline constexpr int32_t kim_pixelType<uint8_t> = kim_BYTE_IMAGE;
template <>
inline constexpr int32_t kim_pixelType<float> = kim_FLOAT_IMAGE;
template <>
inline constexpr int32_t kim_pixelType<kbs_Complex> = kim_COMPLEX_IMAGE;
template <>
inline constexpr int32_t kim_pixelType<kbs_AbsPhase> = kim_ABS_PHASE_IMAGE;
template <>
inline constexpr int32_t kim_pixelType<kbs_RGB> = kim_RGB_BYTE_IMAGE;
template <>
inline constexpr int32_t kim_pixelType<kbs_UV> = kim_UV_BYTE_IMAGE;
template <>
inline constexpr int32_t kim_pixelType<int32_t> = kim_INT_IMAGE;
template <>
inline constexpr int32_t kim_pixelType<int16_t> = kim_SHORT_IMAGE;

template <class Pixel>
class kim_PixelImage : public kim_Image {
 public:
  kim_PixelImage() = default;
  kim_PixelImage(int32_t width, int32_t height, bool exactSize = false) {
    pixels_.setExactSize(exactSize);
    kim_PixelImage::setSize(width, height);
  }
  kim_PixelImage(const kim_PixelImage&) = default;
  kim_PixelImage& operator=(const kim_PixelImage&) = default;

  int32_t width() const final { return width_; }
  int32_t height() const final { return height_; }
  bool ownsData() const final { return pixels_.ownsData(); }
  bool exactSize() const final { return pixels_.exactSize(); }
  int32_t capacity() const final { return pixels_.capacity(); }
  int32_t size() const final { return pixels_.size(); }
  int32_t type() const final { return kim_pixelType<Pixel>; }
  void setSize(int32_t width, int32_t height) final {
    const int32_t count = kim_pixelCount(width, height, sizeof(Pixel));
    width_ = height_ = 0;  // keeps the image consistent if the allocation fails
    pixels_.setSize(count);
    width_ = width;
    height_ = height;
  }
  void setExactSize(bool exact) final { pixels_.setExactSize(exact); }
  void clear() final {
    pixels_.clearArr();
    width_ = height_ = 0;
  }

  // Becomes the other image without a copy; that one is left with the old pixels.
  void takePixels(kim_PixelImage& other) noexcept {
    pixels_ = std::move(other.pixels_);
    std::swap(width_, other.width_);
    std::swap(height_, other.height_);
  }

  Pixel* data() { return pixels_.data(); }
  const Pixel* data() const { return pixels_.data(); }
  // The height, or 0 for an image of width 0. Loops over rows use it, since a file may claim two
  // billion empty rows.
  int32_t filledRows() const { return this->width() > 0 ? this->height() : 0; }
  Pixel* row(int32_t y) { return data() + int64_t(y) * width_; }
  const Pixel* row(int32_t y) const { return data() + int64_t(y) * width_; }
  Pixel& operator()(int32_t x, int32_t y) { return row(y)[x]; }
  const Pixel& operator()(int32_t x, int32_t y) const { return row(y)[x]; }
  void fill(const Pixel& value) { pixels_.fill(value); }

 private:
  krt_TmplArr<Pixel> pixels_;
  int32_t width_ = 0;
  int32_t height_ = 0;
};

// The pixels of an image; fatal when they are of another type.
template <class Pixel>
const kim_PixelImage<Pixel>& kim_pixels(const kim_Image& image) {
  krt_require(image.type() == kim_pixelType<Pixel>);
  return static_cast<const kim_PixelImage<Pixel>&>(image);
}
template <class Pixel>
kim_PixelImage<Pixel>& kim_pixels(kim_Image& image) {
  krt_require(image.type() == kim_pixelType<Pixel>);
  return static_cast<kim_PixelImage<Pixel>&>(image);
}

template <class Self, class Pixel>
class kim_TypedImage : public kbs_ObjectImpl<Self, kim_PixelImage<Pixel>> {
 public:
  using kbs_ObjectImpl<Self, kim_PixelImage<Pixel>>::kbs_ObjectImpl;
  using kim_Image::copy;
  using kim_Image::rotate;
  using kim_Image::scale;

  kbs_Object& copy(const kbs_Object& other) final { return kim_Image::copy(other); }
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

  kim_Image& assign(const kim_Image& image) override;
  bool equal(const kim_Image& image) const override;
  kim_Image& add(const kim_Image& image) override;
  kim_Image& subtract(const kim_Image& image) override;
  kim_Image& multiply(const kim_Image& image) override;

  kts_IntRect scale(const kim_Image& image, const kts_IntRect& section, int32_t width,
                    int32_t height) override;
  void assignSection(const kim_Image& image, const kts_IntRect& section) override;
  void copy(int32_t x, int32_t y, const kim_Image& image, const kts_IntRect& section) override;
  void rotate(const kim_Image& image, float angle, int32_t x, int32_t y) override;
  kim_Image& sampleAffine(const kim_Image& image, const kts_Float2DAlt& alt, int32_t width,
                          int32_t height) override;
  void mirror() override;
  void flip() override;
};
