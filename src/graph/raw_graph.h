// An ordered list of nodes and an ordered list of edges between them. Nodes are addressed by their
// index, looked up by id and selected by a mask of groups.
#pragma once

#include <vector>

#include "graph/edge.h"
#include "graph/graph.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/string.h"

enum kgp_NodeRefType : int32_t { kgp_NODE_INDEX = 1, kgp_NODE_ID = 2, kgp_NODE_GROUP_MASK = 3 };

class kgp_RawGraph : public kbs_ObjectImpl<kgp_RawGraph, kgp_Graph> {
 public:
  kgp_RawGraph() = default;
  kgp_RawGraph(const kgp_RawGraph& other) : kgp_RawGraph() { *this = other; }
  kgp_RawGraph& operator=(const kgp_RawGraph& other);  // keeps everything when rawEquals
  kgp_Graph& assign(const kgp_Graph& other) override;
  bool operator==(const kbs_Object& other) const override;
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;
  void clear() override;

  const kbs_ClassId& nodeClass() const override;
  int32_t nodeCount() const override { return int32_t(nodes_.size()); }
  int32_t edgeCount() const override { return int32_t(edges_.size()); }

  kgp_RawNode& node(int32_t index) { return *nodes_[checked(index, nodes_.size())]; }
  const kgp_RawNode& node(int32_t index) const { return *nodes_[checked(index, nodes_.size())]; }
  kgp_Edge& edge(int32_t index) { return *edges_[checked(index, edges_.size())]; }
  const kgp_Edge& edge(int32_t index) const { return *edges_[checked(index, edges_.size())]; }

  virtual void resetNodes(int32_t count);  // that many new nodes and no edges
  virtual kgp_RawNode* insertNode(int32_t index);  // edges keep their nodes
  virtual kgp_RawNode* appendNode();
  void resetEdges(int32_t count);
  int32_t addEdge(int32_t a, int32_t b);  // the edge's index; one between both nodes is reused
  void updateEdgeRefs();  // after edges were read or changed; fatal for an end that isn't a node

  bool rawEquals(const kgp_RawGraph& other) const;
  bool sameTopology(const kgp_RawGraph& other, kgp_NodeRefType type) const;  // kgp_NODE_INDEX

  // Nodes are selected that share a group with the mask.
  kbs_IntArr idArr(kbs_Flags mask) const;
  kbs_IntArr indexArr(kbs_Flags mask) const;
  int32_t indexOfId(int32_t id) const;                     // the first such node, or -1
  kbs_IntArr indexArrOfIds(const kbs_IntArr& ids) const;   // likewise, among nodes in any group
  // Becomes the part of the source that holds the referenced nodes and the edges among them. The
  // node indices in the source are stored in `indices` when it is given.
  kgp_RawGraph& subGraph(const kgp_RawGraph& source, const kbs_IntArr& references,
                         kgp_NodeRefType type, kbs_IntArr* indices);

  // There are no caches to look after.
  virtual void invalidateNodeArr() {}
  void updateNodeArr() {}
  void updateEdgeArr() {}

  kbs_String rawTag;

 protected:
  // The parts of the long stream form: a tag on a line of its own, all nodes, all edges.
  static void writeTag(ksm_OutStream& out, const char* label, const kbs_String& tag);
  static void readTag(ksm_InStream& in, const char* label, kbs_String& tag);
  void writeNodes(ksm_OutStream& out, const char* nodeLabel = "node index ") const;
  void readNodes(ksm_InStream& in);
  void writeEdges(ksm_OutStream& out) const;
  void readEdges(ksm_InStream& in);

  std::vector<kgp_RawNodePtr> nodes_;
  std::vector<kgp_EdgePtr> edges_;

 private:
  static size_t checked(int32_t index, size_t count) {
    krt_require(index >= 0 && size_t(index) < count);
    return size_t(index);
  }
  kgp_RawNode* addNode(size_t index);
};
