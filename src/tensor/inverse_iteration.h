// Eigenvectors of a tridiagonal matrix for given eigenvalues.
#pragma once

#include "tensor/float_mat.h"

// Takes the eigenvalues in decreasing order, makes the unit vectors the rows of w, and returns the
// refined eigenvalues. The first form gives a vector for every eigenvalue, all at right angles; the
// second drops those that it doesn't find.
kts_FloatVec kst_inverseIterationAll(const kts_FloatMat& t, const kts_FloatVec& eigenvalues,
                                     kts_FloatMat& w);
kts_FloatVec kst_inverseIterationRange(const kts_FloatMat& t, const kts_FloatVec& eigenvalues,
                                       kts_FloatMat& w);
