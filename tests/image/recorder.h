/*
 * A drawing target of fixed size that ignores all but bitmaps, so tests can look up where and what
 * an image drew.
 */
#pragma once

#include <vector>

#include "graphics/graphics.h"

// Notes what is drawn on it.
class Recorder : public kgr_Graphics {
 public:
  int32_t width() const override { return 100; }
  int32_t height() const override { return 100; }
  void setColor(int32_t, int32_t, int32_t) override {}
  void drawLine(int32_t, int32_t, int32_t, int32_t) override {}
  void fillRect(int32_t, int32_t, int32_t, int32_t) override {}
  void drawCircle(int32_t, int32_t, int32_t) override {}
  void drawDot(int32_t, int32_t, int32_t) override {}
  void drawBitmap(int32_t x, int32_t y, int32_t width, int32_t height, const kgr_Bitmap& bitmap,
                  int32_t, int32_t, int32_t, int32_t) override {
    // The rectangles pile up over all calls, while pixels and last are replaced; an image that
    // draws nothing therefore leaves no entry.
    rects.push_back({x, y, width, height});
    pixels.assign(bitmap.row(0), bitmap.row(0) + width);
    last = bitmap;
  }
  std::vector<std::vector<int32_t>> rects;
  std::vector<uint8_t> pixels;  // the first bytes of the last bitmap
  kgr_Bitmap last;
};
