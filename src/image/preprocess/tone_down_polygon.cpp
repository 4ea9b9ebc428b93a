// Fades the outside of an outline. Each side of the outline has a region of its own: the area
// outside it, between the bisectors of the outer angles at its two ends. There a pixel fades with
// its distance from the side's line. Where regions overlap, the later side decides.
#include <algorithm>
#include <cfloat>
#include <vector>

#include "image/byte_image.h"
#include "image/float_image.h"
#include "image/preprocess/tone_down.h"
#include "image/preprocess/tone_down_blend.h"
#include "tensor/line.h"
#include "tensor/polygon.h"

namespace {

kts_Double2DVec perpendicular(const kts_Double2DVec& p) { return {-p.y, p.x}; }

kts_Double2DVec unit(kts_Double2DVec p) { return p.normalize(); }

// The corners in the order in which `perpendicular` of a side points outwards.
class Outline {
 public:
  explicit Outline(const kts_IntPolygon& polygon) {
    const int32_t n = polygon.size();
    for (int32_t i = 0; i < n; ++i) {
      const kts_Double2DVec p(polygon[i]);
      const kts_Double2DVec side = kts_Double2DVec(polygon[(i + 1) % n]) - p;
      area_ += p.x * side.y - p.y * side.x;
    }
    for (const kts_Int2DVec& p : polygon) corners_.emplace_back(p);
    if (area_ >= 0) std::reverse(corners_.begin(), corners_.end());
  }
  int32_t size() const { return int32_t(corners_.size()); }
  const kts_Double2DVec& operator[](int32_t i) const {
    return corners_[size_t((i + size()) % size())];
  }
  bool hasInside() const { return area_ != 0; }

  // A corner that is repeated would leave a gap between its two bisectors.
  void dropRepeatedCorners() {
    const auto same = [](const kts_Double2DVec& a, const kts_Double2DVec& b) {
      return a.x == b.x && a.y == b.y;
    };
    corners_.erase(std::unique(corners_.begin(), corners_.end(), same), corners_.end());
    while (same(corners_.front(), corners_.back())) corners_.pop_back();
  }

 private:
  std::vector<kts_Double2DVec> corners_;
  double area_ = 0;
};

// One side and the lines that bound its region. The region lies where their `perpendicular` points.
class Region {
 public:
  Region(const Outline& outline, int32_t i) {
    const kts_Double2DVec& from = outline[i];
    const kts_Double2DVec& to = outline[i + 1];
    const kts_Double2DVec along = unit(to - from);
    side_.set(from, along);
    start_.set(from, perpendicular(unit(outline[i - 1] - from) - along));
    end_.set(to, perpendicular(along + unit(outline[i + 2] - to)));
  }

  // The first and the last column of a row; the first is larger when there is none.
  kts_Int2DVec columns(int32_t y, int32_t width) const {
    const kts_Line row({0, double(y)}, {1, 0});
    double first = 0;
    double last = width - 1;
    for (const kts_Line* line : {&side_, &start_, &end_}) {
      const kts_Double2DVec& direction = line->direction;
      if (direction.y == 0) {
        if (direction.x * (y - line->start.y) < 0) return {0, -1};
        continue;
      }
      const double x = line->start.x + line->intersect(row) * direction.x;
      if (direction.y > 0)
        last = std::min(last, x);
      else
        first = std::max(first, x);
      if (first > last) return {0, -1};
    }
    return {int32_t(first), int32_t(last)};
  }

  // From the side's line; positive outside.
  double distance(int32_t x, int32_t y) const {
    return (kts_Double2DVec(x, y) - side_.start).dot(perpendicular(side_.direction));
  }

 private:
  kts_Line side_;
  kts_Line start_;
  kts_Line end_;
};

// The mean grey level at those corners of the outline that lie inside the picture.
template <class Pixel>
double averageAtCorners(const kim_PixelImage<Pixel>& image, const Outline& outline) {
  double sum = 0;
  int32_t count = 0;
  for (int32_t i = 0; i < outline.size(); ++i) {
    const kts_Double2DVec& p = outline[i];
    if (p.x < 0 || p.y < 0 || p.x >= image.width() || p.y >= image.height()) continue;
    sum += image(int32_t(p.x), int32_t(p.y));
    ++count;
  }
  return count > 0 ? sum / count : 0;
}

// The mean of one pixel for each corner, taken `distance` outside the side that ends there.
template <class Pixel>
double averageOutside(const kim_PixelImage<Pixel>& image, const Outline& outline, double distance) {
  double sum = 0;
  for (int32_t i = 0; i < outline.size(); ++i) {
    const kts_Double2DVec normal = unit(perpendicular(outline[i] - outline[i - 1]));
    const double x = outline[i].x + distance * normal.x;
    const double y = outline[i].y + distance * normal.y;
    sum += image(int32_t(std::clamp<double>(x, 0, image.width() - 1)),
                 int32_t(std::clamp<double>(y, 0, image.height() - 1)));
  }
  return sum * (1.0 / outline.size());
}

constexpr double largestWeight = 1e300;
double weightAt(double factor, double distance) {
  return std::min(std::pow(factor, distance), largestWeight);
}

template <class Pixel>
void fade(const kim_PixelImage<Pixel>& source, const Region& region, double factor, double average,
          kim_PixelImage<Pixel>& target) {
  for (int32_t y = 0; y < source.height(); ++y) {
    auto [x, last] = region.columns(y, source.width());
    if (x > last) continue;
    // Counts a first pixel that is then left out, since stored results depend on this slope.
    const int32_t span = last - x;
    const double atLast = region.distance(last, y);
    double distance = region.distance(x, y);
    if (distance < 0 && x < last) distance = region.distance(++x, y);
    const double step = span > 0 ? (atLast - distance) / span : 0;
    double weight = weightAt(factor, distance);
    const double ratio = std::pow(factor, step);
    const Pixel* in = source.row(y);
    Pixel* out = target.row(y);
    // While the weight underflows or overflows, it is computed afresh for each pixel. Multiplying
    // would keep it at 0 or infinity all along the row.
    for (; x <= last && !(weight >= DBL_MIN && weight < largestWeight); ++x) {
      kim_blendPixel(out[x], in[x], weight, average);
      weight = weightAt(factor, region.distance(x + 1, y));
    }
    for (; x <= last; ++x, weight *= ratio) kim_blendPixel(out[x], in[x], weight, average);
  }
}

template <class Pixel>
void fadeOutside(const kim_PixelImage<Pixel>& source, Outline outline, double factor,
                 int32_t averageType, kim_PixelImage<Pixel>& target) {
  if (!outline.hasInside()) return;
  const double average = averageType == kim_PIXEL_AVG_NODES
                             ? averageAtCorners(source, outline)
                             : averageOutside(source, outline, kim_fadingDistance(factor));
  outline.dropRepeatedCorners();
  for (int32_t i = 0; i < outline.size(); ++i)
    fade(source, Region(outline, i), factor, average, target);
}

}  // namespace

void kim_ToneDownBckSpp::suppress(const kim_Image& source, const kts_IntPolygon& polygon,
                                  kim_Image& target) {
  if (&source == &target) return suppress(target, polygon);
  target.assign(source);
  if (target.size() == 0) return;
  krt_require(pixelAvgType == kim_PIXEL_AVG_BACKGROUND || pixelAvgType == kim_PIXEL_AVG_NODES);
  kim_withTones(target, [&]<class Pixel>(kim_PixelImage<Pixel>& pixels) {
    if (!kim_fades(toneDecreaseFactor)) return;
    const auto run = [&](const kim_PixelImage<Pixel>& original) {
      fadeOutside(original, Outline(polygon), toneDecreaseFactor, pixelAvgType, pixels);
    };
    if (source.type() == target.type()) return run(kim_pixels<Pixel>(source));
    using Copy = std::conditional_t<std::is_same_v<Pixel, uint8_t>, kim_ByteImage, kim_FloatImage>;
    run(Copy(target));
  });
}
