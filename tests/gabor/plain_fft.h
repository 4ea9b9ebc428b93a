// The transform as a textbook writes it, one point after the other: what kgc_Fft2D must give bit
// for bit, and the yardstick of its speed.
#pragma once

#include <cmath>
#include <utility>
#include <vector>

#include "image/complex_image.h"

// Works on squares of n by n points, where n is a power of two. The zero frequency is moved to the
// middle in the stage m == n, which begins at 8, so n must be at least 8.
class PlainFft {
 public:
  explicit PlainFft(int n) : n_(n), twiddles_(n / 2), bitReversed_(n), transposed_(size_t(n) * n) {
    const float step = 3.1415927f / float(n / 2);
    for (int m = 0; m < n / 2; ++m) {
      // The angle is rounded to single precision before the cosine is taken in double; another
      // order would change the last bits.
      const float angle = float(m) * step;
      twiddles_[m] = {float(std::cos(double(angle))), float(std::sin(double(angle)))};
    }
    // Each bit of i adds its mirror image: for n = 8, 3 becomes 4 + 2 = 6.
    for (int i = 0; i < n; ++i)
      for (int bit = 1; bit < n; bit *= 2)
        if (i & bit) bitReversed_[i] += n / 2 / bit;
  }

  // Two passes, each of which transposes, so the result lies as the input did. Only the forward
  // way is scaled, by 1 / n², and there and back gives the input again. The buffer between them
  // belongs to the object, so one object serves one call at a time.
  void transform(const kbs_Complex* in, kbs_Complex* out, bool inverse) {
    const float scale = inverse ? 1 : 1.0f / float(n_ * n_);
    pass(in, transposed_.data(), inverse, scale);
    pass(transposed_.data(), out, inverse, 1);
  }

 private:
  // Column j becomes row j.
  void pass(const kbs_Complex* in, kbs_Complex* out, bool inverse, float scale) {
    for (int j = 0; j < n_; ++j) {
      kbs_Complex* row = out + size_t(j) * n_;
      for (int i = 0; i < n_; ++i) {
        // The inverse takes a spectrum with its zero frequency in the middle, so reading starts at
        // n / 2.
        const kbs_Complex& value = in[size_t(inverse ? (i + n_ / 2) % n_ : i) * n_ + j];
        row[bitReversed_[i]] = {value.re * scale, value.im * scale};
      }
      butterflies(row, inverse);
    }
  }

  void butterflies(kbs_Complex* x, bool inverse) const {
    // The first two stages in one, since their factors are only 1 and -i. For the inverse, i takes
    // the place of -i, which just swaps two results.
    for (int i = 0; i < n_; i += 4) {
      const kbs_Complex s0(x[i].re + x[i + 1].re, x[i].im + x[i + 1].im);
      const kbs_Complex d0(x[i].re - x[i + 1].re, x[i].im - x[i + 1].im);
      const kbs_Complex s1(x[i + 2].re + x[i + 3].re, x[i + 2].im + x[i + 3].im);
      const kbs_Complex d1(x[i + 2].re - x[i + 3].re, x[i + 2].im - x[i + 3].im);
      x[i] = {s0.re + s1.re, s0.im + s1.im};
      x[i + 1] = {d0.re + d1.im, d0.im - d1.re};
      x[i + 2] = {s0.re - s1.re, s0.im - s1.im};
      x[i + 3] = {d0.re - d1.im, d0.im + d1.re};
      if (inverse) std::swap(x[i + 1], x[i + 3]);
    }
    for (int m = 8; m <= n_; m *= 2) {
      const int h = m / 2;
      for (int k = 0; k < h; ++k) {
        // The table is made for n, so shorter blocks take every (n / m)th entry: for n = 16, m = 8
        // and k = 1, entry 2, an eighth of a turn.
        const kbs_Complex& entry = twiddles_[k * (n_ / m)];
        const kbs_Complex w(entry.re, inverse ? entry.im : -entry.im);
        for (int i = k; i < n_; i += m) {
          const kbs_Complex a = x[i];
          const kbs_Complex b = x[i + h];
          const kbs_Complex t(w.re * b.re - w.im * b.im, w.re * b.im + w.im * b.re);
          x[i] = {a.re + t.re, a.im + t.im};
          x[i + h] = {a.re - t.re, a.im - t.im};
          // Swapping the halves in the last stage brings frequency 0 to index n / 2.
          if (m == n_ && !inverse) std::swap(x[i], x[i + h]);
        }
      }
    }
  }

  int n_;
  std::vector<kbs_Complex> twiddles_;
  std::vector<int> bitReversed_;
  std::vector<kbs_Complex> transposed_;
};
