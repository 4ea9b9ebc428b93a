#include "detector/node_search.h"

#include <algorithm>

#include "detector/best_half.h"
#include "graph/graph_pair.h"
#include "image/face_side.h"
#include "image/preprocess/warp.h"

// False for NaN too.
static bool isSensibleSide(float pixels) { return pixels >= 1 && pixels <= kim_MAX_FACE_SIDE; }

static bool allFinite(const kge_Cluster2D& points) {
  return std::all_of(points.begin(), points.end(), [](const kts_Float2DVec& point) {
    return std::isfinite(point.x) && std::isfinite(point.y);
  });
}

bool qde_NodeSearch::place(const kgp_SpatialGraph& start, const kgp_SpatialGraph& refGraph,
                           const kge_Cluster2D& nodes, const kts_Float2DVec& reach) {
  toWorkImage_ = kgp_alt2D(start, refGraph, kts_RIGID_MIRROR);
  graph_ = start;
  graph_.transform2D(toWorkImage_, kgp_ALL_NODES);
  kgp_initRbfMap2D(refGraph, graph_, warp_, kts_RIGID_MIRROR, kge_RBF_LINEAR);
  warp_.mapCluster(nodes, expected);
  graph_ = refGraph;
  graph_.transform2D(warp_, kgp_ALL_NODES);

  found.setSize(nodes.size());
  scores.setSize(nodes.size());
  scores.fill(-1);

  // One more pixel keeps the rounded search rectangles inside.
  const kts_Float2DVec margin = reach + kts_Float2DVec(1, 1);
  // A model that asks for too much is fatal. Landmarks that stretch it too far only find nothing.
  const kts_FloatRect inModel = nodes.boundingBox();
  for (const float side : {inModel.width() + 2 * margin.x, inModel.height() + 2 * margin.y})
    krt_require(!(side > kim_MAX_FACE_SIDE));
  const kts_FloatRect box = expected.boundingBox();
  const kts_Float2DVec corner = box.vecMin - margin;
  const kts_Float2DVec size = (box.vecMax + margin) - corner;
  if (!allFinite(expected) || !isSensibleSide(size.x) || !isSensibleSide(size.y)) return false;
  width_ = int32_t(size.x);
  height_ = int32_t(size.y);

  const kts_Float2DVec shift(-corner.x, -corner.y);
  expected += shift;
  graph_.translate2D(shift, kgp_ALL_NODES);
  toWorkImage_.vec += shift;
  return true;
}

const kim_ByteImage& qde_NodeSearch::cutOut(const kim_ByteImage& image, float samplingDistance,
                                            bool bilinear) {
  kim_warp(workImage_, image, toWorkImage_, width_, height_, warpBuffer_, samplingDistance,
           bilinear);
  return workImage_;
}

void qde_NodeSearch::markOutliers(float distance) {
  if (!(distance > 0)) return;
  const kts_Float2DAlt consensus = expected.alt(found, kts_RIGID);
  for (int32_t i = 0; i < scores.size(); ++i)
    if (float((found[i] - consensus.map(expected[i])).sqrNorm()) > distance * distance)
      scores[i] = -1;
}

void qde_NodeSearch::resetUndetected() {
  for (int32_t i = 0; i < scores.size(); ++i)
    if (scores[i] < 0) found[i] = expected[i];
}

kbs_IntArr qde_NodeSearch::keepBestHalf() {
  const kbs_IntArr kept = qde_bestHalf(scores);
  expected = qde_selectPoints(expected, kept);
  found = qde_selectPoints(found, kept);
  return kept;
}

kgp_SpatialGraph& qde_NodeSearch::followFoundNodes() {
  warp_.setType(kge_RBF_LINEAR);
  // The work image shows every face unmirrored. A fit that could mirror would turn the face over
  // when the found nodes lie nearly on a line, such as the corners of the eyes.
  warp_.setAltType(kts_RIGID);
  warp_.setSrcCluster(expected, true);
  warp_.setDstCluster(found, true);
  warp_.init();
  // Several nodes in one place tell neither size nor roll.
  if (found.size() > 1 && std::min(expected.spread(), found.spread()) < 1)
    graph_.translate2D(found.center() - expected.center(), kgp_ALL_NODES);
  else
    graph_.transform2D(warp_, kgp_ALL_NODES);
  return graph_.transform2D(kts_Float2DAlt(toWorkImage_).invert(), kgp_ALL_NODES);
}

void qde_appendMissingNodes(const kgp_SpatialGraph& source, kgp_SpatialGraph& graph) {
  const kbs_IntArr present = graph.idArr(kgp_ALL_NODES);
  for (int32_t i = 0, count = source.nodeCount(); i < count; ++i)
    if (std::find(present.begin(), present.end(), source.node(i).id) == present.end())
      *graph.appendNode() = source.node(i);
}
