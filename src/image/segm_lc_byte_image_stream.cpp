#include <utility>

#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"
#include "kernel/basic/field_io.h"

// Unlike the RGB image, this class stores the object, not a picture file, in PGM and PPM streams.
// Its planes then use binary mode, or the grey plane would treat the stream as a picture file.
static bool carriesPicture(int32_t mode) { return mode >= ksm_TIFF && mode < ksm_PGM; }
static int32_t modeOfPlanes(int32_t mode) { return mode >= ksm_PGM ? ksm_BINARY : mode; }

ksm_OutStream& kim_SegmLCByteImage::write(ksm_OutStream& out) const {
  if (carriesPicture(out.mode)) return kim_RGBByteImage(*this).write(out);
  kim_Image::write(out);
  kbs_FieldIo io(out, descriptor());
  const int32_t version = io.inlineVersion(101);
  const int32_t mode = std::exchange(out.mode, modeOfPlanes(out.mode));
  const_cast<kim_SegmLCByteImage*>(this)->planes(std::move(io), version);
  out.mode = mode;
  return out;
}

ksm_InStream& kim_SegmLCByteImage::read(ksm_InStream& in) {
  if (carriesPicture(in.mode)) {
    kim_RGBByteImage picture;
    picture.read(in);
    assign(picture);
    return in;
  }
  kim_Image::read(in);
  kbs_FieldIo io(in, descriptor());
  const int32_t version = io.inlineVersion(101);
  const int32_t mode = std::exchange(in.mode, modeOfPlanes(in.mode));
  planes(std::move(io), version);
  in.mode = mode;
  return in;
}

void kim_SegmLCByteImage::planes(kbs_FieldIo&& io, int32_t version) {
  io.label("luminance image (y):");
  io.lineEnd();
  io.value(*y_);
  if (io.reading()) setGeometry(0, 0, 0);
  if (version > 100) {
    io("log2SizeRatio = ", log2SizeRatio_);
    io("uvOffsetX = ", uvOffsetX_);
    io("uvOffsetY = ", uvOffsetY_);
    krt_require(log2SizeRatio_ >= 0 && log2SizeRatio_ <= 30);
    krt_require(uvOffsetX_ >= 0 && uvOffsetX_ < 1 << 30);
    krt_require(uvOffsetY_ >= 0 && uvOffsetY_ < 1 << 30);
  }
  io.label("chrominance image (uv):");
  io.lineEnd();
  io.value(*uv_);
  if (version <= 100) log2SizeRatio_ = sizeRatio();
}
