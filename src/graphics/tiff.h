// Uncompressed TIFF files with one picture. Written: grey and kgr_LONG_RGB bitmaps, little-endian,
// in one strip. Read: 8-bit grey, RGB and palette pictures in either byte order and any number of
// strips. Everything else is fatal, and so is a file without all of its pixels.
#pragma once

#include "graphics/bitmap.h"

class kgr_Tiff {
 public:
  const kbs_ClassId& classId() const;

  ksm_OutStream& write(ksm_OutStream& out, const kgr_Bitmap& bitmap) const;
  ksm_InStream& read(ksm_InStream& in, kgr_Bitmap& bitmap);

 private:
  struct Entry {
    uint16_t tag = 0;
    uint16_t type = 0;
    uint32_t count = 0;
    int64_t position = 0;  // of the value field, which holds the value or its offset
  };

  void readFile(ksm_InStream& in);
  void readUpTo(ksm_InStream& in, int64_t end);
  Entry entryAt(int64_t position) const;
  void readTag(const Entry& entry);
  void readColours(const Entry& entry);
  void readStrips(kgr_Bitmap& bitmap) const;

  uint16_t shortAt(int64_t position) const;
  uint32_t longAt(int64_t position) const;
  uint32_t valueOf(const Entry& entry) const;
  int64_t positionOfValues(const Entry& entry, int64_t bytes) const;
  // The offset; fatal when the bytes there don't lie all before or all behind the directory.
  int64_t checked(int64_t offset, int64_t bytes) const;

  krt_TmplArr<uint8_t> file_;
  bool bigEndian_ = false;
  int64_t directoryStart_ = 0;
  int64_t directoryEnd_ = 0;

  uint32_t width_ = 0;
  uint32_t height_ = 0;
  uint32_t photometric_ = 0;
  uint32_t planes_ = 1;
  uint32_t rowsPerStrip_ = UINT32_MAX;
  Entry strips_;
  bool hasWidth_ = false;
  bool hasHeight_ = false;
  bool hasByteCounts_ = false;
  krt_TmplArr<uint32_t> colours_;
};
