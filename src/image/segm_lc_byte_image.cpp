/*
 * Holds a picture as a grey plane and a plane of (u, v) pairs that can be smaller by a power of
 * two, with offsets that place the picture within the chroma. Readers go through `chromaRows`,
 * which takes care of ratio and offsets. `setSize` derives the size of the chroma plane from these
 * same values, so they have to be set before it. A change of ratio resamples the chroma and leaves
 * the grey plane alone.
 */
#include "image/segm_lc_byte_image.h"

#include "image/colour_convert.h"
#include "image/typed_image.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kim_SegmLCByteImage, kim_Image);

static constexpr kbs_UV neutral = {128, 128};

kim_SegmLCByteImage::kim_SegmLCByteImage()
    : y_(krt_new<kim_ByteImage>()), uv_(krt_new<kim_UVByteImage>()) {}

void kim_SegmLCByteImage::setImages(const kim_ByteImagePtr& luminance,
                                    const kim_UVByteImagePtr& chrominance) {
  krt_require(luminance && chrominance);
  // The stored ratio comes from the widths alone; sizeRatio looks at the heights too.
  setGeometry(kim_sizeRatio(chrominance->width(), luminance->width()), 0, 0);
  y_ = luminance;
  uv_ = chrominance;
}

// Measures the planes as they are instead of trusting log2SizeRatio_. The larger ratio wins, since
// a larger shift leads to smaller indices and so stays within both sides. The sums are 64-bit, so
// an offset cannot overflow them.
int32_t kim_SegmLCByteImage::sizeRatio() const {
  return std::max(kim_sizeRatio(uv_->width(), int64_t(width()) + uvOffsetX_),
                  kim_sizeRatio(uv_->height(), int64_t(height()) + uvOffsetY_));
}

kim_ChromaRows kim_SegmLCByteImage::chromaRows() const {
  // An empty picture has no sides to compare, so it gets ratio 0.
  return {*uv_, width(), size() > 0 ? sizeRatio() : 0, uvOffsetX_, uvOffsetY_};
}

// The number of (u, v) pairs along a side of `pixels` pixels, rounded up.
static int32_t pairsFor(int32_t pixels, int32_t offset, int32_t ratio) {
  const int64_t end = int64_t(pixels) + offset;
  // The comparison adds 1 if the shift dropped a remainder: at ratio 1, 5 pixels without an offset
  // give 2 + (4 < 5) = 3, and with offset 1 they give 3 + (6 < 6) = 3.
  return int32_t((end >> ratio) + ((end >> ratio) << ratio < end));
}

void kim_SegmLCByteImage::setSize(int32_t width, int32_t height) {
  y_->setSize(width, height);
  uv_->setSize(pairsFor(width, uvOffsetX_, log2SizeRatio_),
               pairsFor(height, uvOffsetY_, log2SizeRatio_));
}

void kim_SegmLCByteImage::setExactSize(bool exact) {
  y_->setExactSize(exact);
  uv_->setExactSize(exact);
}

// The pixels lie in two planes, so neither question has a single answer, and both calls are fatal.
bool kim_SegmLCByteImage::ownsData() const { krt_fatal(); }
int32_t kim_SegmLCByteImage::capacity() const { krt_fatal(); }

void kim_SegmLCByteImage::clear() {
  // New planes replace the old ones, so images handed over through setImages are not emptied. The
  // ratio survives, the offsets do not.
  y_ = krt_new<kim_ByteImage>();
  uv_ = krt_new<kim_UVByteImage>();
  setGeometry(log2SizeRatio_, 0, 0);
}

kim_Image& kim_SegmLCByteImage::assign(const kim_Image& image) {
  if (&image == this) return *this;
  if (image.type() == kim_SEGM_LC_BYTE_IMAGE) {
    const auto& source = static_cast<const kim_SegmLCByteImage&>(image);
    y_->assign(*source.y_);
    uv_->assign(*source.uv_);
    setGeometry(source.log2SizeRatio_, source.uvOffsetX_, source.uvOffsetY_);
    return *this;
  }
  krt_require(image.type() == kim_BYTE_IMAGE || image.type() == kim_RGB_BYTE_IMAGE);
  // Must precede setSize, which then makes both planes equally large. The conversion from RGB
  // needs that, as it gets one pixel count for both.
  setGeometry(0, 0, 0);
  setSize(image.width(), image.height());
  if (image.type() == kim_BYTE_IMAGE) {
    y_->assign(image);
    uv_->fill(neutral);
  } else {
    kim_fromRGB(kim_pixels<kbs_RGB>(image).data(), y_->data(), uv_->data(), size());
  }
  return *this;
}

bool kim_SegmLCByteImage::equal(const kim_Image& image) const {
  // The cast below counts on this call to turn away images of another type.
  if (!kim_Image::equal(image)) return false;
  const auto& other = static_cast<const kim_SegmLCByteImage&>(image);
  return log2SizeRatio_ == other.log2SizeRatio_ && uvOffsetX_ == other.uvOffsetX_ &&
         uvOffsetY_ == other.uvOffsetY_ && y_->equal(*other.y_) && uv_->equal(*other.uv_);
}

// ---- Other ratios -------------------------------------------------------------------------------

void kim_SegmLCByteImage::setLog2SizeRatio(int32_t ratio, kim_ResamplingKind kind) {
  krt_require(ratio >= 0 && ratio <= 30);
  // Without pixels there is nothing to resample; the stored ratio then takes effect at the next
  // setSize.
  if (size() > 0 && uv_->size() > 0)
    resampleChrominance(ratio, kind);
  else
    log2SizeRatio_ = ratio;
}

void kim_SegmLCByteImage::resampleChrominance(int32_t ratio, kim_ResamplingKind kind) {
  // The starting point is the measured ratio. If it already equals the wanted one, the pairs stay
  // untouched.
  const int32_t current = sizeRatio();
  if (ratio > current)
    reduceChrominance(ratio - current, kind);
  else if (ratio < current)
    enlargeChrominance(width(), height(), ratio, current - ratio, kind);
  log2SizeRatio_ = ratio;
}

// Only the first and the last step use the given kind; block resampling is good enough in between.
static kim_ResamplingKind kindOfStep(int32_t step, int32_t steps, kim_ResamplingKind kind) {
  return step == 0 || step == steps - 1 ? kind : kim_BLOCK_RESAMPLING;
}

void kim_SegmLCByteImage::reduceChrominance(int32_t halvings, kim_ResamplingKind kind) {
  kim_UVByteImage work[2];
  const kim_UVByteImage* reduced = uv_.get();
  for (int32_t i = 0; i < halvings; ++i) {
    // Step 0 reads the plane itself, and later steps read the buffer written just before, so no
    // step writes the image it reads.
    kim_halveChrominance(*reduced, work[i & 1], kindOfStep(i, halvings, kind));
    reduced = &work[i & 1];
  }
  uv_->assign(*reduced);
}

// `width` and `height` are those of the grey plane.
void kim_SegmLCByteImage::enlargeChrominance(int32_t width, int32_t height, int32_t ratio,
                                             int32_t doublings, kim_ResamplingKind kind) {
  krt_require(kind == kim_BLOCK_RESAMPLING || kind == kim_LINEAR_RESAMPLING);
  // Splits the offset into whole pairs of the new plane, which are cut off below, and a rest that
  // stays: an offset of 5 at ratio 1 gives 2 pairs and leaves 1.
  const int32_t left = uvOffsetX_ >> ratio;
  const int32_t top = uvOffsetY_ >> ratio;
  // True if the chroma covers the picture with nothing to spare, as 80 pairs at ratio 1 do for 160
  // pixels. Only then may the steps in between use block resampling.
  const bool exact = uvOffsetX_ == 0 && uvOffsetY_ == 0 &&
                     int64_t(uv_->width()) << (ratio + doublings) == width &&
                     int64_t(uv_->height()) << (ratio + doublings) == height;
  uvOffsetX_ -= left << ratio;
  uvOffsetY_ -= top << ratio;

  kim_UVByteImage work[2];
  const kim_UVByteImage* enlarged = uv_.get();
  if (kind == kim_LINEAR_RESAMPLING) {
    for (int32_t i = 0; i < doublings; ++i) {
      kim_doubleChrominance(*enlarged, work[i & 1], exact ? kindOfStep(i, doublings, kind) : kind);
      enlarged = &work[i & 1];
    }
    // The linear steps have done the enlarging, so the rows below only cut out the result. With
    // block resampling those rows do the stretching as well.
    doublings = 0;
  }
  // Uses the offsets left after the subtraction above. It is a separate image because `enlarged`
  // may still be the plane itself.
  kim_UVByteImage result(pairsFor(width, uvOffsetX_, ratio), pairsFor(height, uvOffsetY_, ratio));
  kim_ChromaRows pairs(*enlarged, result.width(), doublings, left, top);
  for (int32_t y = 0; y < result.height(); ++y)
    std::copy_n(pairs.row(y), result.width(), result.row(y));
  uv_->assign(result);
}

void kim_SegmLCByteImage::halve(const kim_SegmLCByteImage& source, kim_ResamplingKind kind) {
  const int32_t ratio = source.log2SizeRatio_;
  // Without offsets the planes can be halved independently, and the ratio between them stays the
  // same.
  if (source.uvOffsetX_ == 0 && source.uvOffsetY_ == 0) {
    kim_halveLuminance(*source.y_, *y_, kind);
    kim_halveChrominance(*source.uv_, *uv_, kind);
    return setGeometry(ratio, 0, 0);
  }
  // The result has no chroma offsets, so the chroma is first expanded to full resolution.
  kim_UVByteImage pairs(source.width(), source.height());
  kim_ChromaRows rows = source.chromaRows();
  for (int32_t y = 0; y < pairs.height(); ++y)
    std::copy_n(rows.row(y), pairs.width(), pairs.row(y));
  kim_halveLuminance(*source.y_, *y_, kind);
  kim_halveChrominance(pairs, *uv_, kind);
  // Both planes now have the same size. The ratio and offsets must say so before the next call,
  // which measures them and then reduces the chroma to the ratio of the source.
  setGeometry(0, 0, 0);
  setLog2SizeRatio(ratio, kim_BLOCK_RESAMPLING);
}
