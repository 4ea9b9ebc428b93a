// The short form of landmark graphs. Text:
//
//   kgp_SpatialGraph 1.01
//   raw tag = "" spatial tag = ""
//   principal mat = kts_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) )
//   nodes:
//     id =    3 bf = 0X80000000 pos = ( 10, 20, 0 )
//   end_of_nodes
//   edges:
//     connection 0, 0
//   end_of_edges
//
// with one blank behind "nodes:" and "edges:". A section without entries is left out. Versions up
// to 1.00 had the long form of the raw graph, which binary streams still have.
#include <algorithm>
#include <set>

#include "graph/spatial_graph.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

ksm_OutStream& kgp_SpatialGraph::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  // 101 stands for 1.01. The reader picks the layout by this number, so another layout needs
  // another number.
  kbs_writeVersion(out, descriptor(), 101, true);
  if (!out.isText()) {
    rawTag.write(out);
    spatialTag.write(out);
    principalMat.write(out);
    writeNodes(out);
    writeEdges(out);
    return out;
  }
  // readShortText expects these words in this order, so the two have to change together.
  out.writeText("raw tag = ");
  rawTag.write(out);
  out.writeText(" spatial tag = ");
  spatialTag.write(out);
  out.writeText("\nprincipal mat = ");
  principalMat.write(out);
  out.writeText("\n");
  if (nodeCount() > 0) {
    out.writeText("nodes: \n");
    for (int32_t i = 0; i < nodeCount(); ++i) {
      out.writeText(krt_String().format("  id = %4i bf = ", nodes_[size_t(i)]->id).c_str());
      nodes_[size_t(i)]->groupBitField.write(out);
      out.writeText(" pos = ");
      position(i).write(out);
      out.writeText("\n");
    }
    out.writeText("end_of_nodes\n");
  }
  if (edgeCount() > 0) {
    out.writeText("edges: \n");
    for (const kgp_EdgePtr& edge : edges_) {
      out.writeText("  ");
      edge->write(out);
      out.writeText("\n");
    }
    out.writeText("end_of_edges\n");
  }
  return out;
}

void kgp_SpatialGraph::readShortText(ksm_InStream& in) {
  // Nodes and edges are appended below, so the old ones have to go first. The principal matrix
  // outlives this call but is replaced by the one from the stream.
  clear();
  in.expectKeyword("raw tag =");
  rawTag.read(in);
  in.expectKeyword("spatial tag =");
  spatialTag.read(in);
  in.expectKeyword("principal mat =");
  principalMat.read(in);
  if (in.acceptKeyword("nodes:")) {
    while (!in.acceptKeyword("end_of_nodes")) {
      kgp_SpatialNode* node = appendNode();
      in.expectKeyword("id = ");
      in.readI32(node->id);
      in.expectKeyword("bf = ");
      node->groupBitField.read(in);
      // Puts the node in group 31 even if the stream holds 0, so that a mask of all groups selects
      // it.
      node->groupBitField.setBit(31, true);
      in.expectKeyword("pos = ");
      node->position.read(in);
    }
  }
  if (in.acceptKeyword("edges:")) {
    // Holds the node pairs seen so far, smaller index first: 2, 5 and 5, 2 are the same
    // connection, and only the first of them is kept.
    std::set<std::pair<int32_t, int32_t>> joined;
    while (!in.acceptKeyword("end_of_edges")) {
      const kgp_EdgePtr edge = krt_new<kgp_Edge>();
      edge->read(in);
      if (joined.insert(std::minmax(edge->indexA, edge->indexB)).second) edges_.push_back(edge);
    }
  }
  // The edges went straight into edges_, so the references are brought up to date once, when all
  // nodes and edges are there.
  updateEdgeRefs();
}

ksm_InStream& kgp_SpatialGraph::read(ksm_InStream& in) {
  kbs_Object::read(in);
  const int32_t version = kbs_readVersion(in, descriptor(), 101, true);
  // Only text has the short form. A binary stream of 1.01 goes on below and differs from older
  // ones just in how the tags are read.
  if (version > 100 && in.isText()) {
    readShortText(in);
    return in;
  }
  if (version > 100) {
    rawTag.read(in);
    spatialTag.read(in);
  } else {
    readTag(in, "raw tag =", rawTag);
    readTag(in, "spatial tag =", spatialTag);
  }
  // Text that gets here is 1.00 or older and has the label "principal matrix =", where the short
  // form has "principal mat =".
  readPrincipalMatrix(in);
  readNodes(in);
  readEdges(in);
  return in;
}

ksm_OutStream& kgp_SpatialGraph::writePrincipalMatrix(ksm_OutStream& out) const {
  if (out.isText()) out.writeText("principal matrix = ");
  principalMat.write(out);
  if (out.isText()) out.writeText("\n");
  return out;
}

ksm_InStream& kgp_SpatialGraph::readPrincipalMatrix(ksm_InStream& in) {
  if (in.isText()) in.expectKeyword("principal matrix =");
  return principalMat.read(in);
}
