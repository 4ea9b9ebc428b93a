/*
 * Moves rows between bitmaps and the packed bytes of picture files. Grey rows are copied as they
 * are, just width bytes each; colour pixels are split into or joined from three bytes, red first.
 * The reader keeps one row buffer for all rows and fills with zeros what the stream can't give.
 */
#include "graphics/raster.h"

#include <algorithm>

#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/messages.h"
#include "kernel/runtime/out_stream.h"

void kgr_writeRaster(ksm_OutStream& out, const kgr_Bitmap& bitmap) {
  if (bitmap.pixelType == kgr_BYTE_GRAY) {
    for (int32_t y = 0; y < bitmap.filledRows(); ++y)
      out.writeExact(bitmap.row(y), 1, uint64_t(bitmap.width));
    return;
  }
  krt_TmplArr<uint8_t> row(3 * bitmap.width);
  for (int32_t y = 0; y < bitmap.filledRows(); ++y) {
    uint8_t* bytes = row.data();
    for (int32_t x = 0; x < bitmap.width; ++x) {
      const uint32_t pixel = bitmap.pixel(x, y);
      *bytes++ = uint8_t(pixel >> 16);
      *bytes++ = uint8_t(pixel >> 8);
      *bytes++ = uint8_t(pixel);
    }
    out.writeExact(row.data(), 1, uint64_t(row.size()));
  }
}

void kgr_setRasterRow(kgr_Bitmap& bitmap, int32_t y, const uint8_t* bytes) {
  if (bitmap.pixelType == kgr_BYTE_GRAY) {
    std::copy_n(bytes, bitmap.width, bitmap.row(y));
    return;
  }
  for (int32_t x = 0; x < bitmap.width; ++x, bytes += 3)
    bitmap.setPixel(x, y, uint32_t(bytes[0] << 16 | bytes[1] << 8 | bytes[2]));
}

void kgr_requireRaster(int32_t width, int32_t height, int32_t bitsPerPixel, int64_t bytesInFile) {
  // Pixels the file can still hold: 300 bytes at 24 bits make 100.
  const int64_t present = bitsPerPixel > 0 ? 8 * bytesInFile / bitsPerPixel : 0;
  // The reader makes room for one row even when there is none.
  const int64_t missing = int64_t(width) * std::max(height, 1) - present;
  // At 24 bits, 67108864 / 3 allows 22369621 missing pixels. Below 8 bits the divisor is held at
  // 1.
  krt_require(missing <= (64 << 20) / std::max(bitsPerPixel / 8, 1));
}

kgr_RasterReader::kgr_RasterReader(ksm_InStream& in, int64_t rowBytes, int64_t paddingBytes)
    : in_(in), rowBytes_(rowBytes) {
  krt_require(rowBytes + paddingBytes <= INT32_MAX);
  row_.setSize(int32_t(rowBytes + paddingBytes));
}

const uint8_t* kgr_RasterReader::nextRow() {
  const int64_t got = ended_ ? 0 : int64_t(in_.readBytes(row_.data(), uint64_t(row_.size())));
  if (got < rowBytes_) {
    // The buffer may still hold the row before, so its rest must be cleared. Lost padding alone
    // goes unnoticed.
    std::memset(row_.data() + got, 0, size_t(rowBytes_ - got));
    if (!ended_) krt_warning("picture file ends early: the missing pixels are read as 0");
    ended_ = true;
  }
  return row_.data();
}
