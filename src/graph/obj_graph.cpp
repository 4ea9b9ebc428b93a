#include "graph/obj_graph.h"

#include "kernel/basic/version.h"
#include "kernel/runtime/object_class.h"

namespace {

void copyObject(kbs_ObjectRef& target, const kbs_ObjectRef& source, bool deep) {
  if (!deep || !source) {
    target = source;
    return;
  }
  const krt_TmplPtr<kbs_Object> original = source.object;  // both may be the same reference
  target.create(original->classId())->deepCopy(*original);
}

}  // namespace

void kgp_ObjNode::deepAssign(const kgp_ObjNode& other) {
  assignSpatial(other);
  copyObject(objRef, other.objRef, true);
}

kbs_Object& kgp_ObjNode::copy(const kbs_Object& other) {
  if (const auto* node = kbs_maybe<kgp_ObjNode>(&other)) return *this = *node;
  return kgp_SpatialNode::copy(other);
}

bool kgp_ObjNode::operator==(const kbs_Object& other) const {
  if (const auto* node = kbs_maybe<kgp_ObjNode>(&other)) return equals(*node);
  return kgp_SpatialNode::descriptor().isKindOf(other.classId()) &&
         kgp_SpatialNode::operator==(other);
}

void kgp_ObjNode::fields(kbs_FieldIo& io) { io.value(objRef); }

KBS_CLASS(kgp_ObjNode, kgp_SpatialNode);

kgp_ObjGraph& kgp_ObjGraph::copyGraph(const kgp_ObjGraph& other, bool deep) {
  if (this == &other) return *this;
  if (sameTopology(other, kgp_NODE_INDEX)) {
    copySpatial(other);
  } else {
    kgp_SpatialGraph::operator=(other);
  }
  for (int32_t i = 0; i < nodeCount(); ++i) copyObject(node(i).objRef, other.node(i).objRef, deep);
  objTag = other.objTag;
  genericObjRef = other.genericObjRef;
  return *this;
}

// From a graph with the same nodes and edges; the objects stay.
void kgp_ObjGraph::copySpatial(const kgp_SpatialGraph& other) {
  rawTag = other.rawTag;
  spatialTag = other.spatialTag;
  principalMat = other.principalMat;
  for (int32_t i = 0; i < nodeCount(); ++i) node(i).assignSpatial(other.node(i));
}

kbs_Object& kgp_ObjGraph::copy(const kbs_Object& other) {
  if (const auto* graph = kbs_maybe<kgp_ObjGraph>(&other)) return copyGraph(*graph, false);
  const auto* graph = kbs_maybe<kgp_SpatialGraph>(&other);
  if (!graph) return kgp_RawGraph::copy(other);
  if (sameTopology(*graph, kgp_NODE_INDEX))
    copySpatial(*graph);
  else
    kgp_SpatialGraph::operator=(*graph);
  return *this;
}

kbs_Object& kgp_ObjGraph::deepCopy(const kbs_Object& other) {
  return copyGraph(kbs_as<kgp_ObjGraph>(other), true);
}

bool kgp_ObjGraph::operator==(const kbs_Object& other) const {
  const auto* graph = kbs_maybe<kgp_ObjGraph>(&other);
  if (!graph)
    return kgp_SpatialGraph::descriptor().isKindOf(other.classId()) &&
           kgp_SpatialGraph::operator==(other);
  if (!kgp_SpatialGraph::equals(*graph) || !(objTag == graph->objTag)) return false;
  for (int32_t i = 0; i < nodeCount(); ++i)
    if (!(node(i).objRef == graph->node(i).objRef)) return false;
  return true;
}

void kgp_ObjGraph::resolveRefs() {
  for (int32_t i = 0; i < nodeCount(); ++i)
    if (kbs_Object* object = node(i).object()) object->resolveRefs();
}

void kgp_ObjGraph::clear() {
  kgp_SpatialGraph::clear();
  objTag = kbs_String();
}

const kbs_ClassId& kgp_ObjGraph::nodeClass() const { return kgp_ObjNode::descriptor(); }

kgp_ObjNode* kgp_ObjGraph::insertNode(int32_t index) {
  auto* node = static_cast<kgp_ObjNode*>(kgp_RawGraph::insertNode(index));
  node->objRef = genericObjRef;
  return node;
}

kgp_ObjNode* kgp_ObjGraph::appendNode() { return insertNode(nodeCount()); }

void kgp_ObjGraph::paint(const kgr_Graphics&, int32_t, int32_t, int32_t, int32_t) const {
  krt_fatal();
}

ksm_OutStream& kgp_ObjGraph::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  kbs_Version(101).write(out);
  writeTag(out, "raw tag = ", rawTag);
  writeTag(out, "spatial tag = ", spatialTag);
  writeTag(out, "obj tag = ", objTag);
  writePrincipalMatrix(out);
  writeNodes(out, "\nnode index ");
  writeEdges(out);
  if (out.isText()) out.writeText("generic object ref = ");
  genericObjRef.write(out);
  if (out.isText()) out.writeText("\n");
  return out;
}

ksm_InStream& kgp_ObjGraph::read(ksm_InStream& in) {
  kbs_Object::read(in);
  kbs_Version version;
  version.read(in);
  kbs_Version(101).check(version);
  readTag(in, "raw tag =", rawTag);
  readTag(in, "spatial tag =", spatialTag);
  readTag(in, "obj tag =", objTag);
  readPrincipalMatrix(in);
  readNodes(in);
  readEdges(in);
  if (version.value > 100) {
    if (in.isText()) in.expectKeyword("generic object ref =");
    genericObjRef.read(in);
  }
  return in;
}

KBS_CLASS(kgp_ObjGraph, kgp_SpatialGraph);
