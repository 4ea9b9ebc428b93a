// Vectors and matrices for tests.
#pragma once

#include <initializer_list>
#include <random>
#include <string>

#include "kernel/basic/string.h"
#include "tensor/float_mat.h"

inline kts_FloatVec makeVec(std::initializer_list<float> values) {
  kts_FloatVec vec(int32_t(values.size()));
  std::copy(values.begin(), values.end(), vec.begin());
  return vec;
}

inline kts_FloatMat makeMat(std::initializer_list<std::initializer_list<float>> rows) {
  // The rows start with width 0 and each takes the length of the vector assigned to it, so the
  // caller has to give rows of equal length.
  kts_FloatMat mat(0, int32_t(rows.size()));
  for (int32_t i = 0; i < mat.height(); ++i) mat[i] = makeVec(rows.begin()[i]);
  return mat;
}

// The generator moves on with each call, so successive vectors differ. The distribution is made
// anew, so the result depends on nothing but the size and the generator's state.
inline kts_FloatVec randomVec(int32_t size, std::mt19937& random) {
  std::normal_distribution<float> normal;
  kts_FloatVec vec(size);
  for (float& v : vec) v = normal(random);
  return vec;
}

inline kts_FloatMat randomMat(int32_t width, int32_t height, std::mt19937& random) {
  kts_FloatMat mat(width, height);
  // Rows are drawn from top to bottom, so with the same seed and width a taller matrix begins with
  // the rows of a shorter one.
  for (kts_FloatVec& row : mat) row = randomVec(width, random);
  return mat;
}

inline kts_FloatMat identity(int32_t n) {
  kts_FloatMat mat;
  mat.initIdentity(n);
  return mat;
}

inline std::string textOf(const kbs_Object& object) {
  kbs_String text;
  object.writeToString(text);
  return text.c_str();
}

// Prints as text when a comparison fails.
inline std::string textOf(const kts_FloatVec& vec) {
  // The cast selects the overload for objects; without it this function would call itself without
  // end.
  return textOf(static_cast<const kbs_Object&>(vec));
}

inline float largestDifference(const kts_FloatMat& a, const kts_FloatMat& b) {
  float largest = a.width() == b.width() && a.height() == b.height() ? 0 : INFINITY;
  for (int32_t i = 0; i < a.height(); ++i)
    for (int32_t j = 0; j < a.width(); ++j)
      largest = std::max(largest, std::fabs(a[i][j] - b[i][j]));
  return largest;
}
