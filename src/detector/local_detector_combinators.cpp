/*
 * Runs member detectors either in a chain, where each refines the graph that the one before left,
 * or side by side from one start graph. In the second case the results are collected in member
 * order, and a fusion function chosen by name reduces them to one graph and one confidence. Both
 * ways work on local graphs and write the caller's result last, because it may be the same object
 * as the start graph. Nesting guards cover the recursion into members that are combinators
 * themselves.
 */
#include "detector/local_detector_combinators.h"

#include <limits>
#include <set>
#include <vector>

#include "kernel/basic/float_arr.h"
#include "kernel/runtime/nesting.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qde_LocalDetectorSequence, qde_LocalDetector);
KBS_CLASS(qde_LocalDetectorPrlArr, qde_LocalDetector);

namespace {

kts_Float2DVec meanRefPose(const kbs_ObjectCollection& members) {
  // A list of files may name a detector that holds the same list.
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);
  kts_Float2DVec sum;
  // Without members there is no mean, and the division below would be by zero.
  if (members.size() == 0) return sum;
  for (int32_t i = 0; i < members.size(); ++i)
    sum += members.elementAs<qde_LocalDetector>(members.idAt(i)).refPose();
  return sum *= float(1.0 / members.size());
}

struct Located {
  kgp_SpatialGraph graph;
  float conf = 0;
};
using Fusion = Located (*)(const std::vector<Located>& results);

Located mostConfident(const std::vector<Located>& results) {
  // Starting at the lowest float lets a negative confidence win too, such as -0.2 over -0.5. The
  // strict comparison gives a tie to the earlier member, and NaN never wins.
  Located best = {{}, std::numeric_limits<float>::lowest()};
  for (const Located& result : results)
    if (result.conf > best.conf) best = result;
  return best;
}

// A member that found nothing hands the start graph back, which would hide the finds of the others.
Located appendNodes(const std::vector<Located>& results) {
  std::set<int32_t> found;
  for (const auto& [graph, conf] : results)
    for (int32_t i = 0; conf > 0 && i < graph.nodeCount(); ++i) found.insert(graph.node(i).id);
  // Picks indices, not ids. If the others found the ids 1 and 2, a member without confidence that
  // holds 1, 2 and 3 adds only its node 3. Two members that found the same id both add it, so ids
  // can repeat in the result.
  const auto keptNodes = [&](const Located& result) {
    kbs_IntArr kept;
    for (int32_t i = 0; i < result.graph.nodeCount(); ++i)
      if (result.conf > 0 || found.count(result.graph.node(i).id) == 0) kept.append(i);
    return kept;
  };

  Located all = results[0];
  all.graph.subGraph(results[0].graph, keptNodes(results[0]), kgp_NODE_INDEX, nullptr);
  for (size_t member = 1; member < results.size(); ++member) {
    const kgp_SpatialGraph& graph = results[member].graph;
    for (const int32_t i : keptNodes(results[member])) *all.graph.appendNode() = graph.node(i);
    all.conf += results[member].conf;
  }
  // The mean counts the members without confidence too: 0.9 and -0.3 give 0.3. If it comes out
  // negative, locateInImage drops the joined graph and returns the start.
  all.conf = float(double(all.conf) / double(results.size()));
  return all;
}

// `weights` has one entry for each node of `sums`.
void addWeightedNode(kgp_SpatialNode node, float weight, kgp_SpatialGraph& sums,
                     kbs_FloatArr& weights) {
  // The node is a copy, so the member's own graph keeps its positions. Until fuseGraphs divides by
  // the weights, `sums` holds weighted sums, not places in the picture.
  node.position *= weight;
  if (const int32_t known = sums.indexOfId(node.id); known >= 0) {
    sums.node(known).position += node.position;
    weights[known] += weight;
  } else {
    *sums.appendNode() = node;
    weights.append(weight);
  }
}

// Sums first and divides at the end. A node at x = 10 with confidence 0.6 and the same id at x =
// 20 with 0.2 add up to 10 over a weight of 0.8, which gives 12.5. Each node has its own weight,
// because not every member need contain it.
Located fuseGraphs(const std::vector<Located>& results) {
  kgp_SpatialGraph fused;
  fused.principalMat = {};
  kbs_FloatArr weights;
  float total = 0;
  int32_t confident = 0;
  for (const auto& [graph, conf] : results) {
    // Written as a negation so that NaN is skipped as well and can't spoil the sums.
    if (!(conf > 0)) continue;
    fused.principalMat += kts_Float3DMat(graph.principalMat) *= conf;
    total += conf;
    ++confident;
    for (int32_t i = 0; i < graph.nodeCount(); ++i)
      addWeightedNode(graph.node(i), conf, fused, weights);
  }
  if (confident == 0) return {{}, -1};  // The landmarks stay as they are.
  fused.principalMat *= 1 / total;
  for (int32_t i = 0; i < fused.nodeCount(); ++i) fused.node(i).position *= 1 / weights[i];
  // Unlike in appendNodes, only the confident members count here: 0.6, 0.2 and -1 give 0.4.
  return {fused, float(double(total) / confident)};
}

Fusion fusionNamed(const kbs_String& method) {
  if (method.isEmpty() || method == "max conf") return mostConfident;
  if (method == "append nodes") return appendNodes;
  krt_require(method == "fuse graphs");
  return fuseGraphs;
}

}  // namespace

kts_Float2DVec qde_LocalDetectorSequence::refPose() const { return meanRefPose(sequence); }

float qde_LocalDetectorSequence::locateInImage(const kim_Image& image,
                                               const kgp_SpatialGraph& start,
                                               kgp_SpatialGraph& result) {
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);
  // Each member reads and writes this copy, so a later one sees the moved landmarks while the
  // caller's graph stays untouched until the end.
  kgp_SpatialGraph graph = start;
  float sum = 0;
  for (int32_t i = 0; i < sequence.size(); ++i)
    sum += sequence.elementAs<qde_LocalDetector>(i).locate(image, graph, graph);
  result = graph;
  // An empty sequence hands the start graph back with the confidence 0.
  return sequence.size() > 0 ? sum / float(sequence.size()) : 0;
}

void qde_LocalDetectorSequence::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("sequence = ", sequence);
}

kts_Float2DVec qde_LocalDetectorPrlArr::refPose() const {
  return arr ? meanRefPose(arr.as<kbs_ObjectCollection>()) : kts_Float2DVec();
}

float qde_LocalDetectorPrlArr::locateInImage(const kim_Image& image, const kgp_SpatialGraph& start,
                                             kgp_SpatialGraph& result) {
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);
  auto& members = arr.as<kbs_ObjectCollection>();
  krt_require(members.size() > 0);
  // Resolved before the members run, so an unknown method name fails before any search.
  const Fusion fuse = fusionNamed(fusionMethod);
  std::vector<Located> results(size_t(members.size()));
  for (int32_t i = 0; i < members.size(); ++i) {
    auto& [graph, conf] = results[size_t(i)];
    conf = members.elementAs<qde_LocalDetector>(members.idAt(i)).locate(image, start, graph);
  }
  const Located fused = fuse(results);
  // Only a negative confidence restores the start graph; with exactly 0 the fused graph is still
  // used.
  result = fused.conf < 0 ? start : fused.graph;
  return fused.conf < 0 ? 0 : fused.conf;
}

void qde_LocalDetectorPrlArr::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("arr = ", arr);
  // Files of version 100 carry no method. An empty one selects mostConfident.
  if (version >= 101) io("fusion method = ", fusionMethod);
}
