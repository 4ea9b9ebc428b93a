// The bodies of kge_RBFMap. Only the sources of the two warps include this.
//
// The warp of p is alt(p) + sum c_i phi(|p - s_i|) over the source points s_i. Its weights c solve
// K c = d - alt(s) for each axis, with K_ij = phi(|s_i - s_j|), so that every s_i lands on d_i.
#pragma once

#include <cfloat>
#include <cmath>

#include "geometry/rbf_map.h"
#include "kernel/runtime/messages.h"
#include "kernel/runtime/object_class.h"
#include "tensor/float_mat.h"

// The kernels. q is the squared distance. `square` is the squared width of the Gaussian and hairy
// kinds; the others take the width itself.
struct kge_RBFKernel {
  int32_t type;
  float sigma;

  // q must not be negative. A type without a case, such as kge_RBF_IDENTITY, is fatal, so callers
  // have to sort out the affine warp first.
  float operator()(float q, float square) const {
    switch (type) {
      case kge_RBF_LINEAR:
        return std::sqrt(q);
      case kge_RBF_THIN_PLATE_SPLINE:
        // r squared times log r. At q = 0 the logarithm is minus infinity and the product would be
        // NaN, so the limit 0 is given instead.
        return q == 0 ? 0.0f : float(q * std::log(double(std::sqrt(q))));
      case kge_RBF_GAUSSIAN:
      case kge_RBF_GAUSSIAN_AUTO:
      case kge_RBF_GAUSSIAN_AUTO_LOCAL:
        return float(std::exp(-double(q) / square));
      case kge_RBF_TRANS_FUNC: {
        const float r = std::sqrt(q);
        const float t = r / sigma;
        // Falls smoothly from 1 at the centre to 0 at r = sigma and stays 0 beyond. Halfway, t =
        // 0.5 gives 1 - 2 * 0.25 = 0.5.
        return sigma >= r ? 1 - (3 - 2 * t) * (t * t) : 0.0f;
      }
      case kge_RBF_ONE_SIDE_CUBIC_SPLINE: {
        const float r = std::sqrt(q);
        const float t = r / sigma;
        // Two cubics that meet at half the width: at t = 0.5 this one gives -0.5 * 1.5 + 1 = 0.25,
        // and the next one 2 * 0.125 = 0.25.
        if (sigma / 2 >= r) return (t - 1) * (6 * t * t) + 1;
        return sigma >= r ? float(2 * std::pow(double(1 - t), 3)) : 0.0f;
      }
      case kge_RBF_HAIRY:  // the only one of its kind that is summed in double
        return float(std::sqrt(double(q) + square));
      case kge_RBF_HAIRY_AUTO:
      case kge_RBF_HAIRY_AUTO_LOCAL:
        return std::sqrt(q + square);
      default:
        krt_fatal();
    }
  }
};

inline bool kge_isLocal(int32_t type) {
  return type == kge_RBF_GAUSSIAN_AUTO_LOCAL || type == kge_RBF_HAIRY_AUTO_LOCAL;
}

// K, and with it the widths that the automatic kernels take from the points.
template <class Point>
kts_FloatMat kge_kernelMatrix(int32_t type, const krt_TmplArr<Point>& points, float& sigma,
                              kbs_FloatArr& localSqDist) {
  const int32_t n = points.size();
  kts_FloatMat matrix(n, n);
  float smallest = FLT_MAX;
  // The lower triangle first holds the squared distances, because the automatic widths must be
  // known before the kernels can be evaluated. The last loop then overwrites them in place.
  for (int32_t i = 1; i < n; ++i)
    for (int32_t j = 0; j < i; ++j) {
      matrix[i][j] = float((points[i] - points[j]).sqrNorm());
      smallest = std::min(smallest, matrix[i][j]);
    }

  float square = sigma * sigma;
  // The smallest distance becomes the width of all kernels. It also goes back through `sigma`,
  // because map() squares the stored width to evaluate the same kernel.
  if (type == kge_RBF_GAUSSIAN_AUTO || type == kge_RBF_HAIRY_AUTO) {
    square = smallest;
    sigma = std::sqrt(smallest);
  }
  if (kge_isLocal(type)) {  // each point looks at the earlier ones, the first at all others
    localSqDist.setSize(n);
    localSqDist.fill(FLT_MAX);
    // For points at 0, 3 and 4 on a line the squared distances are 9, 16 and 1, so the squared
    // widths become 9, 9 and 1.
    for (int32_t i = 1; i < n; ++i) {
      localSqDist[0] = std::min(localSqDist[0], matrix[i][0]);
      for (int32_t j = 0; j < i; ++j) localSqDist[i] = std::min(localSqDist[i], matrix[i][j]);
    }
  }

  const kge_RBFKernel kernel{type, sigma};
  // This range test and those for the diagonal rely on the order of the values in kge_RBFType.
  const bool gaussian = type >= kge_RBF_GAUSSIAN && type <= kge_RBF_GAUSSIAN_AUTO_LOCAL;
  for (int32_t i = 0; i < n; ++i) {
    // The width of the later point of a pair serves both of its entries, so the matrix stays
    // symmetric.
    if (kge_isLocal(type)) square = localSqDist[i];
    for (int32_t j = 0; j < i; ++j) {
      const float q = matrix[i][j];  // here the Gaussians' quotient is a float
      matrix[i][j] = gaussian ? float(std::exp(double(-q / square))) : kernel(q, square);
      matrix[j][i] = matrix[i][j];
    }
    // Not by the kernel, which is undefined for a width of 0.
    matrix[i][i] = type < kge_RBF_GAUSSIAN ? 0.0f : type < kge_RBF_HAIRY ? 1.0f : std::sqrt(square);
  }
  return matrix;
}

inline float& kge_axis(kts_Float2DVec& p, int32_t axis) { return axis == 0 ? p.x : p.y; }
inline float& kge_axis(kts_Float3DVec& p, int32_t axis) {
  return axis == 0 ? p.x : axis == 1 ? p.y : p.z;
}

// Fits the affine part to the landmarks first, then solves for the weights that make up what it
// leaves at each source point. It can be const because it fills only what is derived from the
// settings: the affine part, the weights and the automatic widths.
template <class Self, class Interface, class Cluster, class Alt>
bool kge_RBFMap<Self, Interface, Cluster, Alt>::init() const {
  krt_require(srcCluster_.size() == dstCluster_.size());
  alt_ = srcCluster_.alt(dstCluster_, kts_AltType(altType_));
  initialised_ = true;
  const int32_t n = srcCluster_.size();
  // With no more points than axes the affine part is the whole warp, and the type isn't even
  // checked.
  if (n <= axes) return true;
  krt_require(type_ >= kge_RBF_IDENTITY && type_ <= kge_RBF_HAIRY_AUTO_LOCAL);
  if (type_ == kge_RBF_IDENTITY) return true;

  const kts_FloatMat matrix = kge_kernelMatrix<Point>(type_, srcCluster_, sigma_, localSqDist_);
  // One row for each point and one column for each axis, so that a single solve yields the weights
  // of all axes.
  kts_FloatMat residuals(axes, n);
  for (int32_t i = 0; i < n; ++i) {
    Point residual = dstCluster_[i] - alt_.map(srcCluster_[i]);
    for (int32_t axis = 0; axis < axes; ++axis) residuals[i][axis] = kge_axis(residual, axis);
  }
  bool ok = false;
  const kts_FloatMat weights = matrix.solve(std::move(residuals), &ok);
  for (int32_t axis = 0; axis < axes; ++axis) {
    if (!ok) krt_warning("init: matrix inversion failed for %cCoeffs.\n", "xyz"[axis]);
    coeffs_[axis] = weights.column(axis);
  }
  return true;
}

template <class Self, class Interface, class Cluster, class Alt>
const Alt& kge_RBFMap<Self, Interface, Cluster, Alt>::alt() const {
  if (!initialised_) init();
  return alt_;
}

template <class Self, class Interface, class Cluster, class Alt>
void kge_RBFMap<Self, Interface, Cluster, Alt>::map(const Point& in, Point& out) const {
  const Point p = in;  // `out` may be `in`
  // alt() has to come first: it runs init() if need be, which sets the weights and may change the
  // sigma_ that is read below.
  Point sum = alt().map(p);
  if (!isAffine()) {
    const kge_RBFKernel kernel{type_, sigma_};
    const bool local = kge_isLocal(type_);
    float square = sigma_ * sigma_;
    for (int32_t i = 0; i < srcCluster_.size(); ++i) {
      if (local) square = localSqDist_[i];
      const float k = kernel(float((p - srcCluster_[i]).sqrNorm()), square);
      for (int32_t axis = 0; axis < axes; ++axis) kge_axis(sum, axis) += coeffs_[axis][i] * k;
    }
  }
  out = sum;
}

// Copies what defines the warp but not its solution, which the next use computes anew. Without the
// test for self-assignment a solved warp would lose its solution.
template <class Self, class Interface, class Cluster, class Alt>
kge_RBFMap<Self, Interface, Cluster, Alt>& kge_RBFMap<Self, Interface, Cluster, Alt>::operator=(
    const kge_RBFMap& other) {
  if (this == &other) return *this;
  srcCluster_ = other.srcCluster_;
  dstCluster_ = other.dstCluster_;
  type_ = other.type_;
  altType_ = other.altType_;
  sigma_ = other.sigma_;
  initialised_ = false;
  return *this;
}

template <class Self, class Interface, class Cluster, class Alt>
bool kge_RBFMap<Self, Interface, Cluster, Alt>::operator==(const kbs_Object& other) const {
  if (!kbs_Object::operator==(other)) return false;
  const auto& map = static_cast<const Self&>(other);
  return type_ == map.type_ && altType_ == map.altType_ && sigma_ == map.sigma_ &&
         srcCluster_ == map.srcCluster_ && dstCluster_ == map.dstCluster_;
}

// A cleared warp maps by the affine part that it has.
template <class Self, class Interface, class Cluster, class Alt>
void kge_RBFMap<Self, Interface, Cluster, Alt>::clear() {
  // initialised_ stays as it is, since another init() would fit alt_ to the empty clusters.
  srcCluster_.clear();
  dstCluster_.clear();
  for (kbs_FloatArr& axis : coeffs_) axis.clear();
}

template <class Self, class Interface, class Cluster, class Alt>
void kge_RBFMap<Self, Interface, Cluster, Alt>::fields(kbs_FieldIo& io) {
  io.valueVersion(101);
  io("src cluster = ", srcCluster_);
  io("dst cluster = ", dstCluster_);
  io("type = ", type_, kge_rbfTypeNames);
  io("alt type = ", altType_, kts_altTypeNames);
  io("sigma = ", sigma_);
  if (io.reading()) initialised_ = false;
}

// The solution is dropped only when the value changes, so setting the same one again costs no new
// solve.
template <class Self, class Interface, class Cluster, class Alt>
void kge_RBFMap<Self, Interface, Cluster, Alt>::setType(int32_t type) {
  if (type_ != type) initialised_ = false;
  type_ = type;
}

template <class Self, class Interface, class Cluster, class Alt>
void kge_RBFMap<Self, Interface, Cluster, Alt>::setAltType(int32_t type) {
  if (altType_ != type) initialised_ = false;
  altType_ = type;
}

template <class Self, class Interface, class Cluster, class Alt>
void kge_RBFMap<Self, Interface, Cluster, Alt>::setSigma(float sigma) {
  if (sigma_ != sigma) initialised_ = false;
  sigma_ = sigma;
}

// `force` skips the comparison and drops the solution even for equal points. The two clusters may
// differ in size between their setters, but must agree by the next init().
template <class Self, class Interface, class Cluster, class Alt>
void kge_RBFMap<Self, Interface, Cluster, Alt>::setSrcCluster(const Cluster& cluster, bool force) {
  if (!force && srcCluster_ == cluster) return;
  initialised_ = false;
  srcCluster_ = cluster;
}

template <class Self, class Interface, class Cluster, class Alt>
void kge_RBFMap<Self, Interface, Cluster, Alt>::setDstCluster(const Cluster& cluster, bool force) {
  if (!force && dstCluster_ == cluster) return;
  initialised_ = false;
  dstCluster_ = cluster;
}
