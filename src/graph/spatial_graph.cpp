#include "graph/spatial_graph.h"

#include "image/image_info.h"
#include "kernel/runtime/object_class.h"

kgp_SpatialGraph::kgp_SpatialGraph(const kgp_Graph& other) : kgp_SpatialGraph() { copy(other); }

kgp_SpatialGraph& kgp_SpatialGraph::operator=(const kgp_SpatialGraph& other) {
  if (this == &other) return *this;
  kgp_RawGraph::operator=(other);
  spatialTag = other.spatialTag;
  principalMat = other.principalMat;
  for (int32_t i = 0; i < nodeCount(); ++i) position(i) = other.position(i);
  return *this;
}

kbs_Object& kgp_SpatialGraph::copy(const kbs_Object& other) {
  if (const auto* graph = kbs_maybe<kgp_SpatialGraph>(&other)) return *this = *graph;
  return kgp_RawGraph::copy(other);
}

bool kgp_SpatialGraph::operator==(const kbs_Object& other) const {
  if (const auto* graph = kbs_maybe<kgp_SpatialGraph>(&other)) return equals(*graph);
  return kgp_RawGraph::descriptor().isKindOf(other.classId()) && kgp_RawGraph::operator==(other);
}

bool kgp_SpatialGraph::equals(const kgp_SpatialGraph& other) const {
  if (!rawEquals(other) || !(spatialTag == other.spatialTag) ||
      !(principalMat == other.principalMat))
    return false;
  for (int32_t i = 0; i < nodeCount(); ++i)
    if (!(position(i) == other.position(i))) return false;
  return true;
}

void kgp_SpatialGraph::clear() {
  kgp_RawGraph::clear();
  spatialTag = kbs_String();
}

const kbs_ClassId& kgp_SpatialGraph::nodeClass() const { return kgp_SpatialNode::descriptor(); }

kgp_SpatialNode* kgp_SpatialGraph::insertNode(int32_t index) {
  return static_cast<kgp_SpatialNode*>(kgp_RawGraph::insertNode(index));
}
kgp_SpatialNode* kgp_SpatialGraph::appendNode() {
  return static_cast<kgp_SpatialNode*>(kgp_RawGraph::appendNode());
}

void kgp_SpatialGraph::setPositions(const kge_Cluster2D& points) {
  krt_require(points.size() >= nodeCount());
  for (int32_t i = 0; i < nodeCount(); ++i) position(i) = kts_Float3DVec(points[i]);
}

kge_Cluster2D kgp_SpatialGraph::cluster2D(kbs_Flags mask) const {
  kge_Cluster2D points;
  points.setSize(nodeCount());
  int32_t selected = 0;
  for (int32_t i = 0; i < nodeCount(); ++i)
    if (isIn(i, mask)) points[selected++] = kts_Float2DVec(position(i));
  points.setSize(selected);
  return points;
}

kge_Cluster2D kgp_SpatialGraph::cluster2DOfIndices(const kbs_IntArr& indices) const {
  kge_Cluster2D points;
  points.setSize(indices.size());
  for (int32_t k = 0; k < indices.size(); ++k)
    points[k] = kts_Float2DVec(node(indices[k]).position);
  return points;
}

kge_Cluster3D kgp_SpatialGraph::cluster3DOfIndices(const kbs_IntArr& indices) const {
  kge_Cluster3D points;
  points.setSize(indices.size());
  for (int32_t k = 0; k < indices.size(); ++k) points[k] = node(indices[k]).position;
  return points;
}

kgp_SpatialGraph& kgp_SpatialGraph::subGraph(const kgp_SpatialGraph& source,
                                             const kbs_IntArr& references, kgp_NodeRefType type,
                                             kbs_IntArr* indices) {
  if (&source == this) return subGraph(kgp_SpatialGraph(source), references, type, indices);
  kbs_IntArr chosen;
  kgp_RawGraph::subGraph(source, references, type, &chosen);
  for (int32_t i = 0; i < chosen.size(); ++i) position(i) = source.position(chosen[i]);
  if (indices) *indices = chosen;
  return *this;
}

kts_FloatRect kgp_SpatialGraph::boundingBox(kbs_Flags mask) const {
  kts_FloatRect box;
  bool first = true;
  for (int32_t i = 0; i < nodeCount(); ++i) {
    if (!isIn(i, mask)) continue;
    const kts_Float2DVec p(position(i));
    if (first) box = kts_FloatRect(p, p);
    first = false;
    const auto include = [](float value, float& min, float& max) {
      if (min > value)
        min = value;
      else if (value > max)
        max = value;
    };
    include(p.x, box.vecMin.x, box.vecMax.x);
    include(p.y, box.vecMin.y, box.vecMax.y);
  }
  return box;
}

// Gift wrapping, clockwise on the picture from the topmost node: the next corner is the node whose
// direction turns least from the edge before.
kts_FloatPolygon kgp_SpatialGraph::boundingPolygon() const {
  kts_FloatPolygon polygon;
  const int32_t n = nodeCount();
  if (n < 1) return polygon;
  std::vector<kts_Float2DVec> points;
  for (int32_t i = 0; i < n; ++i) points.emplace_back(position(i));

  int32_t current = 0;
  for (int32_t i = n - 1; i > 0; --i)
    if (points[size_t(i)].y < points[size_t(current)].y) current = i;

  std::vector<int32_t> hull;
  std::vector<bool> onHull(static_cast<size_t>(n));
  kts_Float2DVec direction(1, 0);
  while (!onHull[size_t(current)]) {
    krt_require(hull.size() < size_t(kim_ImageInfo::maxCorners));
    onHull[size_t(current)] = true;
    hull.push_back(current);
    const kts_Float2DVec corner = points[size_t(current)];
    kts_Float2DVec nextDirection = direction;
    float bestCosine = -1;
    for (int32_t j = n - 1; j >= 0; --j) {
      kts_Float2DVec d = points[size_t(j)] - corner;
      if (d.x == 0 && d.y == 0) continue;
      const float cosine = direction * d.normalize();
      if (!(cosine > bestCosine)) continue;
      bestCosine = cosine;
      current = j;
      nextDirection = d;
    }
    direction = nextDirection;
  }
  // The walk may close on a later corner than the first.
  const auto start = std::find(hull.begin(), hull.end(), current);
  polygon.setSize(int32_t(hull.end() - start));
  for (int32_t i = 0; i < polygon.size(); ++i) polygon[i] = points[size_t(start[i])];
  return polygon;
}

KBS_CLASS(kgp_SpatialGraph, kgp_RawGraph);
