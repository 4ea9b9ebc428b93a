// Alignment fits of space. With a and b the points of source and destination, each taken from its
// centre, M = sum b a^T and its singular value decomposition M = U diag(w) V^T, the rotation is
// U V^T, scaled by the ratio of the spreads. It is not tested for reflections. The linear fit is
// M (sum a a^T)^-1.
#include <cmath>

#include "geometry/cluster3d.h"
#include "kernel/runtime/standard_streams.h"
#include "tensor/float_mat.h"
#include "tensor/symmetric_eigen.h"

namespace {

constexpr float tiny = 1e-20f;

float ratio(float after, float before) {
  return before < tiny ? float(std::sqrt(double(after) / tiny)) : std::sqrt(after / before);
}

struct Fit {
  const kge_Cluster3D& source;
  const kge_Cluster3D& destination;
  kts_Float3DVec ca = source.center();
  kts_Float3DVec cb = destination.center();

  template <class Add>
  void pairs(const Add& add) const {
    for (int32_t i = 0; i < source.size(); ++i) add(source[i] - ca, destination[i] - cb);
  }

  kts_Float3DAlt joined(const kts_Float3DMat& matrix) const { return {cb - matrix.map(ca), matrix}; }
};

float spreadRatio(const Fit& fit) {
  float before = 0;
  float after = 0;
  fit.pairs([&](const kts_Float3DVec& a, const kts_Float3DVec& b) {
    before = float(before + a.sqrNorm());
    after = float(after + b.sqrNorm());
  });
  return ratio(after, before);
}

kts_Float3DMat axisRatios(const Fit& fit) {
  kts_Float3DVec before;
  kts_Float3DVec after;
  fit.pairs([&](const kts_Float3DVec& a, const kts_Float3DVec& b) {
    before += {a.x * a.x, a.y * a.y, a.z * a.z};
    after += {b.x * b.x, b.y * b.y, b.z * b.z};
  });
  kts_Float3DMat matrix;
  matrix.m00 = ratio(after.x, before.x);
  matrix.m11 = ratio(after.y, before.y);
  matrix.m22 = ratio(after.z, before.z);
  return matrix;
}

void addProduct(kts_FloatMat& sum, const kts_Float3DVec& column, const kts_Float3DVec& row) {
  const float c[] = {column.x, column.y, column.z};
  const float r[] = {row.x, row.y, row.z};
  for (int32_t i = 0; i < 3; ++i)
    for (int32_t j = 0; j < 3; ++j) sum[i][j] += c[i] * r[j];
}

kts_FloatMat zeroMatrix() {
  kts_FloatMat matrix(3, 3);
  matrix.fill(0);
  return matrix;
}

kts_FloatMat covariance(const Fit& fit) {
  kts_FloatMat sum = zeroMatrix();
  fit.pairs([&](const kts_Float3DVec& a, const kts_Float3DVec& b) { addProduct(sum, b, a); });
  return sum;
}

kts_Float3DMat fixedSize(const kts_FloatMat& m) {
  return {m[0][0], m[0][1], m[0][2], m[1][0], m[1][1], m[1][2], m[2][0], m[2][1], m[2][2]};
}

kts_Float3DMat rotation(const Fit& fit) {
  kts_FloatMat u;
  kts_FloatMat v;
  kts_FloatVec w;
  kst_svd(covariance(fit), u, w, v);
  return fixedSize(u * v.transposed());
}

kts_Float3DMat linearMap(const Fit& fit) {
  kts_FloatMat square = zeroMatrix();
  fit.pairs([&](const kts_Float3DVec& a, const kts_Float3DVec&) { addProduct(square, a, a); });
  bool ok = false;
  square.invert(&ok);
  if (ok) return fixedSize(covariance(fit) * square);
  ksm_stdOut.writeText("no success");
  ksm_endl(ksm_stdOut);
  return kts_Float3DMat::diagonal(spreadRatio(fit));
}

// With few points only the simpler kinds are determined.
int32_t fittedType(int32_t type, int32_t points) {
  if (type == kts_LINEAR && points == 3) return kts_RIGID;
  if ((type == kts_LINEAR || type == kts_RIGID) && points == 2) return kts_TRANS_SCALE;
  if (type >= kts_TRANS && type <= kts_LINEAR && points == 1) return kts_TRANS;
  return type;
}

}  // namespace

kts_Float3DAlt kge_Cluster3D::alt(const kge_Cluster3D& destination, kts_AltType type) const {
  krt_require(size() == destination.size());
  if (size() == 0 || type == kts_IDENTITY) return kts_Float3DAlt().initIdentity();
  const Fit fit{*this, destination};
  switch (fittedType(type, size())) {
    case kts_TRANS:
      return {fit.cb - fit.ca, kts_Float3DMat::diagonal(1)};
    case kts_TRANS_SCALE:
      return fit.joined(kts_Float3DMat::diagonal(spreadRatio(fit)));
    case kts_RIGID:
      return fit.joined(rotation(fit) *= spreadRatio(fit));
    case kts_LINEAR:
      return fit.joined(linearMap(fit));
    case kts_TRANS_SCALE_XYZ:
      return fit.joined(axisRatios(fit));
    default:
      krt_fatal();  // the mirrored and least-squares kinds exist in the plane only
  }
}
