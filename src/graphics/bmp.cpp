/*
 * Turns bitmaps into BMP files and back. The object's fields are the file's headers: write sets
 * those that depend on the bitmap and sends them out, while read fills them and tests them before
 * it creates the bitmap. The palette then decides the path, since 8-bit files with nothing but
 * greys go through readGray and the others through read24Bit. Rows are stored from the last to the
 * first, each padded to a multiple of four bytes.
 */
#include "graphics/bmp.h"

#include <algorithm>

#include "graphics/raster.h"
#include "kernel/basic/field_io.h"
#include "kernel/runtime/messages.h"

namespace {

// The fields add up to 14 bytes of file header and 40 of information header.
constexpr int32_t headerBytes = 54;

// For 6 bytes, -6 & 3 is 2, which fills the row up to 8; a multiple of 4 gives 0.
int64_t paddingOf(int64_t rowBytes) { return -rowBytes & 3; }

}  // namespace

const kbs_ClassId& kgr_Bmp::classId() const {
  static const kbs_ClassId& registered = kbs_classByName("kgr_Bmp");
  return registered;
}

// Passed one by one, because the compiler may leave gaps between members that the file doesn't
// have. The order is that of the file, in both directions.
void kgr_Bmp::fields(kbs_FieldIo& io) {
  io.value(type_);
  io.value(fileSize_);
  io.value(reserved1_);
  io.value(reserved2_);
  io.value(dataOffset_);
  io.value(headerSize_);
  io.value(width_);
  io.value(height_);
  io.value(planes_);
  io.value(bitCount_);
  io.value(compression_);
  io.value(imageSize_);
  io.value(xPixelsPerMetre_);
  io.value(yPixelsPerMetre_);
  io.value(coloursUsed_);
  io.value(importantColours_);
}

ksm_OutStream& kgr_Bmp::write(ksm_OutStream& out, const kgr_Bitmap& bitmap) {
  krt_require(bitmap.pixelType > kgr_BIT_MASK && bitmap.pixelType <= kgr_LONG_ARGB);
  const bool gray = bitmap.pixelType == kgr_BYTE_GRAY;
  const int64_t rowBytes = gray ? bitmap.width : 3 * int64_t(bitmap.width);
  const int64_t padding = paddingOf(rowBytes);
  dataOffset_ = headerBytes + (gray ? 256 * 4 : 0);
  // A 3 by 2 RGB bitmap has rows of 9 + 3 bytes, so its file takes 2 * 12 + 54 = 78.
  fileSize_ = uint32_t((rowBytes + padding) * bitmap.height + dataOffset_);
  width_ = bitmap.width;
  height_ = bitmap.height;
  bitCount_ = gray ? 8 : 24;
  kbs_FieldIo io(out, classId());
  fields(io);
  // Entry i is the grey level i, so the pixel bytes can be stored unchanged.
  if (gray)
    for (uint32_t i = 0; i < 256; ++i) out.writeU32(i * 0x010101);

  // The array's length is cast to int32_t below, which would cut a larger number.
  krt_require(rowBytes + padding <= INT32_MAX);
  krt_TmplArr<uint8_t> row(int32_t(rowBytes + padding));
  for (int32_t y = bitmap.filledRows() - 1; y >= 0; --y) {
    uint8_t* bytes = row.data();
    if (gray)
      std::copy_n(bitmap.row(y), bitmap.width, bytes);
    else
      for (int32_t x = 0; x < bitmap.width; ++x) {
        const kbs_RGB colour = kgr_pixelToRGB(bitmap.pixelType, bitmap.pixel(x, y));
        *bytes++ = colour.b;
        *bytes++ = colour.g;
        *bytes++ = colour.r;
      }
    out.writeExact(row.data(), 1, uint64_t(row.size()));
  }
  return out;
}

bool kgr_Bmp::canRead() const {
  if (type_ != 0x4D42) {
    krt_warning(
        "void kgr_Bmp::read( ksm_InStream& inA, kgr_Bitmap& bitmapA ): "
        "wrong magic number, file is not bmp type");
    return false;
  }
  // Longer headers are refused, since the palette is read straight after these 40 bytes.
  if (headerSize_ != 40) {
    krt_warning(
        "void kgr_Bmp::read( ksm_InStream& inA, kgr_Bitmap& bitmapA ): "
        "wrong size of info header (%d != %d)",
        int(headerSize_), 40);
    return false;
  }
  if (planes_ != 1) {
    krt_warning(
        "void kgr_Bmp::read( ksm_InStream& inA, kgr_Bitmap& bitmapA ): "
        "more than one color plane (%d)",
        planes_);
    return false;
  }
  if (compression_ != 0) {
    krt_warning(
        "void kgr_Bmp::read( ksm_InStream& inA, kgr_Bitmap& bitmapA ): "
        "compressed bitmaps are not supported");
    return false;
  }
  return true;
}

ksm_InStream& kgr_Bmp::read(ksm_InStream& in, kgr_Bitmap& bitmap) {
  kbs_FieldIo io(in, classId());
  fields(io);
  in.refused = !canRead();
  if (in.refused) return in;
  readPalette(in);
  // The bytes between palette and pixels. With 256 colours an offset of 1078 gives 1078 - 54 -
  // 1024 = 0; a negative gap is ignored.
  const int64_t gap = int64_t(dataOffset_) - headerBytes - 4 * int64_t(palette_.size());
  const bool gray = hasGrayPalette();
  const int32_t pixelType = gray ? kgr_BYTE_GRAY : kgr_LONG_RGB;
  in.refused = !fitsBitmap(pixelType);
  if (in.refused) return in;
  if (gap > 0) in.seek(std::min(gap, in.bytesLeft()), 1);
  // Comes after the seek, so that bytesLeft counts from the start of the pixels.
  kgr_requireRaster(width_, height_, bitCount_, in.bytesLeft());
  bitmap.create(pixelType, width_, height_, 2);
  if (gray)
    readGray(in, bitmap);
  else
    read24Bit(in, bitmap);
  return in;
}

// Files may hold fewer colours than the pixels could name; the others are black.
void kgr_Bmp::readPalette(ksm_InStream& in) {
  palette_.clearArr();
  if (bitCount_ != 1 && bitCount_ != 4 && bitCount_ != 8) return;
  const uint32_t colours = 1u << bitCount_;
  // A count of 0 means the full palette, and one that is too large is ignored: with 4 bits, 5
  // stays 5, while 0 and 300 give 16.
  const bool isShort = coloursUsed_ > 0 && coloursUsed_ < colours;
  palette_.setSize(int32_t(isShort ? coloursUsed_ : colours));
  in.readExact(palette_.data(), 4, uint64_t(palette_.size()));
  for (uint32_t& colour : palette_) colour &= 0xFFFFFF;  // blue, green, red, a reserved byte
}

bool kgr_Bmp::hasGrayPalette() const {
  return bitCount_ == 8 && std::all_of(palette_.begin(), palette_.end(), [](uint32_t colour) {
           return colour == (colour & 0xFF) * 0x010101;
         });
}

bool kgr_Bmp::fitsBitmap(int32_t pixelType) const {
  if (kgr_Bitmap::bytesFor(pixelType, width_, height_, 2) < 0) {
    krt_warning(
        "void kgr_Bmp::read( ksm_InStream& inA, kgr_Bitmap& bitmapA ): "
        "bitmaps of %d x %d pixels are not supported",
        width_, height_);
    return false;
  }
  return true;
}

void kgr_Bmp::readGray(ksm_InStream& in, kgr_Bitmap& bitmap) {
  // A byte can name 256 entries, even when the file holds fewer colours.
  palette_.resize(256);
  kgr_RasterReader rows(in, width_, paddingOf(width_));
  for (int32_t y = bitmap.filledRows() - 1; y >= 0; --y) {
    const uint8_t* bytes = rows.nextRow();
    uint8_t* pixels = bitmap.row(y);
    // The greys may stand in any order, so each byte goes through the palette. Its three channels
    // are equal, and the lowest byte is the level.
    for (int32_t x = 0; x < width_; ++x) pixels[x] = uint8_t(palette_[bytes[x]]);
  }
}

void kgr_Bmp::read24Bit(ksm_InStream& in, kgr_Bitmap& bitmap) {
  // Only 1, 4 and 8 bits fill the palette, so this catches depths such as 16 and 32.
  if (palette_.size() == 0 && bitCount_ != 24) {
    bitmap.fill(0);
    in.refused = true;
    return krt_warning(
        "ksm_InStream& kgr_Bmp::read24Bit( ksm_InStream& inA, kgr_Bitmap& bitmapA ): "
        "wrong color depth (%d)",
        bitCount_);
  }
  palette_.resize(256);
  const int64_t rowBytes = (int64_t(width_) * bitCount_ + 7) / 8;
  kgr_RasterReader rows(in, rowBytes, paddingOf(rowBytes));
  for (int32_t y = bitmap.filledRows() - 1; y >= 0; --y) {
    const uint8_t* bytes = rows.nextRow();
    for (int32_t x = 0; x < width_; ++x) {
      if (bitCount_ == 24) {
        bitmap.setPixel(x, y, uint32_t(bytes[2] << 16 | bytes[1] << 8 | bytes[0]));
        bytes += 3;
        continue;
      }
      // Several pixels share a byte, the first in its highest bits.
      const int64_t bit = int64_t(x) * bitCount_;
      // With 4 bits, pixel 0 is shifted by 4 and pixel 1, which starts at bit 4, by 8 - 4 - 4 = 0,
      // so the mask leaves it the low half of the byte.
      const int index = bytes[bit / 8] >> (8 - bitCount_ - bit % 8) & ((1 << bitCount_) - 1);
      bitmap.setPixel(x, y, palette_[index]);
    }
  }
}
