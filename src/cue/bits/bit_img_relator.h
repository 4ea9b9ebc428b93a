// Compare two qfh_BitImgCue: blocks are cut from the first and looked for in the second. The score,
// 0 to 1, tells how many of them move as their neighbours do (displacement_groups.h).
#pragma once

#include "cue/bits/displacement_groups.h"
#include "cue/relator.h"
#include "geometry/rbf_map2d.h"
#include "graph/spatial_graph.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"

class qfh_BitImgCue;

// The blocks lie at the nodes of a graph, which is bent onto the graph that the first cue carries.
class qfh_BitImgRelator : public kbs_ObjectImpl<qfh_BitImgRelator, kvc_Relator> {
 public:
  int32_t patchWidth = 32;   // side of the blocks: 32 or 16
  int32_t searchWidth = 96;  // side of the square of places that are tried
  int32_t maxDev = 0;        // blocks move alike when they differ by fewer pixels than this
  kbs_ObjectRef refGraph;    // its patch nodes are the grid of blocks, row by row
  int32_t patchBit = 12;     // the group of the patch nodes; -1: all nodes
  int32_t cols = 0;          // of the grid; must divide the number of patch nodes

  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;

  void fields(kbs_FieldIo& io);

 private:
  kge_Cluster2D blockCenters(const qfh_BitImgCue& cue) const;
  kts_Int2DVec blockCorner(const qfh_BitImgCue& cue, const kts_Float2DVec& center) const;
  kts_Int2DVec findBlock(const qfh_BitImgCue& a, const kts_Int2DVec& corner,
                         const qfh_BitImgCue& b) const;

  struct Work {
    kgp_SpatialGraph graph;
    kge_RBFMap2D warp;
    qfh_DisplacementGroups groups;
  };
  kbs_Scratch<Work> work_;
};

// A fixed grid of blocks of 32 x 32, each looked for up to 32 pixels around its place. The grid has
// to leave a margin of one block on every side.
class qfh_BitImgRigid32Relator : public kbs_ObjectImpl<qfh_BitImgRigid32Relator, kvc_Relator> {
 public:
  int32_t xb = 0;  // where the grid begins, in blocks
  int32_t yb = 0;
  int32_t cols = 0;
  int32_t rows = 0;
  int32_t maxDev = 0;      // blocks move alike when they differ by fewer pixels than this
  bool symmetric = false;  // takes the mean of both directions

  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;

  void fields(kbs_FieldIo& io);

 private:
  float oneWay(const qfh_BitImgCue& a, const qfh_BitImgCue& b) const;

  kbs_Scratch<qfh_DisplacementGroups> groups_;
};
