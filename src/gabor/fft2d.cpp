// The transform of the columns, then that of the rows, each by decimation in time: the points of a
// column are taken in bit-reversed order, so that neighbours can be joined to transforms of 2, 4, 8
// and in the end n points. A "join" is a radix-2 butterfly stage. It makes two transforms E and O
// of h points into one of 2h:
//
//   x[k] = E[k] + w O[k],   x[k + h] = E[k] - w O[k],   w = exp(-+ 2 pi i k / 2h)
//
// Exchanging the two halves of the last result, or of the first input, brings the zero frequency to
// the middle.
//
// Several columns are transformed side by side, one in each lane of a vector, and are stored as
// rows. So the same code does the second pass, which also undoes the transposition. Two joins are
// done at a time while the values are in registers. Each lane computes exactly what a loop over one
// column would.
#include "gabor/fft2d.h"

#include <bit>
#include <cmath>

#include "kernel/runtime/wide.h"

namespace {

// In Pairs each double stands for one complex float, so that shuffles move it as a whole.
using Floats4 = krt_Vector<float, 4>;
using Floats8 = krt_Vector<float, 8>;
using Pairs2 = krt_Vector<double, 2>;
using Pairs4 = krt_Vector<double, 4>;

// One point of as many columns as there are lanes.
template <class Floats>
struct alignas(2 * sizeof(Floats)) Point {
  static constexpr int32_t lanes = sizeof(Floats) / sizeof(float);
  Floats re;
  Floats im;
};

KRT_INLINE void loadPoint(const kbs_Complex* in, Point<Floats4>& point) {
  const auto a = krt_load<Floats4>(in);
  const auto b = krt_load<Floats4>(in + 2);
  point.re = __builtin_shufflevector(a, b, 0, 2, 4, 6);
  point.im = __builtin_shufflevector(a, b, 1, 3, 5, 7);
}
// The lanes get columns 0 1 4 5 2 3 6 7, which takes one shuffle instruction. storeRows undoes it.
KRT_INLINE void loadPoint(const kbs_Complex* in, Point<Floats8>& point) {
  const auto a = krt_load<Floats8>(in);
  const auto b = krt_load<Floats8>(in + 4);
  point.re = __builtin_shufflevector(a, b, 0, 2, 8, 10, 4, 6, 12, 14);
  point.im = __builtin_shufflevector(a, b, 1, 3, 9, 11, 5, 7, 13, 15);
}

// Each column becomes a row.
KRT_INLINE void storeRows(const Point<Floats4>* x, int64_t n, kbs_Complex* out) {
  for (int64_t i = 0; i < n; i += 2, out += 2) {
    const Point<Floats4>& a = x[i];
    const Point<Floats4>& b = x[i + 1];
    const Pairs2 a01 = Pairs2(__builtin_shufflevector(a.re, a.im, 0, 4, 1, 5));
    const Pairs2 a23 = Pairs2(__builtin_shufflevector(a.re, a.im, 2, 6, 3, 7));
    const Pairs2 b01 = Pairs2(__builtin_shufflevector(b.re, b.im, 0, 4, 1, 5));
    const Pairs2 b23 = Pairs2(__builtin_shufflevector(b.re, b.im, 2, 6, 3, 7));
    krt_store(out, __builtin_shufflevector(a01, b01, 0, 2));
    krt_store(out + n, __builtin_shufflevector(a01, b01, 1, 3));
    krt_store(out + 2 * n, __builtin_shufflevector(a23, b23, 0, 2));
    krt_store(out + 3 * n, __builtin_shufflevector(a23, b23, 1, 3));
  }
}

KRT_INLINE void storeFourRows(const Pairs4* x, int64_t n, kbs_Complex* out) {
  const Pairs4 even01 = __builtin_shufflevector(x[0], x[1], 0, 4, 2, 6);
  const Pairs4 odd01 = __builtin_shufflevector(x[0], x[1], 1, 5, 3, 7);
  const Pairs4 even23 = __builtin_shufflevector(x[2], x[3], 0, 4, 2, 6);
  const Pairs4 odd23 = __builtin_shufflevector(x[2], x[3], 1, 5, 3, 7);
  krt_store(out, __builtin_shufflevector(even01, even23, 0, 1, 4, 5));
  krt_store(out + n, __builtin_shufflevector(odd01, odd23, 0, 1, 4, 5));
  krt_store(out + 2 * n, __builtin_shufflevector(even01, even23, 2, 3, 6, 7));
  krt_store(out + 3 * n, __builtin_shufflevector(odd01, odd23, 2, 3, 6, 7));
}
KRT_INLINE void storeRows(const Point<Floats8>* x, int64_t n, kbs_Complex* out) {
  for (int64_t i = 0; i < n; i += 4, out += 4) {
    Pairs4 low[4];
    Pairs4 high[4];
    for (int j = 0; j < 4; ++j) {
      const Point<Floats8>& p = x[i + j];
      low[j] = Pairs4(__builtin_shufflevector(p.re, p.im, 0, 8, 1, 9, 4, 12, 5, 13));
      high[j] = Pairs4(__builtin_shufflevector(p.re, p.im, 2, 10, 3, 11, 6, 14, 7, 15));
    }
    storeFourRows(low, n, out);
    storeFourRows(high, n, out + 4 * n);
  }
}

struct Tables {
  const kbs_Complex* twiddles;
  const int32_t* bitReversed;
  int32_t n;
};

// One butterfly: a and b become a + w b and a - w b. The forward transform conjugates w.
template <bool inverse, class Point>
KRT_INLINE void join(Point& a, Point& b, const kbs_Complex& w) {
  const auto re = inverse ? w.re * b.re - w.im * b.im : w.re * b.re + w.im * b.im;
  const auto im = inverse ? w.re * b.im + w.im * b.re : w.re * b.im - w.im * b.re;
  b.re = a.re - re;
  b.im = a.im - im;
  a.re += re;
  a.im += im;
}

// The first two joins need no products. `x` receives four neighbours.
template <bool inverse, class Point>
KRT_INLINE void joinFour(const Point& x0, const Point& x1, const Point& x2, const Point& x3,
                         Point* x) {
  const Point s0 = {x0.re + x1.re, x0.im + x1.im};
  const Point d0 = {x0.re - x1.re, x0.im - x1.im};
  const Point s1 = {x2.re + x3.re, x2.im + x3.im};
  const Point d1 = {x2.re - x3.re, x2.im - x3.im};
  x[0] = {s0.re + s1.re, s0.im + s1.im};
  x[2] = {s0.re - s1.re, s0.im - s1.im};
  x[inverse ? 3 : 1] = {d0.re + d1.im, d0.im - d1.re};
  x[inverse ? 1 : 3] = {d0.re - d1.im, d0.im + d1.re};
}

template <bool inverse, class Point>
KRT_INLINE void loadColumns(const kbs_Complex* in, const Tables& tables, float factor, Point* x) {
  const int32_t n = tables.n;
  const auto source = [&](int32_t i) KRT_INLINE_LAMBDA {
    const int32_t row = tables.bitReversed[i];
    return in + int64_t(inverse ? row ^ (n / 2) : row) * n;
  };
  for (int32_t i = 0; i < n; i += 4) {
    Point point[4];
    for (int32_t j = 0; j < 4; ++j) {
      loadPoint(source(i + j), point[j]);
      point[j].re *= factor;
      point[j].im *= factor;
    }
    joinFour<inverse>(point[0], point[1], point[2], point[3], x + i);
  }
}

// Joins transforms of h points to one of 4h, in place. The last join of a forward transform also
// swaps the two halves of the result, which centres the zero frequency.
template <bool inverse, class Point>
KRT_INLINE void joinTwice(Point* x, const Tables& tables, int32_t h) {
  const int32_t n = tables.n;
  const int32_t step = n / (4 * h);
  const bool exchange = !inverse && step == 1;
  const int32_t upper = exchange ? 2 * h : 0;
  const int32_t lower = 2 * h - upper;
  for (int32_t start = 0; start < n; start += 4 * h) {
    for (int32_t k = 0; k < h; ++k) {
      const kbs_Complex* w = tables.twiddles + k * step;
      const kbs_Complex& first = tables.twiddles[2 * k * step];
      Point* point = x + start + k;
      Point a = point[0];
      Point b = point[h];
      Point c = point[2 * h];
      Point d = point[3 * h];
      join<inverse>(a, b, first);
      join<inverse>(c, d, first);
      join<inverse>(a, c, w[0]);
      join<inverse>(b, d, w[h * step]);
      point[upper] = a;
      point[upper + h] = b;
      point[lower] = c;
      point[lower + h] = d;
    }
  }
}

// Joins transforms of 4 points to those of 8.
template <bool inverse, class Point>
KRT_INLINE void joinOnce(Point* x, const Tables& tables) {
  const int32_t n = tables.n;
  const int32_t upper = !inverse && n == 8 ? 4 : 0;
  for (int32_t start = 0; start < n; start += 8) {
    for (int32_t k = 0; k < 4; ++k) {
      Point a = x[start + k];
      Point b = x[start + k + 4];
      join<inverse>(a, b, tables.twiddles[k * (n / 8)]);
      x[start + k + upper] = a;
      x[start + k + 4 - upper] = b;
    }
  }
}

template <bool inverse, class Point>
KRT_INLINE void transformColumns(const kbs_Complex* in, const Tables& tables, float factor,
                                 Point* x, kbs_Complex* out) {
  const int32_t n = tables.n;
  for (int32_t column = 0; column < n; column += Point::lanes) {
    loadColumns<inverse>(in + column, tables, factor, x);
    int32_t h = 4;
    if (std::countr_zero(uint32_t(n)) % 2 == 1) {
      joinOnce<inverse>(x, tables);
      h = 8;
    }
    for (; h < n; h *= 4) joinTwice<inverse>(x, tables, h);
    storeRows(x, n, out + int64_t(column) * n);
  }
}

void transformAll(const kbs_Complex* in, const Tables& tables, bool inverse, float factor,
                  void* work, kbs_Complex* out) {
  krt_wide([=]<class L>(L) {
    auto* x = static_cast<Point<typename L::Floats>*>(work);
    if (inverse)
      transformColumns<true>(in, tables, factor, x, out);
    else
      transformColumns<false>(in, tables, factor, x, out);
  });
}

// Arrays that vectors are read from begin at a cache line.
constexpr int32_t lineLength = 64 / sizeof(kbs_Complex);

kbs_Complex* aligned(kbs_ComplexArr& arr) {
  const uintptr_t start = reinterpret_cast<uintptr_t>(arr.data());
  return arr.data() + (-start % 64) / sizeof(kbs_Complex);
}

}  // namespace

void kgc_Fft2D::initTables(int32_t side) {
  krt_require(side >= 8 && std::has_single_bit(uint32_t(side)));
  const int32_t count = kim_pixelCount(side, side, sizeof(kbs_Complex));
  size_ = 0;
  twiddleArr_.setSize(side / 2);
  const float step = 3.1415927f / float(side / 2);
  for (int32_t m = 0; m < side / 2; ++m) {
    const double angle = double(float(m) * step);
    twiddleArr_[m] = kbs_Complex(float(std::cos(angle)), float(std::sin(angle)));
  }
  bitRevArr_.setSize(side);
  bitRevArr_[0] = 0;
  for (int32_t i = 1; i < side; ++i) bitRevArr_[i] = bitRevArr_[i / 2] / 2 + (i % 2) * (side / 2);
  transposeArr_.setSize(count + lineLength);
  columnArr_.setSize(lineLength * (side + 1));
  size_ = side;
}

void kgc_Fft2D::transform(const kim_Image& source, kim_Image& target, bool inverse) {
  const int32_t n = source.width();
  krt_require(n > 0 && source.height() == n);
  krt_require(target.type() >= kim_BYTE_IMAGE && target.type() <= kim_ABS_PHASE_IMAGE);
  if (n != size_) initTables(n);
  const Tables tables = {twiddleArr_.data(), bitRevArr_.data(), n};
  kbs_Complex* work = aligned(columnArr_);
  kbs_Complex* transposed = aligned(transposeArr_);

  const bool complexSource = source.type() == kim_COMPLEX_IMAGE;
  if (!complexSource) workImage_.assign(source);
  const kim_PixelImage<kbs_Complex>& in =
      complexSource ? kim_pixels<kbs_Complex>(source) : workImage_;
  const float factor = inverse ? 1 : 1.0f / float(n * n);
  transformAll(in.data(), tables, inverse, factor, work, transposed);

  // The source is no longer needed; the target may be the same.
  const bool complexTarget = target.type() == kim_COMPLEX_IMAGE;
  target.setSize(n, n);
  if (!complexTarget) workImage_.setSize(n, n);
  kim_PixelImage<kbs_Complex>& out = complexTarget ? kim_pixels<kbs_Complex>(target) : workImage_;
  transformAll(transposed, tables, inverse, 1, work, out.data());

  if (target.type() == kim_BYTE_IMAGE) {
    uint8_t* bytes = kim_pixels<uint8_t>(target).data();
    for (int32_t i = 0; i < out.size(); ++i)
      bytes[i] = uint8_t(krt_toInt32(double(out.data()[i].abs()) + 0.5));
  } else if (!complexTarget) {
    target.assign(workImage_);
  }
}
