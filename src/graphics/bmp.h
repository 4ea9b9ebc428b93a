// Windows bitmap files, uncompressed, with the 40-byte information header. Written: 8 bits a pixel
// for grey bitmaps, 24 for all others. Read: 1, 4, 8 and 24 bits.
#pragma once

#include "graphics/bitmap.h"

class kgr_Bmp {
 public:
  const kbs_ClassId& classId() const;

  ksm_OutStream& write(ksm_OutStream& out, const kgr_Bitmap& bitmap);
  // Gives kgr_BYTE_GRAY for a file with a grey palette of 8 bits, otherwise kgr_LONG_RGB. A file
  // that it cannot read causes a warning, marks the stream as refused and leaves the bitmap as it
  // was; only one with another number of bits gives a black bitmap of its size.
  ksm_InStream& read(ksm_InStream& in, kgr_Bitmap& bitmap);

 private:
  // The two headers, without padding in the file.
  uint16_t type_ = 0x4D42;  // BM
  uint32_t fileSize_ = 0;
  uint16_t reserved1_ = 0;
  uint16_t reserved2_ = 0;
  uint32_t dataOffset_ = 0;
  uint32_t headerSize_ = 40;
  int32_t width_ = 0;
  int32_t height_ = 0;
  uint16_t planes_ = 1;
  uint16_t bitCount_ = 0;
  uint32_t compression_ = 0;
  uint32_t imageSize_ = 0;
  int32_t xPixelsPerMetre_ = 0;
  int32_t yPixelsPerMetre_ = 0;
  uint32_t coloursUsed_ = 0;
  uint32_t importantColours_ = 0;

  krt_TmplArr<uint32_t> palette_;  // 0x00RRGGBB

  void fields(class kbs_FieldIo& io);
  bool canRead() const;  // warns when it says no
  void readPalette(ksm_InStream& in);
  bool hasGrayPalette() const;
  bool fitsBitmap(int32_t pixelType) const;  // warns when it says no
  void readGray(ksm_InStream& in, kgr_Bitmap& bitmap);
  void read24Bit(ksm_InStream& in, kgr_Bitmap& bitmap);
};
