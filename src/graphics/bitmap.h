// A raster picture: the form in which pixels leave and enter the images, for picture files and for
// drawing. Rows lie from top to bottom, each padded to a multiple of 2^alignmentExponent bytes.
#pragma once

#include <cstring>

#include "graphics/pixel_types.h"
#include "kernel/basic/tmpl_arr.h"

class kbs_ClassId;
class ksm_InStream;
class ksm_OutStream;

class kgr_Bitmap : public krt_TmplArr<uint8_t> {
 public:
  kgr_Bitmap() = default;  // no pixels, kgr_LONG_RGB
  kgr_Bitmap(const kgr_Bitmap& other);
  virtual ~kgr_Bitmap() = default;
  kgr_Bitmap& operator=(const kgr_Bitmap& other);

  // Set by create and wrap; to be read only.
  int32_t width = 0;
  int32_t height = 0;
  int32_t pixelType = kgr_LONG_RGB;
  int32_t alignmentExponent = 2;
  int32_t stride = 0;  // bytes from one row to the next
  int32_t bitsPerPixel = 0;

  // What the drawing operations may touch; the maxima are exclusive. Must lie inside the bitmap.
  int32_t clipXMin = 0;
  int32_t clipYMin = 0;
  int32_t clipXMax = 0;
  int32_t clipYMax = 0;

  virtual const kbs_ClassId& classId() const;

  // The bytes of such a bitmap; -1 for a shape that create refuses.
  static int64_t bytesFor(int32_t pixelType, int32_t width, int32_t height,
                          int32_t alignmentExponent);

  // A buffer of its own. A reused one keeps its old bytes, a new one is zero. Fatal for an unknown
  // type, a negative size or more than 2 GB.
  virtual void create(int32_t pixelType, int32_t width, int32_t height, int32_t alignmentExponent);
  // Describes the caller's pixels, which must outlive their use here.
  virtual void wrap(uint8_t* pixels, int32_t pixelType, int32_t width, int32_t height,
                    int32_t alignmentExponent);

  // In the form that the stream's mode names: text, binary or a picture file.
  virtual ksm_OutStream& write(ksm_OutStream& out) const;
  virtual ksm_InStream& read(ksm_InStream& in);

  // Drawing, cut to the clip rectangle. `fill` is a pixel value of this bitmap's type. On a bit
  // mask these only warn.
  virtual void drawPixel(int32_t x, int32_t y, uint32_t fill);
  virtual void drawLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2, uint32_t fill);
  virtual void drawRect(int32_t xMin, int32_t yMin, int32_t width, int32_t height, uint32_t fill);
  virtual void fillRect(int32_t xMin, int32_t yMin, int32_t width, int32_t height, uint32_t fill);
  virtual void drawOval(int32_t xMin, int32_t yMin, int32_t width, int32_t height, uint32_t fill);
  virtual void fillOval(int32_t xMin, int32_t yMin, int32_t width, int32_t height, uint32_t fill);
  virtual void move(int32_t xMin, int32_t yMin, int32_t width, int32_t height, int32_t deltaX,
                    int32_t deltaY);

  // Copies a section, scaled to the other's size and converted to this pixel type. Sections must
  // start inside their bitmaps. The bilinear form knows fewer pairs of types.
  virtual void copySectionBilinear(int32_t dstX, int32_t dstY, int32_t dstWidth, int32_t dstHeight,
                                   const kgr_Bitmap& source, int32_t srcX, int32_t srcY,
                                   int32_t srcWidth, int32_t srcHeight);
  virtual void copySection(int32_t dstX, int32_t dstY, int32_t dstWidth, int32_t dstHeight,
                           const kgr_Bitmap& source, int32_t srcX, int32_t srcY, int32_t srcWidth,
                           int32_t srcHeight);

  // Becomes the source in another pixel type. useAlpha: an ARGB source gives its alpha, not its
  // colours. Pairs of types without a conversion are fatal.
  void convert(const kgr_Bitmap& source, int32_t pixelType, int32_t alignmentExponent,
               bool useAlpha);
  // Becomes a kgr_LONG_ARGB bitmap of the colours of one bitmap and the grey levels of another.
  void combineAlpha(const kgr_Bitmap& colour, const kgr_Bitmap& alpha, int32_t pixelType,
                    int32_t alignmentExponent);
  void scaleIntensity(float factor);

  // A file may promise two billion rows of no width; loops over the pixels leave them out.
  int32_t filledRows() const { return width > 0 ? height : 0; }
  uint8_t* row(int32_t y) { return data() + int64_t(y) * stride; }
  const uint8_t* row(int32_t y) const { return data() + int64_t(y) * stride; }

  // One pixel inside the bitmap; unchecked. 16-bit values come sign-extended.
  uint32_t pixel(int32_t x, int32_t y) const;
  void setPixel(int32_t x, int32_t y, uint32_t value);

 private:
  int32_t setShape(int32_t pixelType, int32_t width, int32_t height, int32_t alignmentExponent);
};

// Both bitmaps must be different ones.
void kgr_convertBitmap(kgr_Bitmap& destination, const kgr_Bitmap& source, int32_t pixelType,
                       int32_t alignmentExponent, bool useAlpha);

inline uint32_t kgr_Bitmap::pixel(int32_t x, int32_t y) const {
  const uint8_t* pixels = row(y);
  switch (pixelType) {
    case kgr_BIT_MASK:
      return pixels[x >> 3] >> (7 - (x & 7)) & 1;
    case kgr_BYTE_GRAY:
      return pixels[x];
    case kgr_SHORT_555_RGB:
    case kgr_SHORT_565_RGB: {
      int16_t value;
      std::memcpy(&value, pixels + 2 * int64_t(x), sizeof value);
      return uint32_t(int32_t(value));
    }
    case kgr_LONG_RGB:
    case kgr_LONG_ARGB: {
      uint32_t value;
      std::memcpy(&value, pixels + 4 * int64_t(x), sizeof value);
      return value;
    }
  }
  return 0;
}

inline void kgr_Bitmap::setPixel(int32_t x, int32_t y, uint32_t value) {
  uint8_t* pixels = row(y);
  switch (pixelType) {
    case kgr_BIT_MASK: {
      const uint8_t bit = uint8_t(0x80 >> (x & 7));
      pixels[x >> 3] = uint8_t(value ? pixels[x >> 3] | bit : pixels[x >> 3] & ~bit);
      break;
    }
    case kgr_BYTE_GRAY:
      pixels[x] = uint8_t(value);
      break;
    case kgr_SHORT_555_RGB:
    case kgr_SHORT_565_RGB:
      std::memcpy(pixels + 2 * int64_t(x), &value, 2);
      break;
    case kgr_LONG_RGB:
    case kgr_LONG_ARGB:
      std::memcpy(pixels + 4 * int64_t(x), &value, 4);
      break;
  }
}
