// What the two landmark detectors share that search each of their scan nodes with a bit feature of
// its own, near the place where the start graph expects it (detector/node_search.h).
#pragma once

#include "bitfeature/landmark/local_detector.h"
#include "detector/node_search.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/own_state.h"
#include "kernel/basic/string_list.h"

class qbf_ScanNodeDetector : public qbf_LocalDetector {
 public:
  int32_t patchWidth = 0;
  int32_t patchHeight = 0;
  int32_t scanWidth = 0;  // how far the window moves around a node, in pixels
  int32_t scanHeight = 0;
  kbs_ObjectRef refGraph;    // a kgp_SpatialGraph; the result is this graph, fitted to the face
  kge_Cluster2D nodes;       // the scan nodes, in the frame of that graph
  kbs_ObjectRef featureArr;  // a collection with a qbf_Feature for each scan node
  kbs_ObjectRef bitParam;
  kbs_ObjectRef pcaMap;  // optional: a shape model (graph/linear_shape_model.h)
  int32_t dimPcaSubSpace = 0;
  kbs_StringList nodeTags;  // one for each scan node, as are the names
  kbs_StringList nodeNames;

  kbs_FloatArr nodeActivities() const final { return search_->scores; }  // -1: not found

 protected:
  // Pieces of the stream forms. Text has a line for each node after the shape model; binary has the
  // positions after the graph, and the tags and names after the shape model.
  void graphAndFeatureFields(kbs_FieldIo& io);
  void shapeModelFields(kbs_FieldIo& io);
  void nodeFields(kbs_FieldIo& io);
  void nodeLine(kbs_FieldIo& io, int32_t node);

  // How far a search reaches to each side of a node, when windows are reduced by 2^scaleExp.
  kts_Float2DVec reach(int32_t scaleExp) const;
  kts_IntRect searchRect(int32_t node, int32_t scaleExp) const;
  void correctShape(const kgp_SpatialGraph& in, kgp_SpatialGraph& out) const;  // needs a pca map

  // Not part of the model: a copy starts without it, and assignment keeps the last activities.
  kbs_OwnState<qde_NodeSearch> search_;
};
