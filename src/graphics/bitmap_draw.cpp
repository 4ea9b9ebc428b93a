// Shapes are drawn as horizontal spans. Coordinates are widened first, so that shapes far outside
// the bitmap are cut instead of wrapping into it.
#include <algorithm>
#include <cmath>

#include "graphics/bitmap.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/messages.h"

namespace {

// Bits don't lie at addresses of their own: on a bit mask the operation only warns.
bool canDraw(const kgr_Bitmap& bitmap, const char* operation, const char* parameters) {
  if (bitmap.bitsPerPixel >= 8) return true;
  krt_warning("void kgr_Bitmap::%s( %s ): drawing on %i bit bitmaps not supported", operation,
              parameters, bitmap.bitsPerPixel);
  return false;
}
constexpr char shapeParameters[] =
    "int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, uint32 fillA";

template <class Pixel>
void fillPixels(uint8_t* pixels, int64_t count, uint32_t fill) {
  const Pixel value = Pixel(fill);
  for (int64_t i = 0; i < count; ++i) std::memcpy(pixels + i * sizeof value, &value, sizeof value);
}

// The columns first to last, both included, as far as they lie inside the clip rectangle.
void fillSpan(kgr_Bitmap& bitmap, int64_t first, int64_t last, int64_t y, uint32_t fill) {
  first = std::max<int64_t>(first, bitmap.clipXMin);
  last = std::min<int64_t>(last, bitmap.clipXMax - 1);
  if (first > last || y < bitmap.clipYMin || y >= bitmap.clipYMax) return;
  uint8_t* pixels = bitmap.row(int32_t(y)) + first * (bitmap.bitsPerPixel / 8);
  const int64_t count = last - first + 1;
  if (bitmap.bitsPerPixel == 8)
    fillPixels<uint8_t>(pixels, count, fill);
  else if (bitmap.bitsPerPixel == 16)
    fillPixels<uint16_t>(pixels, count, fill);
  else
    fillPixels<uint32_t>(pixels, count, fill);
}

void fillColumn(kgr_Bitmap& bitmap, int64_t x, int64_t first, int64_t last, uint32_t fill) {
  first = std::max<int64_t>(first, bitmap.clipYMin);
  last = std::min<int64_t>(last, bitmap.clipYMax - 1);
  for (int64_t y = first; y <= last; ++y) fillSpan(bitmap, x, x, y, fill);
}

// How far the edge of an ellipse lies inside its rectangle. Scans from the rectangle's top, row by
// row; step i ends at the height i.
class OvalEdge {
 public:
  OvalEdge(int32_t width, int32_t height)
      : a_(float(0.5 * width)), b_(float(height * 0.5)), inverseB_(1.0f / b_) {}

  int32_t start() const { return krt_roundToInt32(a_); }
  bool isBefore(int32_t step) const { return b_ > float(step); }  // the middle is still ahead
  bool isAt(int32_t step) const { return b_ == float(step); }
  int32_t inset(int32_t step) const {
    const float t = (float(step) - b_) * inverseB_;
    const float s = float(std::sqrt(std::max(0.0, 1.0 - double(t * t))));
    return krt_roundToInt32(float(double(a_) * (1.0 - double(s))));
  }

 private:
  float a_;
  float b_;
  float inverseB_;
};

// Calls row(y, near, far) for the rows of an ellipse, from the outside to the middle. `near` is the
// inset of the row's edge, `far` that of the row outside it: an outline that fills what lies
// between them has no gaps.
template <class Row>
void scanOval(int32_t yMin, int32_t width, int32_t height, const Row& row) {
  if (width < 1 || height < 1) return;
  const OvalEdge edge(width, height);
  int64_t top = yMin;
  int64_t bottom = int64_t(yMin) + height - 1;
  int32_t previous = edge.start();
  int32_t step = 0;
  do {
    const int32_t inset = edge.inset(++step);
    const int32_t near = std::min(inset + 1, previous);
    row(top++, near, previous);
    row(bottom--, near, previous);
    previous = inset;
  } while (edge.isBefore(step));
  if (edge.isAt(step)) row(int64_t(yMin) + step, previous, edge.inset(step + 1));
}

}  // namespace

void kgr_Bitmap::drawPixel(int32_t x, int32_t y, uint32_t fill) {
  if (!canDraw(*this, "drawPixel", "int32 xA, int32 yA")) return;
  fillSpan(*this, x, x, y, fill);
}

void kgr_Bitmap::drawLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2, uint32_t fill) {
  if (clipXMax == clipXMin || clipYMax == clipYMin) return;
  if (!canDraw(*this, "drawLine", "int32 x1A, int32 y1A, int32 x2A, int32 y2A, uint32 fillA"))
    return;
  if (y1 == y2) return fillSpan(*this, std::min(x1, x2), std::max(x1, x2), y1, fill);
  if (x1 == x2) return fillColumn(*this, x1, std::min(y1, y2), std::max(y1, y2), fill);

  int64_t dx = int64_t(x2) - x1;
  int64_t dy = int64_t(y2) - y1;
  if (dx + dy < 0) {
    std::swap(x1, x2);
    std::swap(y1, y2);
    dx = -dx;
    dy = -dy;
  }
  // One pixel for each step along the longer side. `other` runs along the shorter one.
  const bool steep = dx < dy;
  const float slope = steep ? float(dx) / float(dy) : float(dy) / float(dx);
  const int32_t clipMin = steep ? clipYMin : clipXMin;
  const int32_t clipMax = steep ? clipYMax : clipXMax;
  int32_t first = steep ? y1 : x1;
  const int32_t last = std::min(steep ? y2 : x2, clipMax - 1);
  float other = float(steep ? x1 : y1);
  if (first < clipMin) {
    other += float(int64_t(clipMin) - first) * slope;
    first = clipMin;
  }
  for (int32_t i = first; i <= last; ++i) {
    const int32_t j = krt_roundToInt32(other);
    if (steep)
      fillSpan(*this, j, j, i, fill);
    else
      fillSpan(*this, i, i, j, fill);
    other += slope;
  }
}

void kgr_Bitmap::drawRect(int32_t xMin, int32_t yMin, int32_t widthOfRect, int32_t heightOfRect,
                          uint32_t fill) {
  if (!canDraw(*this, "drawRect", shapeParameters)) return;
  if (widthOfRect < 1 || heightOfRect < 1) return;
  const int64_t xLast = int64_t(xMin) + widthOfRect - 1;
  const int64_t yLast = int64_t(yMin) + heightOfRect - 1;
  fillSpan(*this, xMin, xLast, yMin, fill);
  fillSpan(*this, xMin, xLast, yLast, fill);
  fillColumn(*this, xMin, yMin, yLast, fill);
  fillColumn(*this, xLast, yMin, yLast, fill);
}

void kgr_Bitmap::fillRect(int32_t xMin, int32_t yMin, int32_t widthOfRect, int32_t heightOfRect,
                          uint32_t fill) {
  if (!canDraw(*this, "fillRect", shapeParameters)) return;
  const int64_t yEnd = std::min<int64_t>(int64_t(yMin) + heightOfRect, clipYMax);
  for (int64_t y = std::max(yMin, clipYMin); y < yEnd; ++y)
    fillSpan(*this, xMin, int64_t(xMin) + widthOfRect - 1, y, fill);
}

void kgr_Bitmap::drawOval(int32_t xMin, int32_t yMin, int32_t widthOfRect, int32_t heightOfRect,
                          uint32_t fill) {
  if (!canDraw(*this, "drawOval", shapeParameters)) return;
  const int64_t xLast = int64_t(xMin) + widthOfRect - 1;
  scanOval(yMin, widthOfRect, heightOfRect, [&](int64_t y, int64_t near, int64_t far) {
    fillSpan(*this, xMin + near, xMin + far, y, fill);
    fillSpan(*this, xLast - far, xLast - near, y, fill);
  });
}

void kgr_Bitmap::fillOval(int32_t xMin, int32_t yMin, int32_t widthOfRect, int32_t heightOfRect,
                          uint32_t fill) {
  if (!canDraw(*this, "fillOval", shapeParameters)) return;
  const int64_t xLast = int64_t(xMin) + widthOfRect - 1;
  scanOval(yMin, widthOfRect, heightOfRect, [&](int64_t y, int64_t near, int64_t) {
    fillSpan(*this, xMin + near, xLast - near, y, fill);
  });
}

void kgr_Bitmap::move(int32_t xMin, int32_t yMin, int32_t widthOfRect, int32_t heightOfRect,
                      int32_t deltaX, int32_t deltaY) {
  if (bitsPerPixel % 8 != 0)
    return krt_warning(
        "void kgr_Bitmap::move( int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, "
        "int32 deltaXA, int32 deltaYA ): moving on %i bit bitmaps not supported",
        bitsPerPixel);
  // Where the block arrives; what was or would be outside the clip rectangle stays behind.
  const auto begin = [](int64_t min, int64_t clipMin, int64_t delta) {
    return std::max(std::max(clipMin, min) + delta, clipMin);
  };
  const auto end = [](int64_t max, int64_t clipMax, int64_t delta) {
    return std::min(std::min(max, clipMax) + delta, clipMax);
  };
  const int64_t x0 = begin(xMin, clipXMin, deltaX);
  const int64_t y0 = begin(yMin, clipYMin, deltaY);
  const int64_t x1 = end(int64_t(xMin) + widthOfRect, clipXMax, deltaX);
  const int64_t y1 = end(int64_t(yMin) + heightOfRect, clipYMax, deltaY);
  if (x1 <= x0 || y1 <= y0) return;
  const int64_t bytes = bitsPerPixel / 8;
  for (int64_t i = 0; i < y1 - y0; ++i) {
    const int64_t y = deltaY > 0 ? y1 - 1 - i : y0 + i;  // a row is read before it is overwritten
    std::memmove(row(int32_t(y)) + x0 * bytes, row(int32_t(y - deltaY)) + (x0 - deltaX) * bytes,
                 size_t((x1 - x0) * bytes));
  }
}
