/*
 * Lays out raster pictures in memory, copies them and scales their brightness. Both create and
 * wrap go through setShape, which checks the shape with bytesFor, sets the fields and opens the
 * clip rectangle to the whole bitmap. After that create sizes a buffer, while wrap borrows the
 * caller's pixels. Assignment uses create as well, so it doesn't take over the other's clip
 * rectangle.
 */
#include "graphics/bitmap.h"

#include "kernel/runtime/class_id.h"
#include "kernel/runtime/convert.h"

namespace {

// A row, padded to a multiple of 2^alignmentExponent bytes.
int64_t strideFor(int32_t pixelType, int32_t width, int32_t alignmentExponent) {
  // Counted in bits, so that types with less than a byte for each pixel work too. A grey row of 5
  // pixels with exponent 2 has 40 bits, rounded up to 64, which makes 8 bytes.
  const int64_t unit = int64_t(8) << alignmentExponent;
  return (int64_t(kgr_bitsPerPixel(pixelType)) * width + unit - 1) / unit * unit / 8;
}

}  // namespace

kgr_Bitmap::kgr_Bitmap(const kgr_Bitmap& other) : krt_TmplArr<uint8_t>() { *this = other; }

kgr_Bitmap& kgr_Bitmap::operator=(const kgr_Bitmap& other) {
  if (this == &other) return *this;
  create(other.pixelType, other.width, other.height, other.alignmentExponent);
  // Type, width and exponent are the same by now, and so is the stride; the rows can be copied in
  // one go, padding included.
  if (size() > 0) std::memcpy(data(), other.data(), size_t(size()));
  return *this;
}

const kbs_ClassId& kgr_Bitmap::classId() const {
  static const kbs_ClassId& registered = kbs_classByName("kgr_Bitmap");
  return registered;
}

int64_t kgr_Bitmap::bytesFor(int32_t pixelType, int32_t width, int32_t height,
                             int32_t alignmentExponent) {
  if (pixelType < kgr_BIT_MASK || pixelType > kgr_LONG_ARGB || width < 0 || height < 0 ||
      alignmentExponent < 0 || alignmentExponent > 28)
    return -1;
  const int64_t stride = strideFor(pixelType, width, alignmentExponent);
  // The stride is tested first, which keeps the product of two 32-bit values within 64 bits.
  return stride <= INT32_MAX && stride * height <= INT32_MAX ? stride * height : -1;
}

int32_t kgr_Bitmap::setShape(int32_t newType, int32_t newWidth, int32_t newHeight,
                             int32_t newExponent) {
  const int64_t bytes = bytesFor(newType, newWidth, newHeight, newExponent);
  // Comes before the first assignment, so a refused shape changes no field.
  krt_require(bytes >= 0);
  pixelType = newType;
  width = newWidth;
  height = newHeight;
  alignmentExponent = newExponent;
  stride = int32_t(strideFor(newType, newWidth, newExponent));
  bitsPerPixel = kgr_bitsPerPixel(newType);
  clipXMin = clipYMin = 0;
  clipXMax = newWidth;
  clipYMax = newHeight;
  return int32_t(bytes);
}

void kgr_Bitmap::create(int32_t newType, int32_t newWidth, int32_t newHeight, int32_t newExponent) {
  setSize(setShape(newType, newWidth, newHeight, newExponent));
}

void kgr_Bitmap::wrap(uint8_t* pixels, int32_t newType, int32_t newWidth, int32_t newHeight,
                      int32_t newExponent) {
  lend(pixels, setShape(newType, newWidth, newHeight, newExponent));
}

void kgr_Bitmap::scaleIntensity(float factor) {
  const auto scaled = [factor](uint8_t level) {
    return uint8_t(krt_toInt32(float(level) * factor));
  };
  if (pixelType == kgr_BIT_MASK) {
    if (factor < 0.5f)
      for (uint8_t& byte : *this) byte = uint8_t(~byte);
    return;
  }
  for (int32_t y = 0; y < filledRows(); ++y)
    for (int32_t x = 0; x < width; ++x) {
      if (pixelType == kgr_BYTE_GRAY) {
        row(y)[x] = scaled(row(y)[x]);
        continue;
      }
      uint8_t r, g, b, a;
      // Alpha goes back unscaled: only the colours change, not the opacity.
      kgr_pixelToRGBA(pixelType, pixel(x, y), r, g, b, a);
      setPixel(x, y, kgr_rgbaToPixel(pixelType, scaled(r), scaled(g), scaled(b), a));
    }
}
