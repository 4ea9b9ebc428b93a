/*
 * Searches each scan node on a single bit image at full scale and fits the reference graph to the
 * result. The start graph is placed first, which gives the expected positions and the work image.
 * scanNodes then writes the best window of each node to `search_`, and the confidence, the graph
 * and the optional shape correction are derived from there.
 */
#include "bitfeature/landmark/local_scan_detector.h"

#include "detector/best_half.h"
#include "kernel/basic/object_collection.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qbf_LocalScanDetector, qbf_ScanNodeDetector);

void qbf_LocalScanDetector::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("patch width =       ", patchWidth);
  io("patch height =      ", patchHeight);
  io("scan width =        ", scanWidth);
  io("scan height =       ", scanHeight);
  graphAndFeatureFields(io);
  shapeModelFields(io);
  nodeFields(io);
}

float qbf_LocalScanDetector::locate(const kim_ByteImage& image, const kgp_SpatialGraph& in,
                                    kgp_SpatialGraph& out) {
  constexpr float samplingDistance = 2.0f;
  if (!search_->place(in, refGraph.as<kgp_SpatialGraph>(), nodes, reach(0))) {
    out = in;
    return 0;
  }
  if (nodes.size() > 0) scanNodes(search_->cutOut(image, samplingDistance, true));
  // What keepBestHalf returns goes into the confidence, and its choice must be made before the
  // graph follows the nodes.
  const float confidence = qde_foundNodesConfidence(search_->scores, search_->keepBestHalf());

  kgp_SpatialGraph& graph = search_->followFoundNodes();
  if (pcaMap) correctShape(graph, graph);
  out = graph;
  return confidence;
}

void qbf_LocalScanDetector::scanNodes(const kim_ByteImage& workImage) {
  const auto& features = featureArr.as<kbs_ObjectCollection>();
  krt_require(features.size() >= nodes.size());
  qbf_Scanner& scanner = *scanner_;
  scanner.patchWidth = patchWidth;
  scanner.patchHeight = patchHeight;
  scanner.init(workImage, bitParam.as<qbf_BitParam>());  // at scale 1, without a border
  krt_require(scanner.hasBits());

  for (int32_t node = 0; node < nodes.size(); ++node) {
    const auto& feature = features.elementAs<qbf_Feature>(features.idAt(node));
    search_->found[node] = search_->expected[node];
    scanner.setRegion(searchRect(node, 0));
    // Without a region the node stays at its expected position and keeps the score it had.
    if (scanner.region().width() == 0) continue;
    const qbf_BestWindow best = scanner.cursor().bestWindow(feature, scanner.patchSize());
    search_->scores[node] = best.activity;
    // A window's position is its upper left corner, while nodes are centres: for a 24 x 24 patch,
    // corner (10, 20) becomes (22, 32).
    search_->found[node] = {float(best.position.x) + float(patchWidth) * 0.5f,
                            float(best.position.y) + float(patchHeight) * 0.5f};
  }
}
