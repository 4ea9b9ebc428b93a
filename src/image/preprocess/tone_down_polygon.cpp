// Fades the outside of an outline. Each side of the outline has a region of its own: the area
// outside it, between the bisectors of the outer angles at its two ends. There a pixel fades with
// its distance from the side's line.
//
// A region is found by where its three lines leave the picture. The first two crossings tell which
// lines bound it and which rows it covers; then each row is clipped to the columns between those
// lines. Where regions overlap, the later side decides.
#include <cfloat>

#include "image/byte_image.h"
#include "image/float_image.h"
#include "image/preprocess/tone_down.h"
#include "image/preprocess/tone_down_blend.h"
#include "tensor/line.h"
#include "tensor/polygon.h"

namespace {

constexpr double tolerance = 0.1;  // in pixels

kts_Double2DVec perpendicular(const kts_Double2DVec& p) { return {-p.y, p.x}; }

kts_Double2DVec unit(kts_Double2DVec p) { return p.normalize(); }

// The corners in the order in which `perpendicular` of a side points outwards.
class Outline {
 public:
  explicit Outline(const kts_IntPolygon& polygon) : corners_(polygon.size()) {
    const int32_t n = polygon.size();
    double area = 0;
    for (int32_t i = 0; i < n; ++i) {
      const kts_Double2DVec p(polygon[i]);
      const kts_Double2DVec side = kts_Double2DVec(polygon[(i + 1) % n]) - p;
      area += p.x * side.y - p.y * side.x;
    }
    for (int32_t i = 0; i < n; ++i)
      corners_[i] = kts_Double2DVec(polygon[area < 0 ? i : n - 1 - i]);
  }
  int32_t size() const { return corners_.size(); }
  const kts_Double2DVec& operator[](int32_t i) const { return corners_[(i + size()) % size()]; }

 private:
  krt_TmplArr<kts_Double2DVec> corners_;
};

// One side with the lines that bound its region.
class Region {
 public:
  Region(const Outline& outline, int32_t i, int32_t width, int32_t height)
      : width_(width),
        height_(height),
        from_(outline[i]),
        to_(outline[i + 1]),
        length_((to_ - from_).norm()) {
    const kts_Double2DVec along = unit(to_ - from_);
    side_.set(from_, along);
    start_.set(from_, perpendicular(unit(from_ - outline[i - 1]) + along));
    end_.set(to_, perpendicular(along + unit(outline[(i + 2) % outline.size()] - to_)));
    findCrossings();
  }

  bool visible() const { return found_ == 2; }

  // The first and the last row, clipped to the picture.
  kts_Int2DVec rows() const {
    const kts_Double2DVec& a = crossings_[0];
    const kts_Double2DVec& b = crossings_[1];
    double first = std::trunc(std::min(a.y, b.y));
    double last = std::trunc(std::max(a.y, b.y));
    const auto include = [&](double y) {
      first = std::min(first, y);
      last = std::max(last, y);
    };
    if (kinds_[0] == START && kinds_[1] != START) include(from_.y);
    if (kinds_[0] != END && kinds_[1] == END) include(to_.y);
    // A region that spans the picture from left to right reaches to its bottom or its top.
    const double right = width_ - 1 - tolerance;
    if (a.x < tolerance && b.x > right)
      last = height_ - 1;
    else if (b.x < tolerance && a.x > right)
      first = 0;
    return {int32_t(std::clamp<double>(first, 0, height_)),
            int32_t(std::clamp<double>(last, -1, height_ - 1))};
  }

  // The first and the last column of a row; the first is larger when there is none.
  kts_Int2DVec columns(int32_t y) const {
    const kts_Line row({0, double(y)}, {1, 0});
    double first = 0;
    double last = width_ - 1;
    const auto cut = [&](const kts_Line& line, double t, bool isLast) {
      const double x = line.start.x + t * line.direction.x;
      if (isLast)
        last = std::min(last, x);
      else
        first = std::max(first, x);
    };
    if (kinds_[0] == START) {
      const double t = start_.intersect(row);
      if (t >= -tolerance && t < FLT_MAX) cut(start_, t, start_.direction.y < 0);
    }
    if (kinds_[0] != END && kinds_[1] != START) {
      const double t = side_.intersect(row);
      if (t >= -tolerance && t <= length_ + tolerance) cut(side_, t, side_.direction.y > 0);
    }
    if (kinds_[1] == END) {
      const double t = end_.intersect(row);
      if (t >= -tolerance && t < FLT_MAX) cut(end_, t, end_.direction.y > 0);
    }
    return {int32_t(std::clamp<double>(first, 0, width_ - 1)),
            int32_t(std::clamp<double>(last, 0, width_ - 1))};
  }

  // From the side's line; positive outside.
  double distance(int32_t x, int32_t y) const {
    return (kts_Double2DVec(x, y) - from_).dot(perpendicular(side_.direction));
  }

 private:
  enum Kind { START, SIDE, END };

  void findCrossings() {
    const double right = width_ - 1;
    const double bottom = height_ - 1;
    const kts_Line borders[] = {
        {{0, 0}, {1, 0}}, {{0, 0}, {0, 1}}, {{0, bottom}, {1, 0}}, {{right, 0}, {0, 1}}};
    const kts_Line* lines[] = {&start_, &side_, &end_};
    for (const Kind kind : {START, SIDE, END}) {
      const kts_Line& line = *lines[kind];
      bool again = false;
      double before = 0;
      for (const kts_Line& border : borders) {
        const double t = line.intersect(border);
        if (kind == SIDE ? !(t > 0 && t < length_) : !(t >= 0 && t < FLT_MAX)) continue;
        const kts_Double2DVec p = {line.start.x + t * line.direction.x,
                                   line.start.y + t * line.direction.y};
        if (!(p.x > -1 && p.x < width_ && p.y > -1 && p.y < height_)) continue;
        // A line through a corner of the picture meets two borders there.
        if (again && std::fabs(t - before) <= tolerance) continue;
        again = true;
        before = t;
        crossings_[found_] = p;
        kinds_[found_] = kind;
        if (++found_ == 2) return;
      }
    }
  }

  const int32_t width_;
  const int32_t height_;
  const kts_Double2DVec from_;
  const kts_Double2DVec to_;
  const double length_;
  kts_Line start_;
  kts_Line side_;
  kts_Line end_;
  kts_Double2DVec crossings_[2];
  Kind kinds_[2] = {};
  int32_t found_ = 0;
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
  const kts_Int2DVec rows = region.rows();
  for (int32_t y = rows.x; y <= rows.y; ++y) {
    auto [x, last] = region.columns(y);
    if (x > last) continue;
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
void fadeOutside(const kim_PixelImage<Pixel>& source, const Outline& outline, double factor,
                 int32_t averageType, kim_PixelImage<Pixel>& target) {
  const double average = averageType == kim_PIXEL_AVG_NODES
                             ? averageAtCorners(source, outline)
                             : averageOutside(source, outline, kim_fadingDistance(factor));
  for (int32_t i = 0; i < outline.size(); ++i) {
    const Region region(outline, i, source.width(), source.height());
    if (region.visible()) fade(source, region, factor, average, target);
  }
}

}  // namespace

void kim_ToneDownBckSpp::suppress(const kim_Image& source, const kts_IntPolygon& polygon,
                                  kim_Image& target) {
  if (&source == &target) return suppress(target, polygon);
  target.assign(source);
  if (target.size() == 0) return;
  krt_require(pixelAvgType == kim_PIXEL_AVG_BACKGROUND || pixelAvgType == kim_PIXEL_AVG_NODES);
  kim_withTones(target, [&]<class Pixel>(kim_PixelImage<Pixel>& pixels) {
    if (polygon.size() == 0 || !kim_fades(toneDecreaseFactor)) return;
    const auto run = [&](const kim_PixelImage<Pixel>& original) {
      fadeOutside(original, Outline(polygon), toneDecreaseFactor, pixelAvgType, pixels);
    };
    if (source.type() == target.type()) return run(kim_pixels<Pixel>(source));
    using Copy = std::conditional_t<std::is_same_v<Pixel, uint8_t>, kim_ByteImage, kim_FloatImage>;
    run(Copy(target));
  });
}
