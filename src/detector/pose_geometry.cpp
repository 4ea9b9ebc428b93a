// The rotation is fitted in two steps. Least squares give the two rows that map the centred points
// onto the centred images. Those rows are then made perpendicular and of equal length, and their
// cross product is the third row. Points without area, such as two eyes, show neither tilt nor pan;
// their two rows are the least-squares similarity of the plane.
#include "detector/pose_geometry.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double negligibleSquare = 1e-20;
constexpr double roundingError = 2e-6;  // of a determinant, relative to the diagonal's product

kts_Float3DVec halfWindow(float scale, int32_t width, int32_t height) {
  return {scale * float(width >> 1), scale * float(height >> 1), 0};
}

kts_Float3DVec times(kts_Float3DVec vector, float factor) { return vector *= factor; }

kts_Float3DMat ofRows(const kts_Float3DVec& a, const kts_Float3DVec& b, const kts_Float3DVec& c) {
  return {a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z};
}

kts_Float3DMat outerProduct(const kts_Float3DVec& column, const kts_Float3DVec& row) {
  return ofRows(times(row, column.x), times(row, column.y), times(row, column.z));
}

// Moves both by the same vector, along their sum.
void makePerpendicular(kts_Float3DVec& a, kts_Float3DVec& b) {
  const kts_Float3DVec sum = a + b;
  if (sum.sqrNorm() < negligibleSquare) return;
  const float discriminant = std::max(0.25f - float((a * b) / sum.sqrNorm()), 0.0f);
  const kts_Float3DVec shift = times(sum, float(0.5 - std::sqrt(double(discriminant))));
  a -= shift;
  b -= shift;
}

kts_Float3DMat nearestScaledRotation(kts_Float3DVec a, kts_Float3DVec b) {
  makePerpendicular(a, b);
  const float scale = float(std::sqrt((a.sqrNorm() + b.sqrNorm()) * 0.5));
  if (!(a.sqrNorm() < negligibleSquare)) a.normalize();
  if (!(b.sqrNorm() < negligibleSquare)) b.normalize();
  return ofRows(a, b, kts_Float3DVec::cross(a, b)) *= scale;
}

// The scatter cannot tell this, because the mean of equal floats may be rounded.
template <class Cluster>
bool liesInOnePoint(const Cluster& cluster) {
  return std::all_of(cluster.begin(), cluster.end(), [&](const auto& point) {
    return point.x == cluster[0].x && point.y == cluster[0].y;
  });
}

// True for points on a line and for a plane that is seen edge-on. The measure is the mean of the
// diagonal, since one of its elements is mere rounding noise for a line along an axis.
bool hasNoArea(const kts_Float3DMat& scatter) {
  const double mean = (double(scatter.m00) + scatter.m11) / 2;
  const double det2D = double(scatter.m00) * scatter.m11 - double(scatter.m01) * scatter.m01;
  return det2D < roundingError * mean * mean;
}

bool hasNoDepth(const kts_Float3DMat& scatter) {
  return double(scatter.m00 + scatter.m11) > scatter.m22 * 1e8;
}

// Any three points lie in one plane. Only rounding errors are then left of the determinant.
bool liesInTiltedPlane(const kts_Float3DMat& scatter) {
  const double diagonal2D = double(scatter.m00) * scatter.m11;
  return scatter.det() < roundingError * diagonal2D * scatter.m22;
}

void dropDepth(kts_Float3DMat& scatter) {
  scatter.m22 = 1;
  scatter.m02 = scatter.m20 = scatter.m12 = scatter.m21 = 0;
}

kts_Float3DMat fitRows(kts_Float3DMat scatter, kts_Float3DMat correlation) {
  // Points in one plane would make the scatter matrix singular, so only their x and y are fitted.
  if (hasNoDepth(scatter)) {
    dropDepth(scatter);
  } else if (liesInTiltedPlane(scatter)) {
    dropDepth(scatter);
    correlation.m02 = correlation.m12 = 0;
  }
  return correlation * scatter.inverse();
}

kts_Float3DMat fitSimilarity(const kts_Float3DMat& scatter, const kts_Float3DMat& correlation) {
  const float spread = scatter.m00 + scatter.m11;
  const float cosine = (correlation.m00 + correlation.m11) / spread;  // both times the scale
  const float sine = (correlation.m10 - correlation.m01) / spread;
  return ofRows({cosine, -sine, 0}, {sine, cosine, 0}, {});
}

}  // namespace

kts_Float3DVec qde_windowCentre(const kts_Float3DVec& corner, int32_t width, int32_t height) {
  return corner + halfWindow(corner.z, width, height);
}

kts_Float3DVec qde_windowCorner(const kts_Float3DVec& centre, int32_t width, int32_t height) {
  return centre - halfWindow(centre.z, width, height);
}

std::optional<kts_Float3DVec> qde_nodeDifference(const kgp_SpatialGraph& graph, int32_t id1,
                                                 int32_t id2) {
  const kgp_SpatialNode* first = nullptr;
  const kgp_SpatialNode* second = nullptr;
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    const kgp_SpatialNode& node = graph.node(i);
    if (node.id == id1)
      first = &node;
    else if (node.id == id2)
      second = &node;
    if (first && second) return first->position - second->position;
  }
  return {};
}

float qde_nodeDistance(const kgp_SpatialGraph& graph, int32_t id1, int32_t id2) {
  const std::optional<kts_Float3DVec> difference = qde_nodeDifference(graph, id1, id2);
  return difference ? float(kts_Float2DVec(*difference).norm()) : -1;
}

kts_Float3DAlt qde_fitScaledRotation(const kge_Cluster3D& points, const kge_Cluster2D& images) {
  krt_require(points.size() == images.size());
  const kts_Float3DVec pointCentre = points.center();
  const kts_Float3DVec imageCentre(images.center());
  if (liesInOnePoint(points) || liesInOnePoint(images)) return {imageCentre, kts_Float3DMat()};
  kts_Float3DMat scatter, correlation;
  for (int32_t i = 0; i < points.size(); ++i) {
    const kts_Float3DVec point = points[i] - pointCentre;
    scatter += outerProduct(point, point);
    correlation += outerProduct(kts_Float3DVec(images[i]) - imageCentre, point);
  }
  const kts_Float3DMat fit =
      hasNoArea(scatter) ? fitSimilarity(scatter, correlation) : fitRows(scatter, correlation);
  const kts_Float3DMat rotation =
      nearestScaledRotation({fit.m00, fit.m01, fit.m02}, {fit.m10, fit.m11, fit.m12});
  return {imageCentre - rotation.map(pointCentre), rotation};
}

kts_Float3DAlt qde_rotationBetweenGraphs(const kgp_SpatialGraph& reference,
                                         const kgp_SpatialGraph& graph) {
  kbs_IntArr ids = reference.idArr(kgp_ALL_NODES).intersection(graph.idArr(kgp_ALL_NODES));
  ids.select(ids, ids.indicesGreater(-1));
  return qde_fitScaledRotation(reference.cluster3DOfIndices(reference.indexArrOfIds(ids)),
                               graph.cluster2DOfIndices(graph.indexArrOfIds(ids)));
}

kts_Float3DAlt qde_requirePose(const kgp_SpatialGraph& reference, const kgp_SpatialGraph& graph) {
  const kts_Float3DAlt pose = qde_rotationBetweenGraphs(reference, graph);
  krt_require(pose.mat.det() != 0);
  return pose;
}
