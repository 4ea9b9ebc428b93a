/*
 * Draws the picture by way of a temporary bitmap. The scaled variant first resamples into a
 * temporary picture of the target size and draws that one unscaled; an empty picture draws
 * nothing.
 */
#include "graphics/graphics.h"
#include "image/rgb_byte_image.h"
#include "tensor/rect.h"

void kim_RGBByteImage::draw(kgr_Graphics& graphics, int32_t x, int32_t y) const {
  if (size() == 0) return;
  kgr_Bitmap bitmap;
  toBitmap(bitmap);
  graphics.drawBitmap(x, y, width(), height(), bitmap, 0, 0, width(), height());
}

void kim_RGBByteImage::drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                                  int32_t height) const {
  if (size() == 0) return;
  kim_RGBByteImage scaled;
  scaled.scale(*this, width, height);
  scaled.draw(graphics, x, y);
}
