/*
 * Holds independent helpers that rotate a byte image, prepare float patches and stamp an image
 * with a checksum. The two patch functions work in place and share the mean computed by meanOf,
 * which divides by the count and so needs at least one value; both return early on an empty patch.
 * The stamp reads only a sparse lattice, so its cost depends mainly on the number of samples and
 * not on the image size.
 */
#include "featurevector/image_utils.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <span>

#include "image/soft_circle.h"
#include "kernel/runtime/convert.h"

namespace {

std::span<float> valuesOf(kim_FloatImage& patch) { return {patch.data(), size_t(patch.size())}; }

float meanOf(std::span<const float> values) {
  float sum = 0;
  for (const float value : values) sum += value;
  return sum / float(values.size());
}

uint32_t sumOfSamples(const kim_ByteImage& image, int32_t y, int32_t firstX, int32_t step) {
  const uint8_t* row = image.row(y);
  uint32_t sum = 0;
  // x has 64 bits so that adding the step cannot overflow near the right edge.
  for (int64_t x = firstX; x < image.width(); x += step) sum += row[x];
  return sum;
}

}  // namespace

kts_Float2DAlt qfr_rotateImage(const kim_ByteImage& source, kim_ByteImage& target, float angle) {
  kts_Float2DAlt map;
  map.initRotation(angle, {float(source.width() >> 1), float(source.height() >> 1)});

  const float right = float(source.width());
  const float bottom = float(source.height());
  kts_Float2DVec min(FLT_MAX, FLT_MAX);
  kts_Float2DVec max(-FLT_MAX, -FLT_MAX);
  // The extreme points of a rotated rectangle are its corners, so these four give the bounding
  // box.
  for (const kts_Float2DVec corner : {kts_Float2DVec(), {right, 0}, {right, bottom}, {0, bottom}}) {
    const kts_Float2DVec rotated = map.map(corner);
    min = {std::min(min.x, rotated.x), std::min(min.y, rotated.y)};
    max = {std::max(max.x, rotated.x), std::max(max.y, rotated.y)};
  }
  // Moves the box to the origin. An image of 100 by 50 turned by 90 degrees about (50, 25) spans x
  // from 25 to 75 and y from -25 to 75, so the offset changes by (-25, 25) and the target is 50 by
  // 100.
  map.vec -= min;

  const int32_t width = krt_roundToInt32(max.x - min.x);
  const int32_t height = krt_roundToInt32(max.y - min.y);
  krt_require(width >= 0 && height >= 0);  // An angle that isn't finite ends here.
  target.sampleAffine(source, map, width, height);
  return map;
}

void qfr_fermiWindowPatch(kim_FloatImage& patch) {
  const int32_t width = patch.width();
  const int32_t height = patch.height();
  if (width < 2 || height < 1) return;
  const double mean = meanOf(valuesOf(patch));
  const int32_t centreX = width >> 1;
  const int32_t centreY = height >> 1;

  // The exponential is the cost, so each weight serves its pixel in all four quadrants.
  for (int32_t dy = 0; dy <= centreY; ++dy) {
    for (int32_t dx = 0; dx <= centreX; ++dx) {
      const double weight = kim_softCircleWeight(dx, dy, width);
      const auto fade = [&](float& value) { value = float(value * weight + mean * (1 - weight)); };
      const auto fadeInRow = [&](float* row) {
        fade(row[centreX - dx]);
        // Offset 0 would fade the same pixel twice. With an even width the far column falls
        // outside: for width 4 the centre is 2, and dx = 2 reaches column 0 but not column 4.
        if (dx > 0 && centreX + dx < width) fade(row[centreX + dx]);
      };
      fadeInRow(patch.row(centreY - dy));
      if (dy > 0 && centreY + dy < height) fadeInRow(patch.row(centreY + dy));
    }
  }
}

void qfr_standardizePatch(kim_FloatImage& patch) {
  const std::span<float> values = valuesOf(patch);
  if (values.empty()) return;
  const float mean = meanOf(values);
  float sumOfSquares = 0;
  for (const float value : values) sumOfSquares += value * value;
  // The mean square less the squared mean: the values 1 and 3 give 5 - 4 = 1 and become -1 and 1.
  // Rounding can leave a flat patch at 0 or slightly below, hence the test before the root.
  const float variance = sumOfSquares / float(values.size()) - mean * mean;
  const float factor = variance > 0 ? float(1 / std::sqrt(double(variance))) : 0;
  for (float& value : values) value = (value - mean) * factor;
}

int32_t qfr_imageStamp(const kim_ByteImage& image, int32_t samples) {
  // 100 samples make 10 per side, so a 320 by 240 image gets steps of 32 and 24. Rows 0, 48, 96
  // and so on start at x = 0, rows 24, 72 and so on at x = 16.
  const int32_t perSide = std::max(1, krt_toInt32(std::sqrt(double(std::max(samples, 0)))));
  const int32_t stepX = std::max(1, image.width() / perSide);
  const int32_t stepY = std::max(1, image.height() / perSide);

  // Every other row of the lattice is shifted by half a step and has a sum of its own.
  uint32_t evenRows = uint32_t(image.width());
  uint32_t oddRows = uint32_t(image.height());
  for (int64_t y = 0; y < image.height(); y += 2 * int64_t(stepY)) {
    evenRows += sumOfSamples(image, int32_t(y), 0, stepX);
    if (y + stepY < image.height())
      oddRows += sumOfSamples(image, int32_t(y + stepY), stepX >> 1, stepX);
  }
  // Keeps the low 16 bits of both sums: 0x12345 and 0x6789A give 0x2345789A.
  const uint32_t stamp = (evenRows << 16) + (oddRows & 0xFFFF);
  return stamp == 0 ? 1 : int32_t(stamp);
}
