// Decompositions for the square-root forms of the filters. Every sum runs in single precision in
// the order of its loop.
#include <cmath>

#include "kernel/basic/dot_product.h"
#include "tensor/float_mat.h"

static bool tooSmall(float diagonal) { return std::fabs(diagonal) < 1e-8f; }

void kts_FloatMat::requireSquare() const {
  requireRectangular();
  krt_require(width() == height());
}

// Builds, column by column, a lower triangular l with l * transposed l equal to this matrix,
// reading only elements on and above the diagonal. Rows 4, 2 and 2, 5 give rows 2, 0 and 1, 2.
// Rows beyond the width are ignored and stay 0.
kts_FloatMat kts_FloatMat::cholesky(bool* ok) const {
  requireRectangular();
  krt_require(height() >= width());
  const kts_FloatMat& a = *this;
  kts_FloatMat l(width(), height());
  l.fill(0);
  bool good = true;
  for (int32_t i = 0; i < width(); ++i) {
    for (int32_t j = i; j < width(); ++j) {
      float sum = a[i][j];
      for (int32_t k = i - 1; k >= 0; --k) sum -= l[i][k] * l[j][k];
      if (j == i) {
        // The loop goes on after a bad pivot and may spread NaN, so the result counts only if good
        // stays true.
        if (sum <= 0) good = false;
        l[i][i] = std::sqrt(sum);
      } else {
        if (tooSmall(l[i][i])) good = false;
        l[j][i] = sum / l[i][i];
      }
    }
  }
  // Only cleared, never set: the caller starts it as true and can share it between calls.
  // lowerInverse writes it both ways.
  if (ok && !good) *ok = false;
  return l;
}

kts_FloatMat kts_FloatMat::lowerInverse(bool* ok) const {
  requireSquare();
  const kts_FloatMat& l = *this;
  kts_FloatMat x(width(), height());
  x.fill(0);
  bool good = true;
  for (int32_t i = 0; i < height(); ++i) {
    if (tooSmall(l[i][i])) good = false;
    x[i][i] = 1 / l[i][i];
    for (int32_t j = i - 1; j >= 0; --j) {
      float sum = 0;
      // The rows of x above i are finished by now. For l with rows 2, 0 and 1, 4: x[1][0] = -(1 *
      // 0.5) * 0.25 = -0.125.
      for (int32_t k = j; k < i; ++k) sum -= l[i][k] * x[k][j];
      x[i][j] = sum * x[i][i];
    }
  }
  if (ok) *ok = good;
  return x;
}

kts_FloatMat kts_FloatMat::upperInverse(bool* ok) const {
  requireSquare();
  const kts_FloatMat& u = *this;
  kts_FloatMat x(width(), height());
  x.fill(0);
  bool good = true;
  // From the last row up, because row i needs the rows of x below it.
  for (int32_t i = height() - 1; i >= 0; --i) {
    if (tooSmall(u[i][i])) good = false;
    x[i][i] = 1 / u[i][i];
    for (int32_t j = i + 1; j < width(); ++j) {
      float sum = 0;
      for (int32_t k = j; k > i; --k) sum -= u[i][k] * x[k][j];
      x[i][j] = sum * x[i][i];
    }
  }
  if (ok && !good) *ok = false;
  return x;
}

// With y the part of the column from the row on, lengthened at its head, the matrix becomes
// (1 - y * transposed y / h) * matrix, where h = |y|^2 / 2.
void kts_FloatMat::householder(int32_t column, int32_t row, kts_FloatMat& u, kts_FloatMat& w) {
  requireRectangular();
  krt_require(row >= 0 && row <= height() && column >= 0 && column < width());
  kts_FloatMat& a = *this;
  float size = 0;
  float squares = 0;
  for (int32_t i = row; i < height(); ++i) {
    size += std::fabs(a[i][column]);
    squares += a[i][column] * a[i][column];
  }
  // Leaves u and w as they were. This also ends the case row == height() before u[row] is reached.
  if (size == 0) return;
  const float length = std::sqrt(squares);
  u.setSize(1, height());
  u.fill(0);
  for (int32_t i = row; i < height(); ++i) u[i][0] = a[i][column];
  // Taking the sign of the element avoids cancellation. A column 3, 4 has length 5, so y = 8, 4
  // and h = 40, and the column becomes -5, 0.
  u[row][0] += a[row][column] > 0 ? length : -length;
  const kts_FloatVec y = u.column(0);
  const float h = 0.5f * kbs_dotProductFloat(y.data(), y.data(), y.size());
  w.setSize(width(), 1);
  w.fill(0);
  for (int32_t i = 0; i < height(); ++i)
    for (int32_t j = 0; j < width(); ++j) w[0][j] += y[i] * a[i][j];
  for (int32_t i = row; i < height(); ++i) u[i][0] /= h;
  for (int32_t i = 0; i < height(); ++i)
    for (int32_t j = 0; j < width(); ++j) a[i][j] -= w[0][j] * u[i][0];
}

kts_FloatVec kts_FloatMat::backSubstitute(const kts_FloatVec& b) const {
  requireSquare();
  krt_require(b.size() >= height());
  kts_FloatVec x(height());
  // Upward, since x[i] needs the later elements. Rows 2, 1 and 0, 4 with b = 4, 8 give x[1] = 2,
  // then x[0] = (4 - 2) / 2 = 1.
  for (int32_t i = height() - 1; i >= 0; --i) {
    float sum = b[i];
    for (int32_t k = i + 1; k < width(); ++k) sum -= (*this)[i][k] * x[k];
    x[i] = sum / (*this)[i][i];
  }
  return x;
}
