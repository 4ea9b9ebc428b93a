// In a frame of its own the reference triangle is flat, so a 2 x 2 matrix maps it onto the triangle
// in the picture. That matrix is the upper left part of the wanted pose. Its two columns get the
// depths that make them orthogonal and of equal length, which fixes these up to their common sign;
// the third column is the cross product.
#include "pipeline/triangle_pose.h"

#include <cfloat>
#include <numbers>

#include "tensor/float2d_mat.h"

namespace {

constexpr float tiny = 1e-20f;

// The rows are the axes: along the first edge, across it inside the triangle, and the normal.
kts_Float3DMat frameOf(const kts_Float3DVec& edge1, const kts_Float3DVec& edge2) {
  kts_Float3DVec along = edge1;
  along.normalize();
  kts_Float3DVec projection = along;
  projection *= along * edge2;
  kts_Float3DVec across = edge2 - projection;
  across.normalize();
  const kts_Float3DVec normal = kts_Float3DVec::cross(along, across);
  return {along.x, along.y, along.z, across.x, across.y, across.z, normal.x, normal.y, normal.z};
}

kts_Float2DMat withColumns(const kts_Float2DVec& first, const kts_Float2DVec& second) {
  return {first.x, second.x, first.y, second.y};
}

struct Depths {
  float first, second;
};

Depths columnDepths(const kts_Float2DMat& m) {
  const float dot = m.xx * m.xy + m.yx * m.yy;
  const float excess = (m.xy * m.xy + m.yy * m.yy) - (m.xx * m.xx + m.yx * m.yx);
  const double root = std::sqrt(double(excess) * excess + 4 * double(dot) * dot);
  const double firstSquared = (root + excess) / 2;
  const float first = firstSquared >= 0 ? float(std::sqrt(firstSquared)) : 0;
  if (first >= tiny) return {first, -dot / first};
  return {first, excess <= 0 ? std::sqrt(-excess) : 0};
}

kts_Float3DMat depthMirrored(kts_Float3DMat m) {
  for (float* element : {&m.m02, &m.m12, &m.m20, &m.m21}) *element = -*element;
  return m;
}

float angleOf(float y, float x) { return float(std::atan2(double(y), double(x))); }

// The angles of Rz Ry Rx.
kts_Float3DVec eulerAngles(const kts_Float3DMat& r) {
  if (std::fabs(r.m21) < tiny && std::fabs(r.m22) < tiny) {
    const float side = r.m20 < 0 ? 1 : -1;
    return {angleOf(side * r.m01, r.m11), side * 1.5707964f, 0};
  }
  return {angleOf(r.m21, r.m22), angleOf(-r.m20, std::sqrt(r.m00 * r.m00 + r.m10 * r.m10)),
          angleOf(r.m10, r.m00)};
}

// A rotation has several triples of angles. This gives the one that lies closest to another triple,
// so that the mean of 179 and -179 degrees is 180.
kts_Float3DVec closestAngles(const kts_Float3DVec& angles, const kts_Float3DVec& others) {
  constexpr float pi = std::numbers::pi_v<float>;
  const auto onSameTurn = [](float angle, float other) {
    return angle - 2 * pi * std::round((angle - other) / (2 * pi));
  };
  const auto closest = [&](float x, float y, float z) {
    return kts_Float3DVec(onSameTurn(x, others.x), onSameTurn(y, others.y),
                          onSameTurn(z, others.z));
  };
  const kts_Float3DVec direct = closest(angles.x, angles.y, angles.z);
  const kts_Float3DVec overThePole = closest(angles.x + pi, pi - angles.y, angles.z + pi);
  return (overThePole - others).norm() < (direct - others).norm() ? overThePole : direct;
}

struct Turn {
  explicit Turn(double angle) : cos(float(std::cos(angle))), sin(float(std::sin(angle))) {}
  float cos, sin;
};

}  // namespace

kpi_TrianglePoses kpi_trianglePoses(const kpi_Landmark& a, const kpi_Landmark& b,
                                    const kpi_Landmark& c) {
  const kts_Float3DVec edge1 = b.reference - a.reference;
  const kts_Float3DVec edge2 = c.reference - a.reference;
  const kts_Float3DMat frame = frameOf(edge1, edge2);
  kts_Float2DMat flatEdges =
      withColumns(kts_Float2DVec(frame.map(edge1)), kts_Float2DVec(frame.map(edge2)));
  const kts_Float2DMat m = withColumns(b.seen - a.seen, c.seen - a.seen) * flatEdges.invert();

  const auto [z0, z1] = columnDepths(m);
  const float scale = std::sqrt(m.xx * m.xx + m.yx * m.yx + z0 * z0);
  const kts_Float3DMat pose(m.xx, m.xy, (z1 * m.yx - z0 * m.yy) / scale,  //
                            m.yx, m.yy, (m.xy * z0 - m.xx * z1) / scale,  //
                            z0, z1, m.det() / scale);
  return {{pose * frame, depthMirrored(pose) * frame}, scale};
}

float kpi_poseResidual(const kts_Float3DMat& pose, const kpi_Landmark& anchor,
                       std::span<const kpi_Landmark> landmarks) {
  if (landmarks.empty()) return FLT_MAX;
  float sum = 0;
  for (const kpi_Landmark& landmark : landmarks) {
    const kts_Float2DVec offset(pose.map(landmark.reference - anchor.reference));
    const kts_Float2DVec error = anchor.seen + offset - landmark.seen;
    sum += error * error;
  }
  return std::sqrt(sum / float(landmarks.size()));
}

void kpi_PoseMean::add(const kts_Float3DMat& pose, float scale, float weight) {
  kts_Float3DVec angles = eulerAngles(kts_Float3DMat(pose).normalizeColumns());
  if (!isEmpty()) angles = closestAngles(angles, meanAngles());
  angleSums_ += angles *= weight;
  scaleSum_ += scale * weight;
  weightSum_ += weight;
}

kts_Float3DVec kpi_PoseMean::meanAngles() const {
  return {angleSums_.x / weightSum_, angleSums_.y / weightSum_, angleSums_.z / weightSum_};
}

kts_Float3DMat kpi_PoseMean::pose() const {
  const float scale = scaleSum_ / weightSum_;
  const kts_Float3DVec angles = meanAngles();
  const Turn x(angles.x), y(angles.y), z(angles.z);
  return {scale * z.cos * y.cos,
          scale * (z.cos * y.sin * x.sin - z.sin * x.cos),
          scale * (z.cos * y.sin * x.cos + z.sin * x.sin),
          scale * z.sin * y.cos,
          scale * (z.cos * x.cos + z.sin * y.sin * x.sin),
          scale * (z.sin * y.sin * x.cos - z.cos * x.sin),
          -scale * y.sin,
          scale * y.cos * x.sin,
          scale * y.cos * x.cos};
}
