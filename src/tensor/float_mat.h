// The dense float matrix. Rows are vectors of equal size, element (i, j) is m[i][j]; as a vector
// map it gives the product with a vector. Operands must be as large as the operation needs, else
// it is fatal.
#pragma once

#include "tensor/float_vec_arr.h"

class kts_FloatMat : public kbs_ObjectImpl<kts_FloatMat, kts_FloatVecArr> {
 public:
  kts_FloatMat() = default;
  kts_FloatMat(int32_t width, int32_t height) { setSize(width, height); }

  int32_t width() const { return size() > 0 ? (*this)[0].size() : 0; }
  int32_t height() const { return size(); }
  void setSize(int32_t width, int32_t height);
  void fill(float value);
  void initIdentity(int32_t n);

  kbs_Object& copy(const kbs_Object& other) override;  // converts sparse, quantised and double ones

  kts_FloatVec column(int32_t j) const;
  kts_FloatMat transposed() const;
  bool approxEqual(const kts_FloatMat& other) const;

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;

  // `ok`, which may be null, tells whether the matrix was regular. A singular one gives a partly
  // reduced result; invert then changes nothing.
  kts_FloatMat inverse(bool* ok = nullptr) const;
  void invert(bool* ok = nullptr);
  kts_FloatVec solve(const kts_FloatVec& b, bool* ok = nullptr) const;  // x with this * x = b

  // The lower triangular factor L of a symmetric positive definite matrix L * transposed L, and
  // the inverses of triangular matrices. cholesky and upperInverse only ever clear `ok`, so that
  // one flag can go through several calls; lowerInverse sets it either way.
  kts_FloatMat cholesky(bool* ok) const;
  kts_FloatMat lowerInverse(bool* ok) const;
  kts_FloatMat upperInverse(bool* ok) const;

  // One reflection that makes the column zero below the row. Leaves the scaled reflection vector in
  // `u` (one column) and the row that was multiplied with it in `w`; a column that is zero from the
  // row on leaves all as it was.
  void householder(int32_t column, int32_t row, kts_FloatMat& u, kts_FloatMat& w);
  kts_FloatVec backSubstitute(const kts_FloatVec& b) const;  // x with this upper triangle * x = b

  ksm_InStream& read(ksm_InStream& in) override;  // also takes the rows without header and version

  void requireRectangular() const;  // fatal when rows differ in size

 private:
  void requireSquare() const;
};

kts_FloatMat operator+(const kts_FloatMat& a, const kts_FloatMat& b);
kts_FloatMat operator-(const kts_FloatMat& a, const kts_FloatMat& b);
kts_FloatMat operator*(const kts_FloatMat& a, float factor);
kts_FloatVec operator*(const kts_FloatMat& a, const kts_FloatVec& x);
kts_FloatMat operator*(const kts_FloatMat& a, const kts_FloatMat& b);
