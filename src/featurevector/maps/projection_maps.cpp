/*
 * Projects vectors onto a stored basis by taking dot products and summing the basis vectors
 * multiplied by them. One map does just this with matrix rows; the other can also weight the
 * components, keep or return the remainder and add an offset. The second map stores its basis as
 * objects and expands them to plain floats on first use.
 */
#include "featurevector/maps/projection_maps.h"

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"
#include "kernel/runtime/wide.h"
#include "tensor/compact_vec.h"

KBS_CLASS(qfs_Projector, kts_VectorMap);
KBS_CLASS(qfs_LdpMap, kts_VectorMap);

namespace {

kbs_FloatArr componentsAlong(const kts_FloatVecArr& basis, const kts_FloatVec& x) {
  kbs_FloatArr components(basis.size());
  kbs_dotProducts(basis.size(), components.data(), [&](int32_t i) {
    // A basis vector may be shorter than the input; the product then covers only the leading
    // entries.
    krt_require(basis[i].size() <= x.size());
    return kbs_FloatPair{basis[i].data(), x.data(), basis[i].size()};
  });
  return components;
}

// With the size rules of `+=`: an empty vector counts as zero.
void addMultiple(kts_FloatVec& sum, float factor, const kts_FloatVec& vector) {
  // Only unequal sizes take this slower way, which builds a temporary vector.
  if (sum.size() != vector.size()) {
    sum += vector * factor;
    return;
  }
  krt_wide([to = sum.data(), from = vector.data(), factor, size = sum.size()] {
    for (int32_t i = 0; i < size; ++i) to[i] += factor * from[i];
  });
}

}  // namespace

void qfs_Projector::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  // The components are complete before the output is resized, so input and output may be the same.
  // Rows (1,0,0) and (0,1,0) turn (3,4,5) into (3,4,0). The rows must be orthonormal for this to
  // be a true projection.
  const kbs_FloatArr components = componentsAlong(alt, in);
  out.setSize(alt.width());
  out.fill(0);
  for (int32_t i = 0; i < alt.size(); ++i) addMultiple(out, components[i], alt[i]);
}

kbs_Object& qfs_Projector::copy(const kbs_Object& other) {
  if (!other.isKindOf(kts_FloatMat::descriptor())) return kbs_ObjectImpl::copy(other);
  alt.copy(other);
  return *this;
}

void qfs_Projector::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("alt = ", alt);
}

const kts_FloatVecArr& qfs_LdpMap::basis() const {
  kts_FloatVecArr& basis = *expanded_;
  // The count is the only sign that the expanded copy is current. Code that replaces vectors
  // without changing their number must reset the copy, as reading the fields does.
  if (basis.size() == vecArr_.size()) return basis;
  basis.setSize(vecArr_.size());
  for (int32_t i = 0; i < basis.size(); ++i) {
    if (const auto* plain = kbs_maybe<kts_FloatVec>(vecArr_.element(i))) basis[i] = *plain;
    if (const auto* compact = kbs_maybe<kts_CompactVec>(vecArr_.element(i)))
      compact->toFloatVec(basis[i]);
  }
  return basis;
}

void qfs_LdpMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  const kts_FloatVecArr& vectors = basis();
  const bool weighted = diagArr.size() > 0;
  krt_require(vectors.size() == 0 || vectors[0].size() == in.size());
  krt_require(!weighted || diagArr.size() >= vectors.size());

  const kbs_FloatArr components = componentsAlong(vectors, in);
  kts_FloatVec result(in.size());
  for (int32_t i = 0; i < vectors.size(); ++i)
    addMultiple(result, weighted ? components[i] * diagArr[i] : components[i], vectors[i]);
  // This takes precedence over the bijective flag. With basis (1,0), weight 2 and input (3,4), the
  // projection is (6,0) and the complement (-3,4).
  if (complementary) {
    result = in - result;
  } else if (bijective) {
    kts_FloatVec outside = in;
    // The remainder uses the unweighted components, so weights affect only the part within the
    // span. In the same example it is (0,4), and the result is (6,4).
    for (int32_t i = 0; i < vectors.size(); ++i) addMultiple(outside, -components[i], vectors[i]);
    result += outside;
  }
  krt_require(vec.size() == 0 || vec.size() == in.size());
  out = result += vec;
}

void qfs_LdpMap::fields(kbs_FieldIo& io) {
  // A newly read basis of the same size would otherwise pass for the old expanded one.
  if (io.reading()) expanded_.reset();
  const int32_t version = io.bareVersion(103);
  if (version >= 102)
    io("vec arr =   ", vecArr_);
  else
    readFloatBasis(io);
  io("diag arr =      ", diagArr);
  io("complementary = ", complementary);
  if (version >= 101) io("vec = ", vec);
  if (version >= 103) io("bijective = ", bijective);
}

void qfs_LdpMap::readFloatBasis(kbs_FieldIo& io) {
  kts_FloatVecArr vectors;
  io("vec arr =", vectors);
  vecArr_.setSize(vectors.size());
  for (int32_t i = 0; i < vectors.size(); ++i) vecArr_[i].setClone(vectors[i]);
}
