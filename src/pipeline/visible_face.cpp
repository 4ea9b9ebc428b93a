#include "pipeline/visible_face.h"

#include <cmath>

#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "pipeline/no_face.h"

static bool lieApart(const kgp_SpatialNode& a, const kgp_SpatialNode& b) {
  return a.position.x != b.position.x || a.position.y != b.position.y;
}

static bool isInside(const kgp_SpatialNode& node, const kim_ByteImage& picture) {
  const kts_Float3DVec& position = node.position;
  return position.x >= 0 && position.x < float(picture.width()) &&  //
         position.y >= 0 && position.y < float(picture.height());
}

bool kpi_hasVisibleFace(const kpi_CommonDCR& record) {
  if (kpi_hasNoFace(record)) return false;
  const auto& picture = record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  const auto& landmarks = record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  bool hasExtent = false;
  bool anyInside = false;
  for (int32_t i = 0; i < landmarks.nodeCount(); ++i) {
    const kgp_SpatialNode& node = landmarks.node(i);
    krt_require(std::isfinite(node.position.x) && std::isfinite(node.position.y));
    hasExtent = hasExtent || lieApart(node, landmarks.node(0));
    anyInside = anyInside || isInside(node, picture);
  }
  krt_require(hasExtent || landmarks.nodeCount() < 2);

  // A maker may align the face by its eyes alone, wherever the other landmarks are.
  const int32_t leftEye = landmarks.indexOfId(0), rightEye = landmarks.indexOfId(1);
  if (leftEye < 0 || rightEye < 0) return anyInside;
  const kgp_SpatialNode& left = landmarks.node(leftEye);
  const kgp_SpatialNode& right = landmarks.node(rightEye);
  krt_require(lieApart(left, right));
  return isInside(left, picture) || isInside(right, picture);
}

void kpi_leaveFaceOut(kpi_CommonDCR& record) {
  record.items().remove(kpi_MAIN_VISUAL_CUE);
  record.setApproved(false);
}
