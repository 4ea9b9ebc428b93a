/*
 * Cuts a region out of a picture at a chosen scale and prepares it for scanning. sampleRegion lays
 * out both axes as border, sampled pixels and border, sizes the buffer, has the inner block
 * resampled and then lets fillBorder continue it outwards. integralImages afterwards sums rows of
 * the finished pixels. The methods share `width`, `height` and `data`, whose agreement is checked
 * again before the border is filled or sums are taken.
 */
#include "stagedfeature/colour/image3c.h"

#include <algorithm>
#include <cmath>

#include "image/int_image.h"
#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"
#include "image/soft_border.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"
#include "kernel/runtime/wide.h"
#include "stagedfeature/colour/channel_resampling.h"
#include "stagedfeature/feature/specs.h"
#include "tensor/rect.h"

KBS_CLASS(qcf_Image3C, kbs_Object);

namespace {

constexpr int32_t sampledFormat = 3;

// How one axis of a region is laid out in the new image.
struct Axis {
  int32_t clipMin, clipMax;      // what the source holds of the region
  int32_t before, inner, after;  // the new pixels: border, sampled ones, border
  float origin;                  // of the first of them, in the picture

  // Added in 64 bits, so that setSize can reject a total that does not fit an int32_t.
  int64_t size() const { return int64_t(before) + inner + after; }
};

struct Sampling {
  int32_t halvings;
  float scale;

  // Source pixels for each new pixel: a scale of 3 on a source halved once gives 1.5.
  float factor() const { return float(std::ldexp(double(scale), -halvings)); }

  // Splits one axis of the region into the part the source holds and the borders beside it.
  // Example without halvings or offset, with scale 4 and a source of 100: the region -9 to 48 is
  // clipped to 0 to 48, which gives before = 2 (2.25 rounded), inner = 12, after = 0 and origin =
  // -8.
  Axis layOut(int64_t regionMin, int64_t regionMax, int32_t offset, int32_t sourceSize) const {
    // The right shift rounds towards minus infinity, so a region that starts left of or above the
    // source still begins at or before the requested position.
    const int64_t first = (regionMin - offset) >> halvings;
    const int64_t last = (regionMax - offset) >> halvings;
    const float inverse = 1 / factor();
    const auto border = [&](int64_t length) { return krt_roundToInt32(float(length) * inverse); };

    Axis axis = {};
    axis.clipMin = int32_t(std::clamp<int64_t>(first, 0, sourceSize));
    axis.clipMax = int32_t(std::clamp<int64_t>(last, 0, sourceSize));
    axis.origin = float(first << halvings) + float(offset);
    if (axis.clipMin < axis.clipMax) {
      axis.before = border(axis.clipMin - first);
      // Can be 0 although the source holds a piece of the region: one source pixel at a factor of
      // 4 makes only a quarter of a new pixel.
      axis.inner = krt_toInt32(float(axis.clipMax - axis.clipMin) * inverse);
      axis.after = border(last - axis.clipMax);
      // `before` was rounded, so the origin is recomputed from it. That puts the first sampled
      // pixel exactly on the source's edge; in the example above, -8 + 2 * 4 = 0.
      if (axis.before > 0) axis.origin = float(-axis.before) * scale + float(offset);
    } else {
      axis.before = border(last - first);  // all of it lies beside the source
    }
    // A region whose maximum lies well below its minimum gives a negative border and ends here.
    krt_require(axis.before >= 0 && axis.inner >= 0 && axis.after >= 0);
    return axis;
  }
};

}  // namespace

const kim_SegmLCByteImage& qcf_fullColourImage(const kim_Image& image) {
  const auto& colour = kbs_as<kim_SegmLCByteImage>(image);
  krt_require(colour.uv().width() == colour.width() && colour.uv().height() == colour.height());
  return colour;
}

void qcf_Image3C::setSize(int64_t newWidth, int64_t newHeight) {
  krt_require(newWidth <= INT32_MAX && newHeight <= INT32_MAX);
  data.setSize(kim_pixelCount(int32_t(newWidth), int32_t(newHeight), channels) * channels);
  width = int32_t(newWidth);
  height = int32_t(newHeight);
}

// A stream may hold any sizes.
void qcf_Image3C::requirePixels() const {
  // Dividing the data size avoids multiplying by `channels`, which could overflow 64 bits for
  // extreme sizes. Spare bytes at the end are accepted.
  krt_require(width >= 0 && height >= 0 && int64_t(width) * height <= data.size() / channels);
}

kts_Float3DVec qcf_Image3C::sampleRegion(const kim_Image& source, int32_t halvings, int32_t offsetX,
                                         int32_t offsetY, const kts_IntRect& region, float scale,
                                         int32_t format, float softening, kbs_IntArr& work) {
  krt_require(format == qcf_YUV0 && halvings >= 0 && halvings < 32 && scale > 0);
  const kim_SegmLCByteImage& colour = qcf_fullColourImage(source);
  colorFormat = sampledFormat;

  const Sampling sampling = {halvings, scale};
  const Axis x = sampling.layOut(region.vecMin.x, region.vecMax.x, offsetX, colour.width());
  const Axis y = sampling.layOut(region.vecMin.y, region.vecMax.y, offsetY, colour.height());
  setSize(x.size(), y.size());
  // The resampler needs a block without an empty side. If either axis has no sampled pixels, the
  // whole image is left to fillBorder.
  if (x.inner > 0 && y.inner > 0) {
    const int64_t rowBytes = int64_t(width) * channels;
    uint8_t* corner = data.data() + y.before * rowBytes + x.before * channels;
    qcf_resampleChannels(colour, kts_IntRect(x.clipMin, y.clipMin, x.clipMax, y.clipMax),
                         sampling.factor(), {corner, rowBytes, x.inner, y.inner}, work);
  }
  fillBorder(x.before, x.after, y.before, y.after, softening);
  return {x.origin, y.origin, scale};
}

void qcf_Image3C::fillBorder(int32_t left, int32_t right, int32_t top, int32_t bottom,
                             float softening) {
  requirePixels();
  krt_require(left >= 0 && right >= 0 && int64_t(left) + right <= width);
  krt_require(top >= 0 && bottom >= 0 && int64_t(top) + bottom <= height);
  const kim_BorderedPixels pixels = {data.data(), width, height, channels,
                                     left,        right, top,    bottom};
  if (softening == 0) return kim_fillGreyBorder(pixels);
  // Both numbers have 16 fraction bits. A step takes a value c to softening * c + (1 - softening)
  // * 128, so at 0.5, blur aside, 200 becomes 164 and then 146, while 128 stays as it is.
  const float factor = std::floor(softening * 65536);
  const float offset = float(std::floor(128 * (1.0 - softening) * 65536));
  kim_fillSoftBorder(pixels,
                     {uint32_t(krt_roundToInt32(factor)), uint32_t(krt_roundToInt32(offset))});
}

// Each cell holds the sum of what lies above and to the left of it, so a rectangle's sum follows
// from its four corner cells. The unsigned sums may wrap around; the difference is still right
// while the rectangle's own sum is below 2^32, which for squares holds up to 66051 pixels (255 *
// 255 each).
void qcf_Image3C::integralImages(int32_t top, int32_t rows, kim_IntImage& linear,
                                 kim_IntImage& squared) const {
  using Cell = krt_Vector<uint32_t, 4>;
  requirePixels();
  // The bound on the width keeps (width + 1) * 4 within an int32_t, and comparing with height -
  // top avoids the sum top + rows.
  krt_require(width < INT32_MAX / 4 && top >= 0 && rows >= 0 && rows <= height - top);
  for (kim_IntImage* sums : {&linear, &squared}) {
    sums->setSize((width + 1) * 4, rows + 1);
    std::fill_n(sums->row(0), sums->width(), 0);
  }
  const uint8_t* pixel = data.data() + int64_t(top) * width * channels;
  const int32_t entries = linear.width();
  for (int32_t y = 0; y < rows; ++y) {
    int32_t* linearRow = linear.row(y + 1);
    int32_t* squaredRow = squared.row(y + 1);
    Cell sum = {};
    Cell squares = {};
    krt_store(linearRow, sum);
    krt_store(squaredRow, squares);
    for (int32_t i = 4; i < entries; i += 4, pixel += channels) {
      const Cell value = {pixel[0], pixel[1], pixel[2], 0};
      sum += value;
      squares += value * value;
      // Going back `entries` reaches the same cell one row up, so the rows must follow each other
      // without gaps. Row 0 was zeroed above to give the first row something to add to.
      krt_store(linearRow + i, sum + krt_load<Cell>(linearRow + i - entries));
      krt_store(squaredRow + i, squares + krt_load<Cell>(squaredRow + i - entries));
    }
  }
}

kbs_Object& qcf_Image3C::copy(const kbs_Object& other) {
  if (const auto* rgb = kbs_maybe<kim_RGBByteImage>(&other)) {
    setSize(rgb->width(), rgb->height());
    std::copy_n(reinterpret_cast<const uint8_t*>(rgb->data()), data.size(), data.data());
  } else if (const auto* image = kbs_maybe<kim_SegmLCByteImage>(&other)) {
    // One index runs through both planes below, so they must have the same size.
    krt_require(qcf_fullColourImage(*image).log2SizeRatio() == 0);
    setSize(image->width(), image->height());
    uint8_t* out = data.data();
    for (int32_t i = 0; i < image->size(); ++i) {
      *out++ = image->y().data()[i];
      *out++ = image->uv().data()[i].u;
      *out++ = image->uv().data()[i].v;
    }
  } else {
    kbs_ObjectImpl::copy(other);
  }
  return *this;
}

void qcf_Image3C::clear() {
  data.clear();
  width = height = 0;
}

void qcf_Image3C::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("width =  ", width);
  io("height = ", height);
  io("data =   ", data);
  io("color format = ", colorFormat);
}
