// Alignment fits of the plane. With a and b the points of source and destination, each taken from
// its centre, every fit chooses a matrix M for M a = b; the translation then joins the centres.
//
// The similarities (rigid maps) scale by the ratio of the spreads. Their rotation maximises
// sum b . R a, so its tangent is (Sxy - Syx) / (Sxx + Syy) with Sxy = sum a.x b.y; the tangent
// leaves the signs of sine and cosine open, which the best of four candidates settles. The L2 kinds
// take the least-squares scale instead.
//
// Sums are floats in the order of the points, and equal scores go to the earlier candidate: both
// are part of the result.
#include <cfloat>
#include <cmath>

#include "geometry/cluster2d.h"

namespace {

constexpr float tiny = 1e-20f;

struct Fit {
  const kge_Cluster2D& source;
  const kge_Cluster2D& destination;
  kts_Float2DVec cs = source.center();
  kts_Float2DVec cd = destination.center();

  // Calls add(a, b) for each pair.
  template <class Add>
  void pairs(const Add& add) const {
    for (int32_t i = 0; i < source.size(); ++i) add(source[i] - cs, destination[i] - cd);
  }

  kts_Float2DAlt joined(const kts_Float2DMat& matrix) const {
    return {cd - matrix.map(cs), matrix};
  }
  // The translation of a scaled matrix is rounded in this order.
  kts_Float2DAlt joined(float scale, const kts_Float2DMat& m) const {
    kts_Float2DVec c = m.map(cs);
    c *= scale;
    return {cd - c, {m.xx * scale, m.xy * scale, m.yx * scale, m.yy * scale}};
  }

  float spreadRatio() const {
    float before = 0;
    float after = 0;
    pairs([&](const kts_Float2DVec& a, const kts_Float2DVec& b) {
      before = float(before + a.sqrNorm());
      after = float(after + b.sqrNorm());
    });
    return before < tiny ? float(std::sqrt(double(after) / tiny)) : std::sqrt(after / before);
  }
};

// Sums of products of a's and b's coordinates.
struct Products {
  float xx = 0, xy = 0, yx = 0, yy = 0;

  explicit Products(const Fit& fit) {
    fit.pairs([this](const kts_Float2DVec& a, const kts_Float2DVec& b) {
      xx += a.x * b.x;
      xy += a.x * b.y;
      yx += a.y * b.x;
      yy += a.y * b.y;
    });
  }
};

// Cosine and sine, without their signs, of the angle with the tangent opposite / adjacent.
struct Angle {
  float cosine = 0;
  float sine = 1;

  Angle(float opposite, float adjacent) {
    if (std::fabs(adjacent) < tiny) return;
    const float tangent = opposite / adjacent;
    cosine = float(std::sqrt(1 / (double(tangent) * tangent + 1)));
    sine = std::sqrt(1 - cosine * cosine);
  }
};

struct Best {
  kts_Float2DMat matrix;
  float score = -FLT_MAX;

  void offer(const kts_Float2DMat& candidate, float candidateScore) {
    if (!(candidateScore > score)) return;
    matrix = candidate;
    score = candidateScore;
  }
  void offerRotations(const Products& s) {
    const Angle angle(s.xy - s.yx, s.xx + s.yy);
    for (const float c : {angle.cosine, -angle.cosine})
      for (const float g : {angle.sine, -angle.sine})
        offer({c, -g, g, c}, s.xx * c - s.yx * g + s.yy * c + s.xy * g);
  }
  void offerReflections(const Products& s) {
    const Angle angle(s.xy + s.yx, s.xx - s.yy);
    for (const float p : {-angle.cosine, angle.cosine})
      for (const float q : {-angle.sine, angle.sine})
        offer({p, q, q, -p}, s.xx * p + s.yx * q - s.yy * p + s.xy * q);
  }
};

kts_Float2DAlt fitLinear(const Fit& fit) {
  const Products s(fit);
  float xx = 0, xy = 0, yy = 0;
  fit.pairs([&](const kts_Float2DVec& a, const kts_Float2DVec&) {
    xx += a.x * a.x;
    xy += a.x * a.y;
    yy += a.y * a.y;
  });
  const float det = xx * yy - xy * xy;
  if (std::fabs(det) < tiny) return fit.joined(kts_Float2DMat::diagonal(1));
  return fit.joined({(s.xx * yy - s.yx * xy) / det, (s.yx * xx - s.xx * xy) / det,
                     (s.xy * yy - s.yy * xy) / det, (s.yy * xx - s.xy * xy) / det});
}

kts_Float2DAlt fitLeastSquares(const Fit& fit, bool mirror) {
  float square = 0;
  float along = 0, across = 0;                  // of the rotation
  float mirroredAlong = 0, mirroredAcross = 0;  // of the source with x negated
  fit.pairs([&](const kts_Float2DVec& a, const kts_Float2DVec& b) {
    square = float(square + a.sqrNorm());
    along += a * b;
    across += a.y * b.x - a.x * b.y;
    const kts_Float2DVec m(-a.x, a.y);
    mirroredAlong += m * b;
    mirroredAcross += m.y * b.x - m.x * b.y;
  });
  kts_Float2DMat rotation = kts_Float2DMat::diagonal(1);
  kts_Float2DMat reflection = rotation;
  if (!(std::fabs(square) < tiny)) {
    const float k = 1 / square;
    rotation = {along * k, across * k, -across * k, along * k};
    reflection = {-mirroredAlong * k, mirroredAcross * k, mirroredAcross * k, mirroredAlong * k};
  }
  const kts_Float2DAlt rotated = fit.joined(rotation);
  if (!mirror) return rotated;

  const kts_Float2DAlt reflected = fit.joined(reflection);
  const auto residual = [&](const kts_Float2DAlt& alt) {
    float sum = 0;
    for (int32_t i = 0; i < fit.source.size(); ++i)
      sum = float(sum + (alt.map(fit.source[i]) - fit.destination[i]).sqrNorm());
    return sum;
  };
  return residual(reflected) > residual(rotated) ? rotated : reflected;
}

// With few points only the simpler kinds are determined.
int32_t fittedType(int32_t type, int32_t points) {
  if (type == kts_RIGID_L2 || type == kts_RIGID_MIRROR_L2) return type;
  if (points == 1 && type != kts_TRANS_SCALE_XYZ) return kts_TRANS;
  if (points == 2 && (type == kts_LINEAR || type == kts_RIGID_MIRROR)) return kts_RIGID;
  return type;
}

}  // namespace

kts_Float2DAlt kge_Cluster2D::alt(const kge_Cluster2D& destination, kts_AltType type) const {
  krt_require(size() == destination.size());
  if (size() == 0 || type == kts_IDENTITY) return kts_Float2DAlt().initIdentity();
  krt_require(type >= kts_IDENTITY && type <= kts_RIGID_MIRROR_L2);
  const Fit fit{*this, destination};
  switch (fittedType(type, size())) {
    case kts_TRANS:
      return {fit.cd - fit.cs, kts_Float2DMat::diagonal(1)};
    case kts_TRANS_SCALE:
      return fit.joined(fit.spreadRatio(), kts_Float2DMat::diagonal(1));
    case kts_RIGID: {
      Best best;
      best.offerRotations(Products(fit));
      return fit.joined(fit.spreadRatio(), best.matrix);
    }
    case kts_LINEAR:
      return fitLinear(fit);
    case kts_RIGID_MIRROR: {
      const Products products(fit);
      Best best;
      best.offerRotations(products);
      best.offerReflections(products);
      return fit.joined(fit.spreadRatio(), best.matrix);
    }
    case kts_RIGID_L2:
    case kts_RIGID_MIRROR_L2:
      return fitLeastSquares(fit, type == kts_RIGID_MIRROR_L2);
    default:
      krt_fatal();  // scales of their own for each axis exist in space only
  }
}
