#include "rectfeature/integral_image.h"

#include <algorithm>
#include <cmath>

#include "image/integral.h"
#include "kernel/runtime/convert.h"

namespace {

int32_t borderedSide(int32_t side, int32_t border) {
  const int64_t result = side + 2 * int64_t(border);
  krt_require(border >= 0 && result <= INT32_MAX);
  return int32_t(result);
}

// One row of the integral image, with the first and the last pixel repeated `border` times. The
// inner part is summed first and then raised by the left border's sum. `out` may be `above` itself.
void borderedRow(const uint8_t* pixels, int32_t width, int32_t border, const uint32_t* above,
                 uint32_t* out) {
  const int32_t end = border + width;
  const uint32_t aboveLastPixel = above[end - 1];
  kim_integralRow(pixels, width, above + border, out + border);
  if (border == 0) return;

  uint32_t sum = 0;
  for (int32_t x = 0; x < border; ++x) out[x] = above[x] + (sum += pixels[0]);
  for (int32_t x = border; x < end; ++x) out[x] += sum;
  sum = out[end - 1] - aboveLastPixel;
  for (int32_t x = end; x < end + border; ++x) out[x] = above[x] + (sum += pixels[width - 1]);
}

}  // namespace

void krf_integralImage(const kim_ByteImage& source, kim_IntImage& integral) {
  krf_integralImageBordered(source, integral, 0, 0);
}

void krf_integralImageBordered(const kim_ByteImage& source, kim_IntImage& integral, int32_t borderX,
                               int32_t borderY) {
  integral.setSize(borderedSide(source.width(), borderX), borderedSide(source.height(), borderY));
  if (source.size() == 0) return integral.fill(0);

  // The first row starts as zeros and serves as the row above itself.
  std::fill_n(integral.row(0), integral.width(), 0);
  for (int32_t y = 0; y < integral.height(); ++y) {
    const uint8_t* pixels = source.row(std::clamp(y - borderY, 0, source.height() - 1));
    borderedRow(pixels, source.width(), borderX, kim_words(integral, std::max(y - 1, 0)),
                kim_words(integral, y));
  }
}

krf_Border krf_borderOf(const kim_ByteImage& image, float fraction) {
  if (!std::isfinite(fraction) || fraction < 0) return {};
  const krf_Border border = {krt_toInt32(float(image.width()) * fraction),
                             krt_toInt32(float(image.height()) * fraction)};
  krt_require(border.x >= 0 && border.y >= 0);  // A product beyond int32 comes out negative.
  return border;
}
