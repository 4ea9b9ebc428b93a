// The interface of what carries the landmarks of a face from one frame to the next, without a
// detector.
#pragma once

#include "graph/spatial_graph.h"
#include "image/image.h"

class qtr_Flow : public kbs_ObjectImpl<qtr_Flow, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other flow

  // The graph's principal matrix is the pose of the head.
  virtual void init(const kim_Image& image, const kgp_SpatialGraph& graph) = 0;
  // `out` becomes that graph, moved onto the next frame. Returns the confidence, which is above 0
  // while the face is followed.
  virtual float track(const kim_Image& image, kgp_SpatialGraph& out) = 0;
};
