// The long form of graphs:
//
//   raw tag = left eye
//   number of nodes = 1
//   node index 0: kgp_RawNode id = 12
//   group bit field = 0X80000000
//
//   number of edges = 1
//   edge index 0: connection 0, 0
//
// Nodes and edges are made one by one as they are read, so a wrong count costs no memory.
#include "graph/raw_graph.h"
#include "kernel/basic/version.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

namespace {

void writeText(ksm_OutStream& out, const char* text) {
  if (out.isText()) out.writeText(text);
}

void writeLabelled(ksm_OutStream& out, const char* label, int32_t number, const char* end) {
  writeText(out, label);
  out.writeI32(number);
  writeText(out, end);
}

// "node index 3:" stands before the node of that index; binary has nothing there.
void expectIndex(ksm_InStream& in, const char* label, int32_t index) {
  if (!in.isText()) return;
  in.expectKeyword(label);
  int32_t found;
  in.readI32(found);
  krt_require(found == index);
  in.expectKeyword(":");
}

void writeIndex(ksm_OutStream& out, const char* label, int32_t index) {
  if (out.isText()) writeLabelled(out, label, index, ": ");
}

}  // namespace

void kgp_RawGraph::writeTag(ksm_OutStream& out, const char* label, const kbs_String& tag) {
  writeText(out, label);
  tag.writeText(out);
  out.put('\n');
}

void kgp_RawGraph::readTag(ksm_InStream& in, const char* label, kbs_String& tag) {
  if (in.isText()) {
    in.expectKeyword(label);
    in.skipSpaces();
  }
  tag.readLine(in);
}

void kgp_RawGraph::writeNodes(ksm_OutStream& out, const char* nodeLabel) const {
  writeLabelled(out, "number of nodes = ", nodeCount(), "\n");
  for (int32_t i = 0; i < nodeCount(); ++i) {
    writeIndex(out, nodeLabel, i);
    nodes_[size_t(i)]->write(out);
    writeText(out, "\n");
  }
}

void kgp_RawGraph::readNodes(ksm_InStream& in) {
  if (in.isText()) in.expectKeyword("number of nodes =");
  const int32_t count = in.readCount(14, true);  // header, id, groups
  resetNodes(0);
  for (int32_t i = 0; i < count; ++i) {
    expectIndex(in, "node index", i);
    addNode(nodes_.size())->read(in);
  }
}

void kgp_RawGraph::writeEdges(ksm_OutStream& out) const {
  writeLabelled(out, "number of edges = ", edgeCount(), "\n");
  for (int32_t i = 0; i < edgeCount(); ++i) {
    writeIndex(out, "edge index ", i);
    edges_[size_t(i)]->write(out);
    writeText(out, "\n");
  }
}

void kgp_RawGraph::readEdges(ksm_InStream& in) {
  if (in.isText()) in.expectKeyword("number of edges =");
  const int32_t count = in.readCount(8, true);
  resetEdges(0);
  for (int32_t i = 0; i < count; ++i) {
    expectIndex(in, "edge index", i);
    edges_.push_back(krt_new<kgp_Edge>());
    edges_.back()->read(in);
  }
  updateEdgeRefs();
}

ksm_OutStream& kgp_RawGraph::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  kbs_Version(100).write(out);
  writeTag(out, "raw tag = ", rawTag);
  writeNodes(out);
  writeEdges(out);
  return out;
}

ksm_InStream& kgp_RawGraph::read(ksm_InStream& in) {
  kbs_Object::read(in);
  kbs_Version version;
  version.read(in);
  kbs_Version(100).check(version);
  readTag(in, "raw tag =", rawTag);
  readNodes(in);
  readEdges(in);
  return in;
}
