// Eigenvalues and eigenvectors of symmetric matrices without negative eigenvalues, and the singular
// value decomposition that rests on them. The same input always gives the same output.
#pragma once

#include "tensor/float_mat.h"

// x = u * diag(sigma) * transposed w, with the singular values in decreasing order and the singular
// vectors as columns. A singular value of (nearly) 0 leaves a zero column in u.
void kst_svd(const kts_FloatMat& x, kts_FloatMat& u, kts_FloatVec& sigma, kts_FloatMat& w);

// The eigenvalues from `first` on in decreasing order, `count` of them or with -1 all, negative ones
// as 0, and their unit vectors as the rows of w. The smallest `zeroCount` are known to be 0. `a` is
// left in tridiagonal form. A partial request drops values whose vector isn't found.
void kst_symEigen(kts_FloatMat& a, kts_FloatVec& eigenvalues, kts_FloatMat& w, int32_t first,
                  int32_t count, int32_t zeroCount);

// The two first stages. The input is q * a * transposed q of the tridiagonal result; q may be null.
void kst_tridiagonalize(kts_FloatMat& a, kts_FloatMat* q);
void kst_tridiagEigenvalues(const kts_FloatMat& t, kts_FloatVec& eigenvalues);  // not sorted
