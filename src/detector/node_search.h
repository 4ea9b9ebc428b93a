// The common steps of the landmark detectors that search each node near the place where it is
// expected.
//
// The start graph is aligned with a reference graph, and a small work image is cut out of the
// picture in that frame. The detector then finds its nodes there, and the reference graph follows
// them back into the picture:
//
//   if (!search.place(start, refGraph, nodes, reach)) return giveUp();
//   scan(search.cutOut(image, 2.0f, true), search.expected, search.found, search.scores);
//   search.keepBestHalf();
//   out = search.followFoundNodes();
#pragma once

#include "geometry/rbf_map2d.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "kernel/basic/number_arrs.h"

class qde_NodeSearch {
 public:
  // One entry for each node, in the coordinates of the work image. `place` sizes all three and
  // fills the first; the detector fills the others. A score of 0 or more means found.
  kge_Cluster2D expected;
  kge_Cluster2D found;
  kbs_FloatArr scores;

  // `nodes` are given in the frame of the reference graph. A search looks as far as `reach` to each
  // side of a node. False, with all scores -1, when the work image would have no sensible size.
  // Fatal when the nodes and their reach alone span more than kim_MAX_FACE_SIDE.
  bool place(const kgp_SpatialGraph& start, const kgp_SpatialGraph& refGraph,
             const kge_Cluster2D& nodes, const kts_Float2DVec& reach);
  const kim_ByteImage& cutOut(const kim_ByteImage& image, float samplingDistance, bool bilinear);

  // Gives the score -1 to the nodes that lie farther than this from where the others put them. A
  // distance of 0 or less switches the test off.
  void markOutliers(float distance);
  // Two ways to keep nodes that were not found from pulling the graph: they stay where they were
  // expected, or they leave `expected` and `found`. The second returns the nodes that remain.
  void resetUndetected();
  kbs_IntArr keepBestHalf();

  // The reference graph, bent onto the found nodes, in the coordinates of the picture. Nodes that
  // were all found in one place only shift it. Call it once after each `place`.
  kgp_SpatialGraph& followFoundNodes();

 private:
  kts_Float2DAlt toWorkImage_;
  int32_t width_ = 0;
  int32_t height_ = 0;
  kgp_SpatialGraph graph_;
  kge_RBFMap2D warp_;
  kim_ByteImage workImage_;
  kbs_ByteArr warpBuffer_;
};

// Appends copies of the source's nodes whose ids the graph lacks.
void qde_appendMissingNodes(const kgp_SpatialGraph& source, kgp_SpatialGraph& graph);
