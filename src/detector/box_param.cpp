/*
 * Derives a face box from the centre and spread of a graph's nodes, and lists its settings as
 * fields.
 */
#include "detector/box_param.h"

#include <cmath>

#include "kernel/runtime/object_class.h"

KBS_CLASS(qde_BoxParam, kbs_Object);

kts_FloatRect qde_BoxParam::boxOfGraph(const kgp_SpatialGraph& graph) const {
  const int32_t count = graph.nodeCount();
  // Without nodes the mean below would divide by zero.
  if (count == 0) return {};
  const kts_Float3DVec centre = graph.center(kgp_ALL_NODES);
  float squares = 0;
  for (int32_t i = 0; i < count; ++i)
    squares = float(squares + (graph.node(i).position - centre).sqrNorm());
  // Squares of 18 over 2 nodes give a spread of 3; scale 2 makes size 6, and aspect ratio 1.5 a
  // box of 9 by 4.
  const float size = float(scale * std::sqrt(double(squares / float(count))));
  return kts_FloatRect(kts_Float2DVec(centre.x + size * offset.x, centre.y + size * offset.y),
                       aspectRatio * size, size / aspectRatio);
}

void qde_BoxParam::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("aspect ratio = ", aspectRatio);
  io("scale =        ", scale);
  io("offset =       ", offset);
}
