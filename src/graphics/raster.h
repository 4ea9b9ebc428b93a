// The pixel rows of picture files: packed, top row first, a byte for grey and three for red, green
// and blue.
#pragma once

#include "graphics/bitmap.h"

// A kgr_BYTE_GRAY or a kgr_LONG_RGB bitmap.
void kgr_writeRaster(ksm_OutStream& out, const kgr_Bitmap& bitmap);
void kgr_setRasterRow(kgr_Bitmap& bitmap, int32_t y, const uint8_t* bytes);

// Call it before the bitmap is made: a few bytes of header must not take gigabytes. Fatal when more
// than 64 MB of the promised pixels, each counted as a byte at least, are missing from the file.
void kgr_requireRaster(int32_t width, int32_t height, int32_t bitsPerPixel, int64_t bytesInFile);

// Reads the rows of a file that may end too early: what is missing counts as 0, and one warning
// tells of it.
class kgr_RasterReader {
 public:
  kgr_RasterReader(ksm_InStream& in, int64_t rowBytes, int64_t paddingBytes = 0);

  const uint8_t* nextRow();  // valid until the next call

 private:
  ksm_InStream& in_;
  int64_t rowBytes_;
  krt_TmplArr<uint8_t> row_;
  bool ended_ = false;
};
