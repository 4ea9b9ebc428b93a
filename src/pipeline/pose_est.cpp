#include "pipeline/pose_est.h"

#include <cfloat>
#include <optional>
#include <vector>

#include "graph/graph_pair.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/no_face.h"
#include "pipeline/triangle_pose.h"

KBS_CLASS(kpi_PoseEst, kpi_Module);

namespace {

using Pose = std::optional<kts_Float3DMat>;

// The nodes that the reference graph and the picture's graph have in common.
struct Matches {
  std::vector<kpi_Landmark> all;
  std::vector<kpi_Landmark> judges;
  std::vector<std::optional<kpi_Landmark>> vertices;  // by index in the reference graph

  Matches(const kpi_PoseEst& module, const kgp_SpatialGraph& graph) {
    const auto& reference = module.referenceGraph.as<kgp_SpatialGraph>();
    vertices.resize(size_t(reference.nodeCount()));
    for (int32_t i = 0; i < reference.nodeCount(); ++i) {
      const int32_t index = graph.indexOfId(reference.node(i).id);
      if (index < 0) continue;
      const kgp_SpatialNode& node = graph.node(index);
      all.push_back({reference.node(i).position, kts_Float2DVec(node.position)});
      if (!node.isIn(module.selectGroupMask)) continue;
      vertices[size_t(i)] = all.back();
      if (node.isIn(module.evaluationGroupMask)) judges.push_back(all.back());
    }
  }

  const std::optional<kpi_Landmark>& vertex(int32_t index) const {
    krt_require(index >= 0 && size_t(index) < vertices.size());
    return vertices[size_t(index)];
  }
};

// Calls visit(pose, scale, residual).
template <class Visit>
void forEachProposal(const kts_Int3DVecArr& triangles, const Matches& matches, const Visit& visit) {
  for (const kts_Int3DVec& triangle : triangles) {
    const auto& a = matches.vertex(triangle.x);
    const auto& b = matches.vertex(triangle.y);
    const auto& c = matches.vertex(triangle.z);
    if (!a || !b || !c) continue;
    const kpi_TrianglePoses proposal = kpi_trianglePoses(*a, *b, *c);
    for (const kts_Float3DMat& pose : proposal.poses)
      visit(pose, proposal.scale, kpi_poseResidual(pose, *a, matches.judges));
  }
}

Pose bestProposal(const kts_Int3DVecArr& triangles, const Matches& matches) {
  Pose best;
  float leastResidual = FLT_MAX;
  forEachProposal(triangles, matches, [&](const kts_Float3DMat& pose, float, float residual) {
    if (!(residual < leastResidual)) return;
    leastResidual = residual;
    best = pose;
  });
  return best;
}

Pose meanProposal(const kts_Int3DVecArr& triangles, const Matches& matches, float threshold) {
  kpi_PoseMean mean;
  forEachProposal(triangles, matches, [&](const kts_Float3DMat& pose, float scale, float residual) {
    const float margin = threshold - residual;
    if (margin >= 0) mean.add(pose, scale, margin * margin);
  });
  return mean.isEmpty() ? Pose() : mean.pose();
}

// A flat reference graph, for one, fits with zeros or NaN.
bool isUsable(const kts_Float3DMat& m) {
  const std::array elements = {m.m00, m.m01, m.m02, m.m10, m.m11, m.m12, m.m20, m.m21, m.m22};
  return std::all_of(elements.begin(), elements.end(), [](float e) { return std::isfinite(e); }) &&
         std::any_of(elements.begin(), elements.end(), [](float e) { return e != 0; });
}

Pose linearFit(const Matches& matches) {
  if (matches.all.empty()) return {};
  kts_Float3DVecArr reference, seen;
  for (const kpi_Landmark& landmark : matches.all) {
    reference.append(landmark.reference);
    seen.append(kts_Float3DVec(landmark.seen));
  }
  const kts_Float3DMat fit = kgp_fitLinearMap3D(reference, seen, true);
  return isUsable(fit) ? fit : Pose();
}

}  // namespace

void kpi_PoseEst::inProcess() {
  if (kpi_hasNoFace(record_, inGraphId)) return;
  krt_require(poseEstimationMode == kpi_LINEAR_RANSAC);
  auto* graph = &record_.item<kgp_SpatialGraph>(inGraphId);
  if (outGraphId != inGraphId) {
    krt_require(outGraphId == kpi_MAIN_SPATIAL_GRAPH);
    graph = &(record_.make<kgp_SpatialGraph>(outGraphId) = *graph);
  }

  const Matches matches(*this, *graph);
  Pose pose = maximalAverageNodeDeviation > 0
                  ? meanProposal(triangleArr, matches, maximalAverageNodeDeviation)
                  : bestProposal(triangleArr, matches);
  if (!pose) pose = linearFit(matches);
  graph->principalMat = pose.value_or(kts_Float3DMat::diagonal(1));
  // The pose item, which a finder wrote, would come before the matrix.
  if (pose && outGraphId == kpi_MAIN_SPATIAL_GRAPH) record_.items().remove(kpi_POSE_INFO);

  if (const kgr_GraphicsPtr& target = sharedRef()) {
    graph->paintPrincipalAxes(0, 0, *target);
    target->refresh();
  }
}

void kpi_PoseEst::resolveRefs() {
  krt_require(referenceGraph.get());
  referenceGraph.link.makeInline();
}

void kpi_PoseEst::clear() {
  referenceGraph.clear();
  triangleArr.clear();
  kpi_Module::clear();
}

void kpi_PoseEst::fields(kbs_FieldIo& io) {
  io.label("kpi_PoseEst version =            ");
  const int32_t version = io.inlineVersion(202);
  io.lineEnd();
  io("in graph id =                    ", inGraphId, kpi_objectIdNames);
  io("out graph id =                   ", outGraphId, kpi_objectIdNames);
  io("select group mask =              ", selectGroupMask);
  io("evaluation group mask =          ", evaluationGroupMask);
  io("pose estimation mode =           ", poseEstimationMode, kpi_poseEstModeNames);
  io.exactLabel("reference graph ");
  if (version > 200)
    io.value(referenceGraph);
  else
    kbs_readFileLink(io.in(), referenceGraph.link);
  io.lineEnd();
  io("triangle arr =                   ", triangleArr);
  if (float dropped = 0; version < 202) io("trafo threshold =", dropped);
  io("maximal average node deviation = ", maximalAverageNodeDeviation);
  endComment(io);
}
