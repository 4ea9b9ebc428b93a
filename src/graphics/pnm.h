// The binary portable maps: PGM ("P5") for grey bitmaps, PPM ("P6") for kgr_LONG_RGB. What they
// cannot read or write is fatal, but for rows missing at the end of a file: those are black.
// Samples are bytes: a file with 16 bits a sample is fatal, after a warning that says so.
#pragma once

#include "graphics/bitmap.h"

class kgr_Pgm {
 public:
  const kbs_ClassId& classId() const;

  bool canRead(ksm_InStream& in) const;  // the magic comes next; it stays in the stream
  ksm_InStream& read(ksm_InStream& in, kgr_Bitmap& bitmap) const;
  ksm_OutStream& write(ksm_OutStream& out, const kgr_Bitmap& bitmap) const;
};

class kgr_Ppm {
 public:
  const kbs_ClassId& classId() const;

  bool canRead(ksm_InStream& in) const;
  ksm_InStream& read(ksm_InStream& in, kgr_Bitmap& bitmap) const;
  ksm_OutStream& write(ksm_OutStream& out, const kgr_Bitmap& bitmap) const;
};
