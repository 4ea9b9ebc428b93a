// Gauss-Jordan elimination with full pivoting: n rounds, each of which takes the largest element
// among the rows and columns that had no pivot yet, moves it to the diagonal by exchanging rows,
// scales its row to 1 and clears its column in all other rows. What is done to the rows is done to
// the right-hand side too, which so becomes the solution.
#include <cmath>

#include "kernel/basic/int_arr.h"
#include "tensor/float_mat.h"

namespace {

struct Pivot {
  int32_t row = 0;
  int32_t column = 0;
  float size = 0;
};

Pivot findPivot(const kts_FloatMat& work, int32_t n, const kbs_IntArr& done) {
  Pivot best;
  for (int32_t i = 0; i < n; ++i) {
    if (done[i]) continue;
    for (int32_t j = 0; j < n; ++j)
      if (!done[j] && std::fabs(work[i][j]) > best.size) best = {i, j, std::fabs(work[i][j])};
  }
  return best;
}

void subtract(const kts_FloatVec& row, float factor, kts_FloatVec& from) {
  const float* source = row.data();
  float* target = from.data();
  for (int32_t i = 0; i < row.size(); ++i) target[i] -= source[i] * factor;
}

// `right` has a row for each of the n rows; false when the matrix is singular.
bool eliminate(kts_FloatMat work, int32_t n, kts_FloatMat& right) {
  kbs_IntArr done(n);
  for (int32_t round = 0; round < n; ++round) {
    const Pivot pivot = findPivot(work, n, done);
    if (pivot.size == 0) return false;
    const int32_t c = pivot.column;
    done[c] = 1;
    if (pivot.row != c) {
      std::swap(work[pivot.row], work[c]);
      std::swap(right[pivot.row], right[c]);
    }
    const float factor = 1 / work[c][c];
    work[c] *= factor;
    right[c] *= factor;
    for (int32_t i = 0; i < n; ++i) {
      if (i == c) continue;
      const float multiple = work[i][c];
      subtract(work[c], multiple, work[i]);
      subtract(right[c], multiple, right[i]);
    }
  }
  return true;
}

}  // namespace

kts_FloatMat kts_FloatMat::inverse(bool* ok) const {
  requireRectangular();
  krt_require(height() >= width());
  kts_FloatMat result;
  result.initIdentity(width());
  const bool regular = eliminate(*this, width(), result);
  if (ok) *ok = regular;
  return result;
}

void kts_FloatMat::invert(bool* ok) {
  bool regular;
  kts_FloatMat result = inverse(&regular);
  if (regular) *this = std::move(result);
  if (ok) *ok = regular;
}

kts_FloatVec kts_FloatMat::solve(const kts_FloatVec& b, bool* ok) const {
  requireRectangular();
  krt_require(height() >= width() && b.size() >= width());
  kts_FloatMat right(1, width());
  for (int32_t i = 0; i < width(); ++i) right[i][0] = b[i];
  const bool regular = eliminate(*this, width(), right);
  if (ok) *ok = regular;
  kts_FloatVec x = b;
  for (int32_t i = 0; i < width(); ++i) x[i] = right[i][0];
  return x;
}
