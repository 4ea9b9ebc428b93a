// Fades a band along the border, or all that lies around the core of a rectangle. The grey level to
// fade into is the mean of a ring one pixel wide.
#include <cfloat>

#include "image/preprocess/tone_down.h"
#include "image/preprocess/tone_down_blend.h"
#include "tensor/rect.h"

namespace {

// The inset of that ring from the border or the rectangle: the fading distance divided by sqrt(2),
// but at most the margin.
int64_t ringInset(double factor, int64_t margin) {
  const double inset = kim_fadingDistance(factor) * (1 / std::sqrt(2.0));
  return inset > double(margin) ? margin : int64_t(inset);
}

template <class Pixel>
double mean(const kim_PixelImage<Pixel>& image) {
  double sum = 0;
  for (int32_t i = 0; i < image.size(); ++i) sum += image.data()[i];
  return sum / image.size();
}

// The mean of the ring `d` pixels inside the border. A few pixels at its corners are left out. That
// must stay so, since stored results depend on these exact means.
template <class Pixel>
double frameAverage(const kim_PixelImage<Pixel>& image, int32_t d) {
  const int32_t right = image.width() - 1 - d;
  const int32_t bottom = image.height() - 1 - d;
  double sum = 0;
  int64_t pairs = 0;
  const auto add = [&](Pixel a, Pixel b) {
    sum += a + b;
    ++pairs;
  };
  for (int32_t x = d; x < right; ++x) add(image(x, d), image(x, bottom));
  for (int32_t y = d + 1; y < bottom - 1; ++y) add(image(d, y), image(right, y));
  return pairs > 0 ? sum / double(2 * pairs) : mean(image);
}

template <class Pixel>
void fadeBorder(kim_PixelImage<Pixel>& image, int32_t margin, double factor) {
  const double average = frameAverage(image, int32_t(ringInset(factor, margin)));
  // The weight of each ring, from the border inwards. After an underflow the next weight is
  // computed afresh, since multiplying would leave it at 0.
  krt_TmplArr<double> weights(margin);
  double weight = std::pow(factor, margin);
  for (int32_t i = 0; i < margin; ++i) {
    weights[i] = weight;
    weight = weight >= DBL_MIN ? weight * (1 / factor) : std::pow(factor, margin - i - 1);
  }
  const int32_t width = image.width();
  for (int32_t y = 0; y < image.height(); ++y) {
    Pixel* row = image.row(y);
    const auto blend = [&](int32_t x, double w) { kim_blendPixel(row[x], row[x], w, average); };
    const int32_t ring = std::min({y, margin, image.height() - 1 - y});
    for (int32_t x = 0; x < ring; ++x) {
      blend(x, weights[x]);
      blend(width - 1 - x, weights[x]);
    }
    if (ring < margin)
      for (int32_t x = ring; x < width - ring; ++x) blend(x, weights[ring]);
  }
}

struct Box {  // of any size and place, its last column and row included
  int64_t x0;
  int64_t y0;
  int64_t x1;
  int64_t y1;

  Box shrunk(int64_t by) const { return {x0 + by, y0 + by, x1 - by, y1 - by}; }
};

// The mean along the four sides of the box, as far as they lie in the picture. Corners count twice.
template <class Pixel>
double boxAverage(const kim_PixelImage<Pixel>& image, const Box& box) {
  const int64_t width = image.width();
  const int64_t height = image.height();
  double sum = 0;
  int64_t count = 0;
  for (const int64_t y : {box.y0, box.y1}) {
    if (y < 0 || y >= height) continue;
    for (int64_t x = std::max<int64_t>(0, box.x0); x <= std::min(box.x1, width - 1); ++x, ++count)
      sum += image(int32_t(x), int32_t(y));
  }
  for (const int64_t x : {box.x0, box.x1}) {
    if (x < 0 || x >= width) continue;
    for (int64_t y = std::max<int64_t>(0, box.y0); y <= std::min(box.y1, height - 1); ++y, ++count)
      sum += image(int32_t(x), int32_t(y));
  }
  return count > 0 ? sum / double(count) : boxAverage(image, {0, 0, width - 1, height - 1});
}

// Fades line after line away from one side of the core. `at(line, i)` is a pixel; each line reaches
// one pixel farther at both ends than the one before.
template <class At>
void fadeSide(int64_t line, int64_t step, int64_t lines, int64_t first, int64_t last,
              int64_t length, double factor, double average, const At& at) {
  double weight = factor;
  const int64_t outside = step < 0 ? line - (lines - 1) : -line;  // lines before the picture begins
  for (int64_t i = 0; i < outside && weight > 0; ++i) weight *= factor;
  if (outside > 0) {
    line += step * outside;
    first -= outside;
    last += outside;
  }
  for (; line >= 0 && line < lines; line += step, --first, ++last, weight *= factor)
    for (int64_t i = std::max<int64_t>(0, first); i <= std::min(last, length - 1); ++i)
      kim_blendPixel(at(line, i), at(line, i), weight, average);
}

template <class Pixel>
void fadeAround(kim_PixelImage<Pixel>& image, const Box& box, int64_t margin, double factor) {
  const double average = boxAverage(image, box.shrunk(ringInset(factor, margin)));
  const Box core = box.shrunk(margin);
  const int64_t width = image.width();
  const int64_t height = image.height();
  const auto inRow = [&](int64_t y, int64_t x) -> Pixel& { return image(int32_t(x), int32_t(y)); };
  const auto inColumn = [&](int64_t x, int64_t y) -> Pixel& { return inRow(y, x); };
  fadeSide(core.y0, -1, height, core.x0, core.x1, width, factor, average, inRow);
  fadeSide(core.y1, 1, height, core.x0, core.x1, width, factor, average, inRow);
  fadeSide(core.x0, -1, width, core.y0 + 1, core.y1 - 1, height, factor, average, inColumn);
  fadeSide(core.x1, 1, width, core.y0 + 1, core.y1 - 1, height, factor, average, inColumn);
}

}  // namespace

void kim_ToneDownBckSpp::suppress(const kim_Image& source, int32_t margin, kim_Image& target) {
  if (&source != &target) target.assign(source);
  margin = std::min({margin, target.width() >> 1, target.height() >> 1});
  if (margin <= 0 || !kim_fades(toneDecreaseFactor)) return;
  kim_withTones(target, [&](auto& pixels) { fadeBorder(pixels, margin, toneDecreaseFactor); });
}

void kim_ToneDownBckSpp::suppress(const kim_Image& source, const kts_IntRect& rect, int32_t margin,
                                  kim_Image& target) {
  if (&source != &target) target.assign(source);
  const Box box = {rect.vecMin.x, rect.vecMin.y, rect.vecMax.x, rect.vecMax.y};
  const int64_t inside =
      std::min({(box.x1 - box.x0) >> 1, (box.y1 - box.y0) >> 1, int64_t(margin)});
  if (inside == 0 || target.size() == 0 || !kim_fades(toneDecreaseFactor)) return;
  kim_withTones(target, [&](auto& pixels) { fadeAround(pixels, box, inside, toneDecreaseFactor); });
}
