/*
 * Draws the image through a bitmap that wraps its pixels instead of copying them. Scaled drawing
 * builds a temporary image of the requested size and draws that one; an empty image draws nothing.
 */
#include "graphics/graphics.h"
#include "image/byte_image.h"
#include "tensor/rect.h"

void kim_ByteImage::draw(kgr_Graphics& graphics, int32_t x, int32_t y) const {
  if (size() == 0) return;
  kgr_Bitmap view;  // never written to, so the const_cast is safe
  view.wrap(const_cast<uint8_t*>(data()), kgr_BYTE_GRAY, width(), height(), 0);
  graphics.drawBitmap(x, y, width(), height(), view, 0, 0, width(), height());
}

void kim_ByteImage::drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                               int32_t height) const {
  if (size() == 0) return;
  kim_ByteImage scaled;
  scaled.scale(*this, width, height);
  scaled.draw(graphics, x, y);
}
