// A landmark graph whose nodes carry an object each: weights, for example, while graphs are merged.
#pragma once

#include "graph/spatial_graph.h"
#include "kernel/basic/object_ref.h"

class kgp_ObjNode : public kbs_ObjectImpl<kgp_ObjNode, kgp_SpatialNode> {
 public:
  kbs_ObjectRef objRef;

  kbs_Object* object() const { return objRef.object.get(); }
  void assignSpatial(const kgp_SpatialNode& other) { kgp_SpatialNode::operator=(other); }
  void deepAssign(const kgp_ObjNode& other);
  bool equals(const kgp_ObjNode& other) const {
    return kgp_SpatialNode::equals(other) && objRef == other.objRef;
  }
  kbs_Object& copy(const kbs_Object& other) override;  // other nodes leave the object alone
  bool operator==(const kbs_Object& other) const override;
  void fields(kbs_FieldIo& io);
  void clear() override { objRef.clear(); }
};

class kgp_ObjGraph : public kbs_ObjectImpl<kgp_ObjGraph, kgp_SpatialGraph> {
 public:
  kgp_ObjGraph() = default;
  kgp_ObjGraph(const kgp_ObjGraph& other) : kgp_ObjGraph() { copyGraph(other, false); }
  kgp_ObjGraph& operator=(const kgp_ObjGraph& other) { return copyGraph(other, false); }
  kgp_ObjGraph& copyGraph(const kgp_ObjGraph& other, bool deep);
  kbs_Object& copy(const kbs_Object& other) override;
  kbs_Object& deepCopy(const kbs_Object& other) override;
  bool operator==(const kbs_Object& other) const override;  // whatever the generic object is
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;
  void resolveRefs() override;
  void clear() override;  // keeps the generic object

  const kbs_ClassId& nodeClass() const override;
  kgp_ObjNode& node(int32_t index) {
    return static_cast<kgp_ObjNode&>(kgp_RawGraph::node(index));
  }
  const kgp_ObjNode& node(int32_t index) const {
    return static_cast<const kgp_ObjNode&>(kgp_RawGraph::node(index));
  }
  // The new node gets a clone of the generic object.
  kgp_ObjNode* insertNode(int32_t index) override;
  kgp_ObjNode* appendNode() override;

  using kgp_SpatialGraph::paint;
  void paint(const kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
             int32_t height) const override;  // fatal

  kbs_String objTag;
  kbs_ObjectRef genericObjRef;

 private:
  void copySpatial(const kgp_SpatialGraph& other);
};
