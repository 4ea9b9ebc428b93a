// A rectangle of a bitmap, as the section copies take it.
#pragma once

#include "graphics/bitmap.h"

struct kgr_Section {
  int32_t x;
  int32_t y;
  int32_t width;
  int32_t height;

  // Cuts off what lies beyond the right and the bottom edge. False when nothing is left, or when
  // the section doesn't start inside the bitmap.
  bool cutTo(const kgr_Bitmap& bitmap);
  bool isInside(const kgr_Bitmap& bitmap) const;
};

// Copies the rows unchanged when both sections have one size and one pixel type of whole bytes;
// false, and nothing copied, otherwise.
bool kgr_copyEqualSection(kgr_Bitmap& destination, const kgr_Section& to, const kgr_Bitmap& source,
                          const kgr_Section& from);
