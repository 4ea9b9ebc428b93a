// Sections, scaling, rotation and sampling for every type of pixels.
//
// What differs between the image classes is their arithmetic: where they round, and whether they
// work on floats or bytes. Each operation takes it as a set of rules, so the same positions and
// weights serve all of them. The rules are described beside the operations.
//
// Only the sources of image classes include this.
#pragma once

#include <cmath>

#include "image/typed_image.h"
#include "tensor/float2d_alt.h"
#include "tensor/rect.h"

// ---- Sections -----------------------------------------------------------------------------------

// The size of a section; 0 where its maximum lies below its minimum.
kts_Int2DVec kim_sectionSize(const kts_IntRect& section);

// `count` pixels of a source row from column `x` on; columns outside repeat the row's ends. Pixels
// of the same type are copied as they are.
template <class Source, class Pixel, class Convert>
void kim_copyRow(const Source* row, int32_t rowWidth, int64_t x, int32_t count, Pixel* out,
                 const Convert& convert) {
  const int32_t left = int32_t(std::clamp<int64_t>(-x, 0, count));
  const int32_t right = int32_t(std::clamp<int64_t>(rowWidth - x, left, count));
  if (left > 0) std::fill_n(out, left, convert(row[0]));
  if (left < right) {
    const Source* inside = row + (x + left);
    if constexpr (std::is_same_v<Source, Pixel>)
      std::copy_n(inside, right - left, out + left);
    else
      std::transform(inside, inside + (right - left), out + left, convert);
  }
  if (right < count) std::fill(out + right, out + count, convert(row[rowWidth - 1]));
}

// Writes a section of a non-empty source into another image at (x, y), clipped to that image.
template <class Source, class Pixel, class Convert>
void kim_copySection(const kim_PixelImage<Source>& source, const kts_IntRect& section,
                     kim_PixelImage<Pixel>& target, int32_t x, int32_t y, const Convert& convert) {
  const kts_Int2DVec size = kim_sectionSize(section);
  const int32_t x0 = std::max(x, 0);
  const int32_t y0 = std::max(y, 0);
  const int64_t x1 = std::min<int64_t>(int64_t(x) + size.x, target.width());
  const int64_t y1 = std::min<int64_t>(int64_t(y) + size.y, target.height());
  if (x0 >= x1) return;
  for (int32_t row = y0; row < y1; ++row) {
    const int64_t sourceRow = int64_t(section.vecMin.y) + row - y;
    kim_copyRow(source.row(int32_t(std::clamp<int64_t>(sourceRow, 0, source.height() - 1))),
                source.width(), int64_t(section.vecMin.x) + x0 - x, int32_t(x1 - x0),
                target.row(row) + x0, convert);
  }
}

// ---- Scaling ------------------------------------------------------------------------------------

// An array that is aligned and padded to whole cache lines. Vector loops over it need no scalar
// tail, and no load or store straddles two lines, which would take half as long again.
template <class T>
class kim_LineArr {
 public:
  explicit kim_LineArr(int32_t size) : lines_(int32_t((int64_t(size) + most - 1) / most)) {}
  T* data() { return reinterpret_cast<T*>(lines_.data()); }
  const T* data() const { return reinterpret_cast<const T*>(lines_.data()); }
  T& operator[](int64_t i) { return data()[i]; }
  const T& operator[](int64_t i) const { return data()[i]; }

 private:
  static constexpr int32_t most = 64 / sizeof(T);
  struct alignas(64) Line {
    T values[most];
  };
  krt_TmplArr<Line> lines_;
};

// The interpolation table of one axis. Each new column (or row) lies between the old one `first`
// and the next, and `weight` is the share of that next one. With several channels there is an entry
// for each channel of each column.
struct kim_AxisTable {
  kim_AxisTable(int32_t from, int32_t to, int32_t channels = 1);

  int32_t size;
  int32_t next;  // from `first` to its neighbour, or 0 when there is only one column
  kim_LineArr<int32_t> first;
  kim_LineArr<float> weight;

  // For the vector code, on rows of 16 bytes or more. A step is shorter than 2 pixels, so a group
  // of entries reads only the 16 bytes from its `start` on. `shuffle` is the byte shuffle that
  // moves an entry's two source bytes into the 16-bit halves of a lane.
  static constexpr int32_t groupSize(int32_t channels) { return channels == 3 ? 4 : 8; }
  kim_LineArr<int32_t> start;
  kim_LineArr<uint32_t> shuffle;
};

// How often a side is halved on the way to its new length, and how many source pixels at its end
// are dropped because a length was odd.
struct kim_Halving {
  kim_Halving(int32_t from, int32_t to) : length(from) {
    while (2 * int64_t(to) <= length) {
      dropped += int32_t(uint32_t(length & 1) << passes);
      length /= 2;
      ++passes;
    }
  }
  int32_t length;
  int32_t passes = 0;
  int32_t dropped = 0;
};

// The base of an image class's scaling rules. `Rules` is the derived type, which must offer
//   static Pixel half(Pixel a, Pixel b);
//   static Pixel finish(float a, float b, float weightA, float weightB);
// for the mean of two neighbours and for the interpolation between two rows. It may replace any of
// the row functions below. The horizontal interpolation comes first and gives floats.
template <class Rules, class PixelType>
struct kim_ScalingRules {
  using Pixel = PixelType;
  static constexpr int32_t channels = 1;

  static void halveColumns(const Pixel* in, Pixel* out, int32_t count) {
    for (int32_t i = 0; i < count; ++i) out[i] = Rules::half(in[2 * i], in[2 * i + 1]);
  }
  static void halveRows(const Pixel* a, const Pixel* b, Pixel* out, int32_t count) {
    for (int32_t i = 0; i < count; ++i) out[i] = Rules::half(a[i], b[i]);
  }
  static void mixColumns(const Pixel* row, int32_t /*rowWidth*/, const kim_AxisTable& columns,
                         float* out) {
    for (int32_t i = 0; i < columns.size; ++i) {
      const Pixel* pixel = row + columns.first[i];
      const float weight = columns.weight[i];
      out[i] = float(pixel[0]) * (1 - weight) + float(pixel[columns.next]) * weight;
    }
  }
  static void mixRows(const float* a, const float* b, float weightA, float weightB, Pixel* out,
                      int32_t count) {
    for (int32_t i = 0; i < count; ++i) out[i] = Rules::finish(a[i], b[i], weightA, weightB);
  }
};

// Halves while the section is at least twice as large as the result, columns before rows, then
// interpolates. It works through the rows from top to bottom, so that the intermediate rows stay in
// the cache.
template <class Rules, class Source, class Convert>
class kim_SectionScaler {
  using Pixel = typename Rules::Pixel;

 public:
  kim_SectionScaler(const kim_PixelImage<Source>& source, const kts_IntRect& section, int32_t width,
                    int32_t height, const Convert& convert)
      : source_(source),
        section_(section),
        convert_(convert),
        size_(kim_sectionSize(section)),
        columns_(size_.x, width),
        rows_(size_.y, height) {}

  kts_IntRect covered() const {
    kts_IntRect covered = section_;
    covered.vecMax -= kts_Int2DVec(columns_.dropped, rows_.dropped);
    return covered;
  }

  // The target has its size already.
  void run(kim_PixelImage<Pixel>& target) {
    workRows_.setSize(kim_pixelCount(columns_.length, 2 * rows_.passes + 1, sizeof(Pixel)));
    if (columns_.passes > 0) {
      sectionRow_.setSize(size_.x);
      narrowRow_.setSize(size_.x / 2);
    }
    if (columns_.length == target.width() && rows_.length == target.height()) {
      for (int32_t y = 0; y < target.height(); ++y) {
        const Pixel* row = halvedRow(rows_.passes, y, target.row(y));
        if (row != target.row(y)) std::copy_n(row, target.width(), target.row(y));
      }
    } else {
      interpolate(target);
    }
  }

 private:
  void interpolate(kim_PixelImage<Pixel>& target) {
    const int32_t width = target.width();
    const kim_AxisTable columns(columns_.length, width, Rules::channels);
    const kim_AxisTable rows(rows_.length, target.height());
    kim_LineArr<float> mixed[2] = {kim_LineArr<float>(columns.size),
                                   kim_LineArr<float>(columns.size)};
    int32_t mixedRow[2] = {-1, -1};  // a cache of two source rows, indexed by y & 1
    const auto mixedAt = [&](int32_t y) {
      const int32_t slot = y & 1;
      if (mixedRow[slot] != y) {
        const Pixel* row = halvedRow(rows_.passes, y, workRow(2 * rows_.passes));
        Rules::mixColumns(row, columns_.length, columns, mixed[slot].data());
        mixedRow[slot] = y;
      }
      return mixed[slot].data();
    };
    for (int32_t y = 0; y < target.height(); ++y) {
      const float* first = mixedAt(rows.first[y]);
      const float* second = mixedAt(rows.first[y] + rows.next);
      Rules::mixRows(first, second, 1 - rows.weight[y], rows.weight[y], target.row(y), width);
    }
  }

  // Row y after `pass` vertical halvings and all horizontal ones. The result lies in `out` or in
  // the source itself.
  const Pixel* halvedRow(int32_t pass, int32_t y, Pixel* out) {
    if (pass == 0) return narrowRow(y, out);
    const Pixel* a = halvedRow(pass - 1, 2 * y, workRow(2 * pass - 2));
    const Pixel* b = halvedRow(pass - 1, 2 * y + 1, workRow(2 * pass - 1));
    Rules::halveRows(a, b, out, columns_.length);
    return out;
  }

  // Row y of the section with its columns halved.
  const Pixel* narrowRow(int32_t y, Pixel* out) {
    if (columns_.passes == 0) return wholeRow(y, out);
    const Pixel* in = wholeRow(y, sectionRow_.data());
    Pixel* buffers[2] = {narrowRow_.data(), sectionRow_.data()};
    int32_t width = size_.x;
    for (int32_t pass = 0; pass < columns_.passes; ++pass) {
      width /= 2;
      Pixel* halved = pass == columns_.passes - 1 ? out : buffers[pass & 1];
      Rules::halveColumns(in, halved, width);
      in = halved;
    }
    return out;
  }

  const Pixel* wholeRow(int32_t y, Pixel* out) {
    const int64_t sourceRow =
        std::clamp<int64_t>(int64_t(section_.vecMin.y) + y, 0, source_.height() - 1);
    const Source* row = source_.row(int32_t(sourceRow));
    if constexpr (std::is_same_v<Source, Pixel>) {
      if (section_.vecMin.x >= 0 && section_.vecMax.x <= source_.width())
        return row + section_.vecMin.x;
    }
    kim_copyRow(row, source_.width(), section_.vecMin.x, size_.x, out, convert_);
    return out;
  }

  Pixel* workRow(int32_t i) { return workRows_.data() + int64_t(i) * columns_.length; }

  const kim_PixelImage<Source>& source_;
  const kts_IntRect& section_;
  const Convert& convert_;
  const kts_Int2DVec size_;
  const kim_Halving columns_;
  const kim_Halving rows_;
  krt_TmplArr<Pixel> workRows_;
  krt_TmplArr<Pixel> sectionRow_;
  krt_TmplArr<Pixel> narrowRow_;
};

// The target becomes the section in another size; returns the part of the section that it shows.
// The source must be another image. Neither it nor the section nor the new size may be empty.
template <class Rules, class Source, class Convert>
kts_IntRect kim_scaleSection(const kim_PixelImage<Source>& source, const kts_IntRect& section,
                             kim_PixelImage<typename Rules::Pixel>& target, int32_t width,
                             int32_t height, const Convert& convert) {
  const kts_Int2DVec size = kim_sectionSize(section);
  // Fatal for a section that is too large to be an image.
  kim_pixelCount(size.x, size.y, sizeof(typename Rules::Pixel));
  kim_SectionScaler<Rules, Source, Convert> scaler(source, section, width, height, convert);
  target.setSize(width, height);
  scaler.run(target);
  return scaler.covered();
}

// ---- Rotation -----------------------------------------------------------------------------------

// Wraps a position around into [0, length).
inline float kim_wrap(float position, float length) {
  if (position < 0) position = std::fmod(position, length) + length;
  if (position >= length) position = std::fmod(position, length);
  const bool inside = position >= 0 && position < length;  // false for NaN
  return inside ? position : 0;
}

// The rule `turned` (see kim_rotate) for integer pixels: computed in double, then truncated.
inline int32_t kim_turnedInteger(float top, float bottom, float y) {
  return krt_toInt32(double(top) * (1.0 - double(y)) + double(bottom));
}

// The target becomes the source rotated about (centreX, centreY); it must be another image. The
// rules offer
//   static constexpr bool centreInside;    a centre outside is moved into the picture first
//   static Pixel turned(float top, float bottom, float y);
// where `top` and `bottom` are the horizontal interpolations in two rows, and `bottom` is already
// multiplied by the vertical fraction y.
template <class Rules, class Pixel>
void kim_rotate(const kim_PixelImage<Pixel>& source, float angle, int32_t centreX, int32_t centreY,
                kim_PixelImage<Pixel>& target) {
  const int32_t width = source.width();
  const int32_t height = source.height();
  target.setSize(width, height);
  if (source.size() == 0) return;
  if (Rules::centreInside) {
    centreX = std::clamp(centreX, 0, width - 1);
    centreY = std::clamp(centreY, 0, height - 1);
  }
  const float cx = float(centreX);
  const float cy = float(centreY);
  const float c = float(std::cos(double(angle)));
  const float s = float(std::sin(double(angle)));
  const float offsetX = (1 - c) * cx + s * cy;
  const float offsetY = (1 - c) * cy - s * cx;
  for (int32_t y = 0; y < height; ++y) {
    const float rowX = offsetX - s * float(y);
    const float rowY = c * float(y) + offsetY;
    Pixel* out = target.row(y);
    for (int32_t x = 0; x < width; ++x) {
      const float px = kim_wrap(c * float(x) + rowX, float(width));
      const float py = kim_wrap(s * float(x) + rowY, float(height));
      const int32_t x0 = std::min(int32_t(px), width - 1);
      const int32_t y0 = std::min(int32_t(py), height - 1);
      const int32_t x1 = x0 + 1 == width ? 0 : x0 + 1;
      const int32_t y1 = y0 + 1 == height ? 0 : y0 + 1;
      const float fx = px - float(x0);
      const float fy = py - float(y0);
      const Pixel* upper = source.row(y0);
      const Pixel* lower = source.row(y1);
      out[x] = Rules::turned(float(upper[x0]) * (1 - fx) + float(upper[x1]) * fx,
                             (float(lower[x0]) * (1 - fx) + float(lower[x1]) * fx) * fy, fy);
    }
  }
}

// ---- Sampling -----------------------------------------------------------------------------------

// Samples an image bilinearly; outside it the border pixels are repeated. The rules offer
//   static Work value(Pixel pixel);    something with + and * float
//   static Pixel sampled(Work value);
template <class Rules, class Pixel>
class kim_Sampler {
 public:
  explicit kim_Sampler(const kim_PixelImage<Pixel>& source)
      : pixels_(source.data()),
        width_(source.width()),
        lastX_(source.width() - 1),
        lastY_(source.height() - 1) {}

  Pixel operator()(float px, float py) const {
    const int32_t x = index(px, lastX_);
    const int32_t y = index(py, lastY_);
    const float fx = px - float(x);
    const float fy = py - float(y);
    const Pixel* row = pixels_ + int64_t(std::clamp(y, 0, lastY_)) * width_;
    const bool oneColumn = x < 0 || x >= lastX_;
    const bool oneRow = y < 0 || y >= lastY_;
    if (!oneColumn && !oneRow) [[likely]]
      return Rules::sampled(between(row + x, fx) * (1 - fy) + between(row + width_ + x, fx) * fy);
    const int32_t column = std::clamp(x, 0, lastX_);
    if (!oneColumn) return Rules::sampled(between(row + x, fx));
    if (oneRow) return row[column];
    return Rules::sampled(Rules::value(row[column]) * (1 - fy) +
                          Rules::value(row[width_ + column]) * fy);
  }

 private:
  static auto between(const Pixel* pixel, float f) {
    return Rules::value(pixel[0]) * (1 - f) + Rules::value(pixel[1]) * f;
  }
  // The floor of the position, except that one within about 1e-5 below an integer rounds up.
  // Positions outside the image are clamped to -1 or `last`.
  static int32_t index(float position, int32_t last) {
    if (!(position > -1)) return -1;
    if (position > float(last)) return last;
    return krt_roundToInt32(float(double(position) - 0.49999));
  }

  const Pixel* pixels_;
  int32_t width_;
  int32_t lastX_;
  int32_t lastY_;
};

// The target becomes the source warped by an affine map from source to target coordinates. The
// source must be another image.
template <class Rules, class Pixel>
void kim_sampleAffine(const kim_PixelImage<Pixel>& source, const kts_Float2DAlt& alt, int32_t width,
                      int32_t height, kim_PixelImage<Pixel>& target) {
  target.setSize(width, height);
  if (source.size() == 0) return target.fill(Pixel());
  const kim_Sampler<Rules, Pixel> sample(source);
  kts_Float2DAlt back = alt;
  back.invert();
  for (int32_t y = 0; y < height; ++y) {
    kts_Float2DVec p(back.mat.xy * float(y) + back.vec.x, back.mat.yy * float(y) + back.vec.y);
    Pixel* out = target.row(y);
    for (int32_t x = 0; x < width; ++x) {
      out[x] = sample(p.x, p.y);
      p.x += back.mat.xx;
      p.y += back.mat.yx;
    }
  }
}
