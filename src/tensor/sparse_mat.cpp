/*
 * Stores a projection as one short vector per row plus the input index where it starts. copy trims
 * a dense matrix into this form, map multiplies only the kept values, and expand writes them back
 * between zeros, so trimmed values are lost. kts_SparseAlt carries a further vector beside the
 * matrix and converts it unchanged.
 */
#include "tensor/sparse_mat.h"

#include <cmath>

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"
#include "tensor/float_alt.h"

KBS_CLASS(kts_SparseMat, kts_VectorMap);
KBS_CLASS(kts_SparseAlt, kts_VectorMap);

void kts_SparseMat::init(int32_t newWidth, int32_t newHeight) {
  width = newWidth;
  height = newHeight;
  vecArr.clear();
  vecArr.setSize(height);
  offsArr.setSize(height);
  offsArr.fill(0);
}

// fields fills the arrays unchecked, so map and expand call this before they index by offset.
// Subtracting the size avoids the overflow that offset plus size could have.
void kts_SparseMat::requireFit() const {
  krt_require(width >= 0 && height >= 0 && vecArr.size() >= height && offsArr.size() >= height);
  for (int32_t i = 0; i < height; ++i)
    krt_require(offsArr[i] >= 0 && offsArr[i] <= width - vecArr[i].size());
}

void kts_SparseMat::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  // Works from a copy, since resizing and filling out would destroy the input.
  if (&in == &out) return map(kts_FloatVec(in), out);
  krt_require(in.size() == width);
  requireFit();
  out.setSize(height);
  kbs_dotProducts(height, out.data(), [&](int32_t i) {
    return kbs_FloatPair{vecArr[i].data(), in.data() + offsArr[i], vecArr[i].size()};
  });
}

void kts_SparseMat::expand(kts_FloatMat& target) const {
  requireFit();
  target.setSize(width, height);
  for (int32_t i = 0; i < height; ++i) {
    target[i].fill(0);
    std::copy(vecArr[i].begin(), vecArr[i].end(), target[i].begin() + offsArr[i]);
  }
}

kbs_Object& kts_SparseMat::copy(const kbs_Object& other) {
  const auto* dense = kbs_maybe<kts_FloatMat>(&other);
  if (!dense) return kbs_ObjectImpl::copy(other);
  init(dense->width(), dense->height());
  for (int32_t i = 0; i < height; ++i) {
    const kts_FloatVec& row = (*dense)[i];
    krt_require(row.size() == width);
    const float norm = std::sqrt(kbs_dotProductFloat(row.data(), row.data(), width));
    // The inverse of the row's root mean square. The row 0, 3, 4, 0 has norm 5, so scale is 2 / 5
    // = 0.4; 3 and 4 count, and two values are kept at offset 1.
    const float scale = norm != 0 ? float(std::sqrt(double(width)) / norm) : 0;
    const auto counts = [=](float v) { return double(std::fabs(v * scale)) >= 1e-5; };
    int32_t first = 0, end = width;
    while (first < width && !counts(row[first])) ++first;
    while (end > first && !counts(row[end - 1])) --end;
    // A row of zeros gets here with first = end = width: length 0 at offset width, which
    // requireFit accepts.
    vecArr[i] = row.subVec(end - first, first);
    offsArr[i] = first;
  }
  return *this;
}

void kts_SparseMat::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("width =    ", width);
  io("height =   ", height);
  io("vec arr =  ", vecArr);
  io("offs arr = ", offsArr);
}

void kts_SparseAlt::expand(kts_FloatAlt& target) const {
  target.vec = vec;
  mat.expand(target.mat);
}

kbs_Object& kts_SparseAlt::copy(const kbs_Object& other) {
  const auto* dense = kbs_maybe<kts_FloatAlt>(&other);
  if (!dense) return kbs_ObjectImpl::copy(other);
  vec = dense->vec;
  mat.copy(dense->mat);
  return *this;
}

void kts_SparseAlt::clear() {
  vec.clear();
  mat.clear();
}

void kts_SparseAlt::fields(kbs_FieldIo& io) { altFields(io); }
