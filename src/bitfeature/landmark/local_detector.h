// The interface of the bit-feature landmark detectors. It is no qde_LocalDetector.
#pragma once

#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "kernel/basic/float_arr.h"

class qbf_LocalDetector : public kbs_ObjectImpl<qbf_LocalDetector, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other of this interface

  // Refines a graph that lies roughly on a face, and returns the confidence. `in` and `out` may be
  // the same graph.
  virtual float locate(const kim_ByteImage& image, const kgp_SpatialGraph& in,
                       kgp_SpatialGraph& out) = 0;
  // How well the last `locate` found each scan node. Fatal by default.
  virtual kbs_FloatArr nodeActivities() const;
};
