/*
 * Streams the fields that both scan detectors share and works out where a node is searched. The
 * derived classes call the field pieces, and the order of their calls is the stream's layout. In
 * text, nodeFields handles positions, names and tags together; in binary, the positions have
 * already passed in graphAndFeatureFields. The search rectangle is centred on the expected
 * position in `search_`, so the graph must be placed before.
 */
#include "bitfeature/landmark/scan_node_detector.h"

#include "graph/linear_shape_model.h"
#include "kernel/basic/field_io.h"
#include "kernel/runtime/convert.h"

void qbf_ScanNodeDetector::graphAndFeatureFields(kbs_FieldIo& io) {
  io("ref graph =         ", refGraph);
  if (!io.isText()) io.value(nodes);
  io("feature arr =       ", featureArr);
  io("bit param =         ", bitParam);
}

void qbf_ScanNodeDetector::shapeModelFields(kbs_FieldIo& io) {
  io("pca map =           ", pcaMap);
  io("dim pca sub space = ", dimPcaSubSpace);
}

void qbf_ScanNodeDetector::nodeFields(kbs_FieldIo& io) {
  if (io.isText()) {
    io.label("nodes = ");
    if (io.reading())
      nodes.setSize(io.in().readCount(1));
    else
      io.out().writeI32(nodes.size());
    io.lineEnd();
  } else {
    io.value(nodeTags);
    io.value(nodeNames);
  }
  // The search needs neither names nor tags, so a wrong number of them is put right.
  nodeNames.setSize(nodes.size());
  nodeTags.setSize(nodes.size());
  if (io.isText())
    for (int32_t node = 0; node < nodes.size(); ++node) nodeLine(io, node);
}

void qbf_ScanNodeDetector::nodeLine(kbs_FieldIo& io, int32_t node) {
  io.value(nodeNames[node]);
  io.text(" ");
  io.value(nodeTags[node]);
  io.text(" ");
  io.value(nodes[node]);
  io.lineEnd();
}

// Half the window in pixels plus half the scan range: patch 24, scaleExp 1 and scan 20 give (48 +
// 20) / 2 = 34.
kts_Float2DVec qbf_ScanNodeDetector::reach(int32_t scaleExp) const {
  krt_require(scaleExp >= 0 && scaleExp < 32);
  return {float((int64_t(patchWidth) << scaleExp) + scanWidth) * 0.5f,
          float((int64_t(patchHeight) << scaleExp) + scanHeight) * 0.5f};
}

// With that reach, a node expected at 100 is searched from 66 to 134, which lets a window of 48
// pixels move by 20.
kts_IntRect qbf_ScanNodeDetector::searchRect(int32_t node, int32_t scaleExp) const {
  const kts_Float2DVec min = search_->expected[node] - reach(scaleExp);
  const kts_Float2DVec max = search_->expected[node] + reach(scaleExp);
  return {krt_roundToInt32(min.x), krt_roundToInt32(min.y), krt_roundToInt32(max.x),
          krt_roundToInt32(max.y)};
}

void qbf_ScanNodeDetector::correctShape(const kgp_SpatialGraph& in, kgp_SpatialGraph& out) const {
  kgp_LinearShapeModel::of(pcaMap.as<kbs_Object>()).correct(in, dimPcaSubSpace, out);
}
