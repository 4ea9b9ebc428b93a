// Householder reflections make the matrix tridiagonal, shifted QR steps in double precision find
// its eigenvalues, inverse iteration (a file of its own) finds their vectors, and the reflections
// turn these back.
#include "tensor/symmetric_eigen.h"

#include <cmath>
#include <vector>

#include "kernel/basic/dot_product.h"
#include "tensor/inverse_iteration.h"

namespace {
void requireSize(const kts_FloatMat& m, int32_t width, int32_t height) {
  krt_require(m.height() == height);
  for (const kts_FloatVec& row : m) krt_require(row.size() == width);
}

// The eigenvalue of the last 2 x 2 block that is nearer to its last element.
double shiftOf(double a, double b, double off) {
  const double mean = (a + b) * 0.5;
  const double root = std::sqrt((a - b) * (a - b) * 0.25 + off * off);
  return mean <= b ? mean + root : mean - root;
}

// Column i of Q and R of a tridiagonal matrix; all other elements are 0.
struct QrColumn {
  double qAbove = 0, q = 0, qBelow = 0;   // rows i - 1, i, i + 1
  double rAbove2 = 0, rAbove = 0, r = 0;  // rows i - 2, i - 1, i
};

// One step on the leading m x m block with diagonal a and off-diagonals b[1] to b[m - 1]:
// T - shift = Q * R by Gram-Schmidt, then T = R * Q + shift.
void qrStep(std::vector<double>& a, std::vector<double>& b, int32_t m,
            std::vector<QrColumn>& work) {
  const double shift = shiftOf(a[m - 2], a[m - 1], b[m - 1]);
  // Two zero columns stand before the first.
  QrColumn* columns = work.data() + 2;
  columns[m] = QrColumn();
  for (int32_t i = 0; i < m; ++i) {
    const QrColumn& before2 = columns[i - 2];
    const QrColumn& before = columns[i - 1];
    QrColumn& c = columns[i];
    const double x = b[i];
    const double y = a[i] - shift;
    const double z = b[i + 1];
    c.rAbove2 = before2.qBelow * x;
    c.rAbove = before.q * x + before.qBelow * y;
    const double t = z * z + x * x + y * y - c.rAbove2 * c.rAbove2 - c.rAbove * c.rAbove;
    c.r = t > 0 ? std::sqrt(t) : 0;
    const double scale = c.r > 0 ? 1 / c.r : 0;
    c.qAbove = (x - c.rAbove2 * before2.qBelow - c.rAbove * before.q) * scale;
    c.q = (y - c.rAbove * before.qBelow) * scale;
    c.qBelow = z * scale;
  }
  for (int32_t i = 1; i < m; ++i) {
    const QrColumn& before = columns[i - 1];
    const QrColumn& c = columns[i];
    a[i - 1] = c.rAbove * before.qBelow + before.q * before.r + shift;
    b[i] = c.rAbove * c.q + c.qAbove * before.r + columns[i + 1].rAbove2 * c.qBelow;
  }
  a[m - 1] = columns[m - 1].q * columns[m - 1].r + shift;
}
}  // namespace

void kst_tridiagonalize(kts_FloatMat& a, kts_FloatMat* q) {
  const int32_t n = a.width();
  requireSize(a, n, n);
  if (q) q->initIdentity(n);
  kts_FloatVec u(n);
  kts_FloatVec p(n);
  for (int32_t last = n - 1; last >= 1; --last) {
    // The reflection that leaves of row `last` only the element beside the diagonal.
    for (int32_t k = 0; k < last; ++k) u[k] = a[last][k];
    u[last] = 0;
    const float square = kbs_dotProductFloat(u.data(), u.data(), last);
    const float f = u[last - 1];
    const float alpha = float(std::sqrt(double(square)) * (f > 0 ? 1 : -1));
    u[last - 1] = f + alpha;
    const float h = (square + (f + f) * alpha + alpha * alpha) * 0.5f;
    const float h1 = h == 0 ? 0 : float(1 / double(h));
    const double h2 = h1 * 0.5;

    for (int32_t j = 0; j <= last; ++j)
      p[j] = h1 * kbs_dotProductFloat(a[j].data(), u.data(), last);
    const float k = float(h2 * kbs_dotProductFloat(p.data(), u.data(), last + 1));
    for (int32_t j = 0; j < last; ++j) p[j] -= k * u[j];
    for (int32_t j = 0; j < last; ++j) {
      float* row = a[j].data();
      for (int32_t i = 0; i < last; ++i) row[i] -= u[i] * p[j] + p[i] * u[j];
    }
    const float g = u[last - 1] * p[last];
    a[last][last - 1] -= g;
    a[last - 1][last] -= g;
    for (int32_t i = last - 2; i >= 0; --i) a[last][i] = a[i][last] = 0;

    if (!q) continue;
    for (kts_FloatVec& row : *q) {
      const float t = h1 * kbs_dotProductFloat(row.data(), u.data(), last);
      for (int32_t i = 0; i < last; ++i) row[i] -= u[i] * t;
    }
  }
}

void kst_tridiagEigenvalues(const kts_FloatMat& t, kts_FloatVec& eigenvalues) {
  const int32_t n = t.width();
  requireSize(t, n, n);
  std::vector<double> a(n);
  std::vector<double> b(n + 1);
  for (int32_t k = 0; k < n; ++k) {
    a[k] = t[k][k];
    if (k > 0) b[k] = t[k - 1][k];
  }
  std::vector<QrColumn> work(n + 3);
  int32_t m = n;  // what lies behind is found
  for (int64_t steps = 0; m > 1 && steps <= 30 * int64_t(n); ++steps) {
    qrStep(a, b, m, work);
    while (m > 1 && b[m - 1] * b[m - 1] < (a[m - 1] * a[m - 1] + a[m - 2] * a[m - 2]) * 1e-8)
      b[--m] = 0;
  }
  eigenvalues.setSize(n);
  for (int32_t k = 0; k < n; ++k) eigenvalues[k] = float(a[k]);
}

void kst_symEigen(kts_FloatMat& a, kts_FloatVec& eigenvalues, kts_FloatMat& w, int32_t first,
                  int32_t count, int32_t zeroCount) {
  const int32_t n = a.width();
  const bool all = count == -1 && first == 0;
  first = std::clamp(first, 0, n);
  count = count < 0 ? n - first : std::min(count, n - first);

  kts_FloatMat q;
  kst_tridiagonalize(a, &q);
  kst_tridiagEigenvalues(a, eigenvalues);
  for (float& value : eigenvalues) value = value > 0 ? value : 0;
  eigenvalues.sort(eigenvalues, kbs_DESCENDING);
  for (int32_t i = std::max(n - std::max(zeroCount, 0), 0); i < n; ++i) eigenvalues[i] = 0;
  for (int32_t i = 0; i < count; ++i) eigenvalues[i] = eigenvalues[i + first];
  eigenvalues.setExactSize(false);
  eigenvalues.resize(count);

  if (n < 2) {  // nothing to search for
    w.setSize(n, count);
    w.fill(1);
    return;
  }
  eigenvalues = all ? kst_inverseIterationAll(a, eigenvalues, w)
                    : kst_inverseIterationRange(a, eigenvalues, w);
  for (kts_FloatVec& row : w) row = q * row;
}

void kst_svd(const kts_FloatMat& x, kts_FloatMat& u, kts_FloatVec& sigma, kts_FloatMat& w) {
  const int32_t n = x.width();
  const int32_t m = x.height();
  requireSize(x, n, m);
  kts_FloatMat gram(n, n);
  gram.fill(0);
  for (const kts_FloatVec& row : x)
    for (int32_t j = 0; j < n; ++j)
      for (int32_t k = 0; k <= j; ++k) gram[j][k] += row[k] * row[j];
  for (int32_t j = 0; j < n; ++j)
    for (int32_t k = 0; k < j; ++k) gram[k][j] = gram[j][k];

  kst_symEigen(gram, sigma, w, 0, -1, std::max(n - m, 0));
  kts_FloatVec scale(n);
  for (int32_t i = 0; i < n; ++i) {
    sigma[i] = std::sqrt(std::max(0.0f, sigma[i]));
    scale[i] = sigma[i] > 1e-10 ? 1 / sigma[i] : 0;
  }
  kts_FloatMat left(n, m);  // u may be x
  for (int32_t i = 0; i < m; ++i)
    for (int32_t j = 0; j < n; ++j)
      left[i][j] = kbs_dotProductFloat(x[i].data(), w[j].data(), n) * scale[j];
  u = left;
  for (int32_t i = 0; i < n; ++i)
    for (int32_t j = 0; j < i; ++j) std::swap(w[i][j], w[j][i]);
}
