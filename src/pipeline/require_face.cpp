#include "pipeline/require_face.h"

#include <cmath>

#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "pipeline/common_dcr.h"

static bool lieApart(const kgp_SpatialNode& a, const kgp_SpatialNode& b) {
  return a.position.x != b.position.x || a.position.y != b.position.y;
}

void kpi_requireFace(const kpi_CommonDCR& record) {
  krt_require(record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE).size() > 0);

  const auto& landmarks = record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  bool hasExtent = false;
  for (int32_t i = 0; i < landmarks.nodeCount(); ++i) {
    const kgp_SpatialNode& node = landmarks.node(i);
    krt_require(std::isfinite(node.position.x) && std::isfinite(node.position.y));
    hasExtent = hasExtent || lieApart(node, landmarks.node(0));
  }
  krt_require(hasExtent || landmarks.nodeCount() < 2);

  // A maker may align the face by its eyes alone, wherever the other landmarks are.
  const int32_t leftEye = landmarks.indexOfId(0), rightEye = landmarks.indexOfId(1);
  if (leftEye >= 0 && rightEye >= 0)
    krt_require(lieApart(landmarks.node(leftEye), landmarks.node(rightEye)));
}
