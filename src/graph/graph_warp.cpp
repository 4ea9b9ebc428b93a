// Warping a graph by the correspondence of two others: a linear map M of the plane that carries the
// points P of one as well as possible onto the points Q of the other, and what it leaves at each P,
// weighted by the inverse distance.
#include <cmath>
#include <vector>

#include "graph/spatial_graph.h"
#include "tensor/double_points.h"

namespace {

using Points = std::vector<kts_Float2DVec>;

kts_Double2DVec mean(const Points& points) {
  kts_Double2DVec sum;
  for (const kts_Float2DVec& p : points) sum += kts_Double2DVec(p);
  return sum *= double(float(1.0 / double(points.size())));
}

kts_Double2DMat fitMatrix(const Points& p, const Points& q) {
  double xx = 0, yy = 0, xy = 0;                // of p
  double xToX = 0, yToX = 0, xToY = 0, yToY = 0;  // of p and q
  for (size_t i = 0; i < p.size(); ++i) {
    const kts_Double2DVec a(p[i]);
    const kts_Double2DVec b(q[i]);
    xx += a.x * a.x;
    yy += a.y * a.y;
    xy += a.x * a.y;
    xToX += a.x * b.x;
    yToX += a.y * b.x;
    xToY += a.x * b.y;
    yToY += a.y * b.y;
  }
  if (p.size() > 2) {
    const double det = xx * yy - xy * xy;
    if (det > 1e-30)
      return {(xToX * yy - yToX * xy) / det, (yToX * xx - xToX * xy) / det,
              (xToY * yy - yToY * xy) / det, (yToY * xx - xToY * xy) / det};
  } else if (const double square = xx + yy; square > 1e-30) {  // rotation and scale
    const double a = (xToX + yToY) / square;
    const double b = (xToY - yToX) / square;
    return {a, -b, b, a};
  }
  return {1, 0, 0, 1};
}

}  // namespace

kgp_SpatialGraph& kgp_SpatialGraph::warp(const kgp_SpatialGraph& in, const kgp_SpatialGraph& graphA,
                                         const kgp_SpatialGraph& graphB, kbs_Flags mask) {
  Points from;
  Points to;
  for (int32_t i = 0; i < graphA.nodeCount(); ++i) {
    if (!graphA.isIn(i, mask)) continue;
    from.emplace_back(graphA.position(i));
    to.emplace_back(graphB.node(i).position);
  }
  *this = in;
  if (from.empty()) return *this;

  const kts_Double2DVec centerA = mean(from);
  const kts_Double2DVec centerB = mean(to);
  if (from.size() == 1) {
    translateAll(kts_Float3DVec(kts_Float2DVec(centerB - centerA)));
    return *this;
  }

  Points p;
  Points q;
  for (size_t i = 0; i < from.size(); ++i) {
    p.push_back(from[i] - kts_Float2DVec(centerA));
    q.push_back(to[i] - kts_Float2DVec(centerB));
  }
  const kts_Double2DMat matrix = fitMatrix(p, q);
  for (size_t i = 0; i < p.size(); ++i)  // from here on q holds what the matrix leaves
    q[i] -= kts_Float2DVec(matrix * kts_Double2DVec(p[i]));

  for (int32_t k = 0; k < nodeCount(); ++k) {
    const kts_Double2DVec d(position(k).x, position(k).y);
    kts_Double2DVec rest;
    double weights = 0;
    for (size_t i = 0; i < from.size(); ++i) {
      const float distance = float((d - kts_Double2DVec(from[i])).norm());
      const double weight = distance < 1e-10f ? 1e10 : double(1 / distance);
      rest += kts_Double2DVec(weight * q[i].x, weight * q[i].y);
      weights += weight;
    }
    kts_Double2DVec moved = matrix * (d - centerA) + centerB;
    if (weights != 0) moved += kts_Double2DVec(rest.x / weights, rest.y / weights);
    position(k) = kts_Float3DVec(kts_Float2DVec(moved));
  }
  return *this;
}
