/*
 * Implements the basic operations of the dense matrix: sizing, filling, conversion, transposing,
 * sums, scaling and the product with a vector. Rows are separate vectors and width() looks at the
 * first one alone, so transposed and read check with requireRectangular that the others agree.
 * Sums and differences work row by row and so follow the vector's rule that an empty row counts as
 * zero.
 */
#include "tensor/float_mat.h"

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"
#include "tensor/compact_mat.h"
#include "tensor/double_mat.h"
#include "tensor/sparse_mat.h"

KBS_CLASS(kts_FloatMat, kts_FloatVecArr);

// With height 0 the width is lost, since width() has no row to ask and gives 0.
void kts_FloatMat::setSize(int32_t width, int32_t height) {
  kts_FloatVecArr::setSize(height);
  for (kts_FloatVec& row : *this) row.setSize(width);
}

void kts_FloatMat::requireRectangular() const {
  for (const kts_FloatVec& row : *this) krt_require(row.size() == width());
}

void kts_FloatMat::fill(float value) {
  for (kts_FloatVec& row : *this) row.fill(value);
}

void kts_FloatMat::initIdentity(int32_t n) {
  setSize(n, n);
  fill(0);
  for (int32_t i = 0; i < n; ++i) (*this)[i][i] = 1;
}

kbs_Object& kts_FloatMat::copy(const kbs_Object& other) {
  if (const auto* sparse = kbs_maybe<kts_SparseMat>(&other)) {
    sparse->expand(*this);
  } else if (const auto* compact = kbs_maybe<kts_CompactMat>(&other)) {
    compact->expand(*this);
  } else if (const auto* doubles = kbs_maybe<kts_DoubleMat>(&other)) {
    // Sets only the number of rows; each row gets its width when it is copied and converted below.
    kts_FloatVecArr::setSize(doubles->size());
    for (int32_t i = 0; i < size(); ++i) (*this)[i].copy((*doubles)[i]);
  } else {
    kbs_ObjectImpl::copy(other);
  }
  return *this;
}

kts_FloatVec kts_FloatMat::column(int32_t j) const {
  kts_FloatVec result(height());
  for (int32_t i = 0; i < height(); ++i) {
    // Checked in each row, because nothing here ensures that all are as long as the first.
    krt_require(j >= 0 && j < (*this)[i].size());
    result[i] = (*this)[i][j];
  }
  return result;
}

kts_FloatMat kts_FloatMat::transposed() const {
  requireRectangular();
  // Width comes first in the constructor: a matrix of width 3 and height 2 gives one of width 2
  // and height 3.
  kts_FloatMat result(height(), width());
  for (int32_t i = 0; i < height(); ++i)
    for (int32_t j = 0; j < width(); ++j) result[j][i] = (*this)[i][j];
  return result;
}

bool kts_FloatMat::approxEqual(const kts_FloatMat& other) const {
  return kts_FloatVecArr::operator==(other);
}

void kts_FloatMat::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  // `out` is resized and written while `in` is still being read, so mapping a vector onto itself
  // needs a copy.
  if (&in == &out) return map(kts_FloatVec(in), out);
  // Rows may be shorter than the input; its surplus elements are ignored, as each product runs
  // over the row's size.
  for (const kts_FloatVec& row : *this) krt_require(row.size() <= in.size());
  out.setSize(height());
  kbs_dotProducts(height(), out.data(), [&](int32_t i) {
    return kbs_FloatPair{(*this)[i].data(), in.data(), (*this)[i].size()};
  });
}

ksm_InStream& kts_FloatMat::read(ksm_InStream& in) {
  // The peeked class id decides: on a match the base reads header and version too, else reading
  // starts at the size.
  if (kbs_ClassId::peek(in).id == descriptor().id)
    kts_FloatVecArr::read(in);
  else
    readRows(in);
  requireRectangular();
  return in;
}

kts_FloatMat operator+(const kts_FloatMat& a, const kts_FloatMat& b) {
  // `b` may have more rows than `a`; the surplus is ignored and the result has the height of `a`.
  krt_require(b.height() >= a.height());
  kts_FloatMat sum = a;
  for (int32_t i = 0; i < a.height(); ++i) sum[i] += b[i];
  return sum;
}

kts_FloatMat operator-(const kts_FloatMat& a, const kts_FloatMat& b) {
  krt_require(b.height() >= a.height());
  kts_FloatMat difference = a;
  for (int32_t i = 0; i < a.height(); ++i) difference[i] -= b[i];
  return difference;
}

kts_FloatMat operator*(const kts_FloatMat& a, float factor) {
  kts_FloatMat product = a;
  for (kts_FloatVec& row : product) row *= factor;
  return product;
}

kts_FloatVec operator*(const kts_FloatMat& a, const kts_FloatVec& x) { return a.map(x); }
