/*
 * Checks rectangles against a bitmap and copies equal ones row by row as raw bytes. cutTo shrinks
 * the section itself and refuses an empty one, while isInside only tests and accepts it. The copy
 * makes its checks first, so false leaves the destination untouched.
 */
#include "graphics/section.h"

#include <algorithm>

bool kgr_Section::cutTo(const kgr_Bitmap& bitmap) {
  if (x < 0 || y < 0 || x >= bitmap.width || y >= bitmap.height) return false;
  width = std::min(width, bitmap.width - x);
  height = std::min(height, bitmap.height - y);
  return width > 0 && height > 0;
}

bool kgr_Section::isInside(const kgr_Bitmap& bitmap) const {
  // The sums are widened because x + width may exceed 32 bits.
  return x >= 0 && y >= 0 && width >= 0 && height >= 0 && int64_t(x) + width <= bitmap.width &&
         int64_t(y) + height <= bitmap.height;
}

bool kgr_copyEqualSection(kgr_Bitmap& destination, const kgr_Section& to, const kgr_Bitmap& source,
                          const kgr_Section& from) {
  if (to.width != from.width || to.height != from.height ||
      destination.pixelType != source.pixelType || source.pixelType == kgr_BIT_MASK ||
      !to.isInside(destination) || !from.isInside(source))
    return false;
  const int64_t bytes = source.bitsPerPixel / 8;
  if (from.width > 0)
    for (int32_t i = 0; i < from.height; ++i)
      std::memcpy(destination.row(to.y + i) + to.x * bytes, source.row(from.y + i) + from.x * bytes,
                  size_t(from.width * bytes));
  return true;
}
