// The landmark graph of the library: nodes with positions, and a matrix that gathers the rotations,
// scalings and projections which were applied to the whole graph.
//
// The operations that take a source make this graph the moved source. The source may be this graph.
#pragma once

#include "geometry/cluster2d.h"
#include "geometry/cluster3d.h"
#include "graph/raw_graph.h"
#include "graph/spatial_node.h"
#include "tensor/float3d_alt.h"
#include "tensor/float3d_mat.h"
#include "tensor/polygon.h"
#include "tensor/rect.h"

class kim_Image;

inline constexpr uint32_t kgp_ALL_NODES = 0xFFFFFFFFu;  // a mask of all groups

class kgp_SpatialGraph : public kbs_ObjectImpl<kgp_SpatialGraph, kgp_RawGraph> {
 public:
  kgp_SpatialGraph() : principalMat(kts_Float3DMat::diagonal(1)) {}
  kgp_SpatialGraph(const kgp_SpatialGraph& other) : kgp_SpatialGraph() { *this = other; }
  explicit kgp_SpatialGraph(const kgp_Graph& other);
  kgp_SpatialGraph& operator=(const kgp_SpatialGraph& other);
  kbs_Object& copy(const kbs_Object& other) override;  // also takes nodes and edges of a raw graph
  bool operator==(const kbs_Object& other) const override;
  bool equals(const kgp_SpatialGraph& other) const;
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;
  void clear() override;  // keeps the principal matrix

  const kbs_ClassId& nodeClass() const override;
  kgp_SpatialNode& node(int32_t index) {
    return static_cast<kgp_SpatialNode&>(kgp_RawGraph::node(index));
  }
  const kgp_SpatialNode& node(int32_t index) const {
    return static_cast<const kgp_SpatialNode&>(kgp_RawGraph::node(index));
  }
  kgp_SpatialNode* insertNode(int32_t index) override;
  kgp_SpatialNode* appendNode() override;

  void translate(const kts_Float3DVec& offset, kbs_Flags mask);
  void translateAll(const kts_Float3DVec& offset) { translate(offset, kgp_ALL_NODES); }
  void translate2D(const kts_Float2DVec& offset, kbs_Flags mask);
  kts_Float3DVec center(kbs_Flags mask) const;

  // Maps of the selected nodes; one of all nodes is also applied to the principal matrix.
  kgp_SpatialGraph& transform(const kts_Float3DAlt& alt, const kgp_SpatialGraph& source,
                              kbs_Flags mask);
  // These three need a source with the same number of nodes.
  kgp_SpatialGraph& transformAroundCenter(const kts_Float3DMat& matrix, const kts_Float3DVec& center,
                                          const kgp_SpatialGraph& source, kbs_Flags mask);
  kgp_SpatialGraph& scaleAroundCenter(float scale, const kts_Float3DVec& center,
                                      const kgp_SpatialGraph& source, kbs_Flags mask);
  kgp_SpatialGraph& rotateAroundCenter(double angle, const kts_Float3DVec& center,
                                       const kgp_SpatialGraph& source, kbs_Flags mask);
  kgp_SpatialGraph& transform2D(const kts_VectorMap2D& map, kbs_Flags mask);  // z becomes 0
  kgp_SpatialGraph& scaleToBox(const kgp_SpatialGraph& source, const kts_IntRect& box,
                               int32_t width, int32_t height);
  // Moves the nodes of `in` as the selected nodes of A have to move to become those of B with the
  // same index, and between them by their distances.
  kgp_SpatialGraph& warp(const kgp_SpatialGraph& in, const kgp_SpatialGraph& graphA,
                         const kgp_SpatialGraph& graphB, kbs_Flags mask);

  void setPositions(const kge_Cluster2D& points);  // at least one for each node
  kge_Cluster2D cluster2D(kbs_Flags mask) const;
  kge_Cluster2D cluster2DOfIndices(const kbs_IntArr& indices) const;
  kge_Cluster3D cluster3DOfIndices(const kbs_IntArr& indices) const;
  kgp_SpatialGraph& subGraph(const kgp_SpatialGraph& source, const kbs_IntArr& references,
                             kgp_NodeRefType type, kbs_IntArr* indices);

  kts_FloatRect boundingBox(kbs_Flags mask) const;  // its far corner holds the largest coordinates
  kts_FloatPolygon boundingPolygon() const;         // the convex hull
  float rollAngle() const;                          // of the principal matrix
  // z of each node: the mean of at least minCount values around it that are not 0, times factor.
  virtual void setZFromImage(const kim_Image& image, float factor, int32_t minCount);

  using kgp_RawGraph::paint;
  virtual void paint(const kgr_Graphics& target) const { paint(target, 0, 0); }
  void paint(const kgr_Graphics& target, int32_t x, int32_t y) const override;
  void paint(const kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
             int32_t height) const override;
  void paintPrincipalAxes(int32_t x, int32_t y, const kgr_Graphics& target) const;

  ksm_OutStream& writePrincipalMatrix(ksm_OutStream& out) const;
  ksm_InStream& readPrincipalMatrix(ksm_InStream& in);

  kts_Float3DMat principalMat;
  kbs_String spatialTag;

 protected:
  // Without the check of the index, for loops.
  kts_Float3DVec& position(int32_t i) {
    return static_cast<kgp_SpatialNode&>(*nodes_[size_t(i)]).position;
  }
  const kts_Float3DVec& position(int32_t i) const {
    return static_cast<const kgp_SpatialNode&>(*nodes_[size_t(i)]).position;
  }
  bool isIn(int32_t i, kbs_Flags mask) const { return nodes_[size_t(i)]->isIn(mask); }

 private:
  void applied(const kts_Float3DMat& matrix, const kgp_SpatialGraph& source, int32_t nodes);
  void readShortText(ksm_InStream& in);
};
