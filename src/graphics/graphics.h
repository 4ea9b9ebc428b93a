// Something to draw on. The library draws through this and implements none: whoever wants to see
// the pictures derives a target, overriding clone, too.
//
// Painters set colours on a clone and may draw through it or through the target itself, so a clone
// draws on the same surface.
#pragma once

#include "graphics/bitmap.h"
#include "kernel/runtime/object_impl.h"

class kgr_Graphics : public kbs_ObjectImpl<kgr_Graphics, kbs_Object> {
 public:
  virtual int32_t width() const = 0;
  virtual int32_t height() const = 0;
  virtual void setColor(int32_t red, int32_t green, int32_t blue) = 0;  // 0 to 255
  virtual void drawLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2) = 0;
  virtual void fillRect(int32_t x, int32_t y, int32_t width, int32_t height) = 0;
  virtual void drawCircle(int32_t x, int32_t y, int32_t radius) = 0;
  virtual void drawDot(int32_t x, int32_t y, int32_t size) = 0;
  virtual void drawBitmap(int32_t dstX, int32_t dstY, int32_t dstWidth, int32_t dstHeight,
                          const kgr_Bitmap& bitmap, int32_t srcX, int32_t srcY, int32_t srcWidth,
                          int32_t srcHeight) = 0;
  virtual void refresh() {}  // shows what has been drawn
};

class kgr_GraphicsPtr : public krt_TmplPtr<kgr_Graphics> {
 public:
  using krt_TmplPtr<kgr_Graphics>::krt_TmplPtr;
  kgr_GraphicsPtr() = default;

  // Holds the same object, such as a clone; fatal when it is no drawing target.
  kgr_GraphicsPtr& assign(const krt_TmplPtr<kbs_Object>& object) {
    krt_TmplPtr<kgr_Graphics>::operator=(object ? &kbs_as<kgr_Graphics>(*object) : nullptr);
    return *this;
  }
};
