/*
 * Copies edges and streams them as a pair of indices. The node pointers are neither written nor
 * read, so whoever reads or assigns an edge has to set them afterwards.
 */
#include "graph/edge.h"

#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

const kbs_ClassId& kgp_Edge::descriptor() {
  static const kbs_ClassId& registered = kbs_classByName("kgp_Edge");
  return registered;
}

kgp_Edge& kgp_Edge::operator=(const kgp_Edge& other) {
  indexA = other.indexA;
  indexB = other.indexB;
  nodeA = nullptr;
  nodeB = nullptr;
  return *this;
}

// Text looks like "connection 3, 7"; the binary form is the two indices alone.
ksm_OutStream& kgp_Edge::write(ksm_OutStream& out) const {
  if (out.isText()) out.writeText("connection ");
  out.writeI32(indexA);
  if (out.isText()) out.writeText(", ");
  out.writeI32(indexB);
  return out;
}

ksm_InStream& kgp_Edge::read(ksm_InStream& in) {
  if (in.isText()) in.expectKeyword("connection ");
  in.readI32(indexA);
  if (in.isText()) in.expectKeyword(",");
  in.readI32(indexB);
  return in;
}
