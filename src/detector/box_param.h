// Makes a face box of landmarks. Its size follows their spread, the root mean square distance from
// their centre.
#pragma once

#include "graph/spatial_graph.h"

class qde_BoxParam : public kbs_ObjectImpl<qde_BoxParam, kbs_Object> {
 public:
  float aspectRatio = 1;  // the width is multiplied by it, the height divided
  float scale = 1;        // the box's size in spreads
  kts_Float2DVec offset;  // of the box's centre, in box sizes

  kts_FloatRect boxOfGraph(const kgp_SpatialGraph& graph) const;

  void fields(kbs_FieldIo& io);
};
