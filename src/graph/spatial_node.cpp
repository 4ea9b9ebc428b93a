/*
 * Copies, compares and streams a node with its position, and falls back on the raw node's part
 * when the other object has no position.
 */
#include "graph/spatial_node.h"

#include "kernel/runtime/object_class.h"

kbs_Object& kgp_SpatialNode::copy(const kbs_Object& other) {
  if (const auto* node = kbs_maybe<kgp_SpatialNode>(&other)) return *this = *node;
  return kgp_RawNode::copy(other);
}

bool kgp_SpatialNode::operator==(const kbs_Object& other) const {
  if (const auto* node = kbs_maybe<kgp_SpatialNode>(&other)) return equals(*node);
  return kgp_RawNode::descriptor().isKindOf(other.classId()) && kgp_RawNode::operator==(other);
}

void kgp_SpatialNode::fields(kbs_FieldIo& io) {
  io.label("position ");
  if (io.reading() && io.isText()) {  // z may be missing
    ksm_InStream& in = io.in();
    in.expectKeyword("(");
    in.readFloat(position.x);
    in.expectKeyword(",");
    in.readFloat(position.y);
    // Text such as ( 10, 20 ) thus gives z = 0, whatever the node held before.
    position.z = 0;
    if (in.acceptKeyword(",")) in.readFloat(position.z);
    in.expectKeyword(")");
    return;
  }
  io.value(position);
  io.lineEnd();
  if (io.isText()) return;
  // Binary streams hold one more flag behind the position. It is written as false, and reading
  // true is fatal.
  bool reserved = false;
  io.value(reserved);
  krt_require(!reserved);
}

KBS_CLASS(kgp_SpatialNode, kgp_RawNode);
