// The colour picture that detectors and classifiers read: a grey image, and beside it the colours
// in a plane that may be smaller.
//
// The "ratio" is the log2 of the chroma subsampling. With a ratio of n, pixel (x, y) has the (u, v)
// pair at ((x + uvOffsetX) >> n, (y + uvOffsetY) >> n).
#pragma once

#include "image/byte_image.h"
#include "image/chroma_resampling.h"
#include "image/image_ptr.h"
#include "image/uv_byte_image.h"

class kim_SegmLCByteImage : public kbs_ObjectImpl<kim_SegmLCByteImage, kim_Image> {
 public:
  kim_SegmLCByteImage();
  explicit kim_SegmLCByteImage(const kim_Image& image) : kim_SegmLCByteImage() { assign(image); }
  kim_SegmLCByteImage(const kim_SegmLCByteImage& other) : kim_SegmLCByteImage() { assign(other); }
  kim_SegmLCByteImage& operator=(const kim_SegmLCByteImage& other) {
    assign(other);
    return *this;
  }

  // Holds the two images from now on, without a copy: whatever changes them is seen on both sides.
  // The ratio follows from the widths. A grey image with pixels needs a chroma image with pixels.
  void setImages(const kim_ByteImagePtr& luminance, const kim_UVByteImagePtr& chrominance);

  kim_ByteImage& y() { return *y_; }
  const kim_ByteImage& y() const { return *y_; }
  kim_UVByteImage& uv() { return *uv_; }
  const kim_UVByteImage& uv() const { return *uv_; }
  int32_t log2SizeRatio() const { return log2SizeRatio_; }
  int32_t uvOffsetX() const { return uvOffsetX_; }
  int32_t uvOffsetY() const { return uvOffsetY_; }
  const kim_Image* luminance() const override { return y_.get(); }
  kim_ChromaRows chromaRows() const;  // a pair for each pixel, whatever the ratio

  // Brings the chrominance to another ratio. At ratio 0 there is a pair for each pixel.
  void setLog2SizeRatio(int32_t ratio, kim_ResamplingKind kind);
  // Becomes the source at half resolution, rounded up, with the source's ratio.
  void halve(const kim_SegmLCByteImage& source, kim_ResamplingKind kind);

  // From luminance-chrominance, grey and RGB images.
  kim_Image& assign(const kim_Image& image) override;
  bool equal(const kim_Image& image) const override;

  int32_t width() const override { return y_->width(); }
  int32_t height() const override { return y_->height(); }
  int32_t size() const override { return y_->size(); }
  bool exactSize() const override { return y_->exactSize(); }
  bool ownsData() const override;     // fatal: there is no single buffer
  int32_t capacity() const override;  // fatal, too
  int32_t type() const override { return kim_SEGM_LC_BYTE_IMAGE; }
  void setSize(int32_t width, int32_t height) override;  // keeps the ratio
  void setExactSize(bool exact) override;
  void clear() override;  // takes new images of its own

  // The section is clipped to the source. One that lies wholly outside is fatal, unless the source
  // has subsampled chroma.
  void assignSection(const kim_Image& image, const kts_IntRect& section) override;
  // Clips the section likewise.
  using kim_Image::scale;
  kts_IntRect scale(const kim_Image& image, const kts_IntRect& section, int32_t width,
                    int32_t height) override;
  void mirror() override;
  void flip() override;

  using kim_Image::draw;
  using kim_Image::drawScaled;
  void draw(kgr_Graphics& graphics, int32_t x, int32_t y) const override;
  void drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                  int32_t height) const override;

  // In a picture mode other than PGM and PPM, the stream holds a picture file, not the object.
  using kim_Image::copy;
  kbs_Object& copy(const kbs_Object& other) override { return kim_Image::copy(other); }
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 private:
  void planes(kbs_FieldIo&& io, int32_t version);
  void resampleChrominance(int32_t ratio, kim_ResamplingKind kind);
  void reduceChrominance(int32_t halvings, kim_ResamplingKind kind);
  void enlargeChrominance(int32_t width, int32_t height, int32_t ratio, int32_t doublings,
                          kim_ResamplingKind kind);
  void copyFullResolution(const kim_Image& image, const kts_IntRect& section);
  bool shares(const kim_Image& image) const;  // whether the two have a plane in common
  bool hasPairForEachPixel() const;
  int32_t sizeRatio() const;  // the ratio that the sizes of the planes imply
  void setGeometry(int32_t ratio, int32_t offsetX, int32_t offsetY) {
    log2SizeRatio_ = ratio;
    uvOffsetX_ = offsetX;
    uvOffsetY_ = offsetY;
  }

  kim_ByteImagePtr y_;  // neither plane is ever null
  kim_UVByteImagePtr uv_;
  int32_t log2SizeRatio_ = 0;
  int32_t uvOffsetX_ = 0;
  int32_t uvOffsetY_ = 0;
};

// A grey image itself, or the luminance of a kim_SegmLCByteImage. Any other image is fatal.
inline const kim_ByteImage& kim_greyPlane(const kim_Image& image) {
  const auto* colour = kbs_maybe<kim_SegmLCByteImage>(&image);
  return colour ? colour->y() : kbs_as<kim_ByteImage>(image);
}
