// The Gabor magnitudes at fixed points of a face: the work state of both Gabor gender features.
#pragma once

#include "gabor/on_demand_jet_image.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"

class qgc_FaceJets {
 public:
  kgc_GaborParam bank;

  // Turns, scales and shifts the face onto the frame, a graph in a square work image, and takes the
  // jets at the points of that image. The result lasts until the next call.
  const kbs_FloatArr& magnitudes(const kim_ByteImage& image, const kgp_SpatialGraph& graph,
                                 const kgp_SpatialGraph& frame, int32_t side,
                                 const kge_Cluster2D& points);

 private:
  kim_ByteImage workImage_;
  kgc_APhSpcCueImg jetImage_;
  kgc_APhHomCueArr jets_;
  kbs_FloatArr magnitudes_;
};
