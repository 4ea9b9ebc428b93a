// Tells a picture's information where its face is.
#pragma once

#include "graph/spatial_graph.h"
#include "image/image_info.h"

inline void kpi_setOutline(kim_ImageInfo& info, const kgp_SpatialGraph& graph) {
  info.boundingBox = graph.boundingBox(kgp_ALL_NODES);
  info.boundingPolygon = graph.boundingPolygon();
}
