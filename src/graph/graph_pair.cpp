/*
 * Finds the nodes that two graphs have in common by id and computes maps and a similarity from
 * their positions. The functions on graphs first build two lists of equal length, in which equal
 * places belong together, and hand the points to the cluster or warp classes. The linear fit at
 * the end works on plain arrays instead and pairs them by index.
 */
#include "graph/graph_pair.h"

#include <algorithm>
#include <cmath>

namespace {

struct IdPairs {  // node indexA[k] belongs to node indexB[k]
  kbs_IntArr indexA;
  kbs_IntArr indexB;
};

// Both index lists are looked up from the same list of ids, which keeps them in step. If A has the
// ids 5, -1, 7 and B has 7, -1, 5, then the ids 5 and 7 give indexA = 0, 2 and indexB = 2, 0.
IdPairs pairByIds(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB) {
  const kbs_IntArr common = graphA.idArr(kgp_ALL_NODES).intersection(graphB.idArr(kgp_ALL_NODES));
  kbs_IntArr ids;
  ids.select(common, common.indicesGreater(-1));
  return {graphA.indexArrOfIds(ids), graphB.indexArrOfIds(ids)};
}

struct Clusters {
  kge_Cluster2D a;
  kge_Cluster2D b;

  Clusters(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB) {
    const IdPairs pairs = pairByIds(graphA, graphB);
    a = graphA.cluster2DOfIndices(pairs.indexA);
    b = graphB.cluster2DOfIndices(pairs.indexB);
  }
};

}  // namespace

int32_t kgp_commonNodeCount(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB) {
  return pairByIds(graphA, graphB).indexA.size();
}

kts_Float2DAlt kgp_alt2D(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB,
                         kts_AltType type) {
  const Clusters points(graphA, graphB);
  return points.a.alt(points.b, type);
}

kts_Float3DAlt kgp_alt3D(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB,
                         kts_AltType type) {
  const IdPairs pairs = pairByIds(graphA, graphB);
  return graphA.cluster3DOfIndices(pairs.indexA).alt(graphB.cluster3DOfIndices(pairs.indexB), type);
}

void kgp_initRbfMap2D(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB,
                      kge_RBFMap2D& map, kts_AltType altType, kge_RBFType rbfType) {
  const Clusters points(graphA, graphB);
  // All settings come before init(), which solves with what it finds. Solving here spares the
  // first map() the work.
  map.setType(rbfType);
  map.setAltType(altType);
  map.setSrcCluster(points.a, true);
  map.setDstCluster(points.b, true);
  map.init();
}

kge_RBFMap2D kgp_rbfMap2D(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB,
                          kts_AltType altType, kge_RBFType rbfType) {
  kge_RBFMap2D map;
  kgp_initRbfMap2D(graphA, graphB, map, altType, rbfType);
  return map;
}

void kgp_warpOnto(kgp_SpatialGraph& graph, const kgp_SpatialGraph& target) {
  const kts_Float3DMat principalMat = graph.principalMat;
  graph.transform2D(kgp_rbfMap2D(graph, target, kts_RIGID_MIRROR, kge_RBF_LINEAR), kgp_ALL_NODES);
  graph.principalMat = principalMat;
}

// The root mean square distance of the pairs, set against the smaller spread. With a spread of 20
// and each node shifted by (3, 4) the distance is 5 and the result 20 / 25 = 0.8.
float kgp_similarity(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB) {
  const Clusters points(graphA, graphB);
  const int32_t n = points.a.size();
  if (n <= 1) return 0;
  const float spread = std::min(points.b.spread(), points.a.spread());
  // Without this, coinciding points at the same place in both graphs would end in 0 / 0.
  if (double(spread) < 1e-10) return 0;
  float sum = 0;
  for (int32_t k = 0; k < n; ++k) sum = float(sum + (points.a[k] - points.b[k]).sqrNorm());
  const float distance = std::sqrt(sum / float(n));
  return spread / (distance + spread);
}

namespace {

// Uses the first `count` points, and `count` must not be 0.
kts_Float3DVec mean(const kts_Float3DVecArr& points, int32_t count) {
  kts_Float3DVec sum;
  for (int32_t i = 0; i < count; ++i) sum += points[i];
  return sum *= float(1.0 / count);
}

kts_Float3DMat product(const kts_Float3DVec& column, const kts_Float3DVec& row) {
  return {column.x * row.x, column.x * row.y, column.x * row.z, column.y * row.x, column.y * row.y,
          column.y * row.z, column.z * row.x, column.z * row.y, column.z * row.z};
}

// The columns of a scaled rotation are orthogonal and equally long. With c the last element, the
// first condition gives the others from d0 and d1, the second a quadratic equation for c squared.
void completeRotation(kts_Float3DMat& m) {
  const auto square = [](double v) { return v * v; };
  const float d0 = float(double(m.m00) * m.m02 + double(m.m10) * m.m12);
  const float d1 = float(double(m.m01) * m.m02 + double(m.m11) * m.m12);
  const float q = float((square(m.m00) + square(m.m01) + square(m.m10) + square(m.m11)) / 4 -
                        (square(m.m02) + square(m.m12)) / 2);
  // The larger root of c^4 - 2 q c^2 - (d0^2 + d1^2) / 2 = 0. For the rows (2, 0, 0) and (0, 2,
  // 0), q is 2 and c = sqrt(sqrt(4) + 2) = 2.
  float c = float(std::sqrt(std::sqrt((square(d0) + square(d1)) / 2 + square(q)) + q));
  if (!(c > 0)) return;  // points without extent
  // In a scaled rotation c has the sign of the upper left 2x2 determinant; the other sign would
  // give a mirror image.
  if (double(m.m00) * m.m11 < double(m.m10) * m.m01) c = -c;
  m.m20 = -d0 / c;
  m.m21 = -d1 / c;
  m.m22 = c;
}

}  // namespace

kts_Float3DMat kgp_fitLinearMap3D(const kts_Float3DVecArr& a, const kts_Float3DVecArr& b,
                                  bool completeThirdRow) {
  const int32_t n = a.size();
  // b may be longer than a; its surplus points are ignored.
  krt_require(n > 0 && b.size() >= n);
  const kts_Float3DVec ca = mean(a, n);
  const kts_Float3DVec cb = mean(b, n);
  kts_Float3DMat square;
  kts_Float3DMat mixed;
  for (int32_t i = 0; i < n; ++i) {
    square += product(a[i] - ca, a[i] - ca);
    mixed += product(b[i] - cb, a[i] - ca);
  }
  // The least squares solution. `square` has an inverse only if the points a don't all lie in one
  // plane, which takes at least four of them.
  kts_Float3DMat map = mixed * square.inverse();
  const auto isEmpty = [](float v) { return std::fabs(v) < 1e-20f; };
  // If all points b have the same z, their differences from the mean leave the third row of
  // `mixed` empty, and with it that of the map.
  if (completeThirdRow && isEmpty(map.m20) && isEmpty(map.m21) && isEmpty(map.m22))
    completeRotation(map);
  return map;
}
