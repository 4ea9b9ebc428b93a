/*
 * Checks graphs whose edges know their end nodes both by index and by pointer, two views that must
 * agree after inserting, cutting out and reading. Most expected graphs are written as a list of
 * ids with pairs of indices and compared as a whole, which covers edge order as well. The last
 * tests add graphs whose nodes own an object of any kind, where copies must not share it.
 */
#include "graph/raw_graph.h"

#include "graph/obj_graph.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/messages.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

kbs_IntArr ints(std::initializer_list<int32_t> values) {
  kbs_IntArr array;
  for (const int32_t value : values) array.append(value);
  return array;
}

// Nodes with these ids, edges between these indices.
template <class Graph = kgp_RawGraph>
Graph graph(std::initializer_list<int32_t> ids,
            std::initializer_list<std::pair<int32_t, int32_t>> edges = {}) {
  Graph result;
  // All nodes come before the first edge, since addEdge refuses an index that has no node yet.
  for (const int32_t id : ids) result.appendNode()->id = id;
  for (const auto& [a, b] : edges) result.addEdge(a, b);
  return result;
}

// Through these parameters the comparison is that of general objects, which also takes operands of
// different kinds.
bool equal(const kbs_Object& a, const kbs_Object& b) { return a == b; }

TEST(RawGraph, KeepsEdgesAtTheirNodesWhenOneIsInserted) {
  kgp_RawGraph g = graph({10, 11, 12}, {{0, 1}, {1, 2}});
  // Nodes keep their address when others are inserted. Only the indices behind the new node move
  // up: the edges (0, 1) and (1, 2) become (0, 2) and (2, 3).
  const kgp_RawNode* middle = &g.node(1);
  g.insertNode(1)->id = 99;
  EXPECT_TRUE(g == graph({10, 99, 11, 12}, {{0, 2}, {2, 3}}));
  EXPECT_EQ(g.edge(0).nodeB.get(), middle);
  // An index equal to the node count appends, and no edge changes. That makes five nodes, so 5
  // would be the last index allowed for inserting and 6 is refused.
  g.insertNode(4);
  EXPECT_EQ(g.edge(1).indexB, 3);
  EXPECT_FATAL(g.insertNode(6));
  EXPECT_FATAL(g.node(5));
  EXPECT_FATAL(g.edge(-1));
}

TEST(RawGraph, JoinsTwoNodesOnce) {
  kgp_RawGraph g = graph({1, 2, 3}, {{0, 1}, {1, 2}});
  // Edges have no direction: 2 to 1 is the edge 1 to 2, and its index comes back instead of a new
  // one.
  EXPECT_EQ(g.addEdge(2, 1), 1);
  EXPECT_EQ(g.edgeCount(), 2);
  EXPECT_FATAL(g.addEdge(0, 3));
  // The edges go with the nodes they joined. Fresh nodes start with just the top group bit set.
  g.resetNodes(2);
  EXPECT_EQ(g.edgeCount(), 0);
  EXPECT_EQ(g.node(1).groupBitField.word, 0x80000000u);
}

TEST(RawGraph, ComparesEverythingThatItStores) {
  const kgp_RawGraph g = graph({1, 2, 3}, {{0, 1}, {1, 2}});
  EXPECT_TRUE(*g.clone() == g);
  EXPECT_FALSE(graph({1, 2, 3}, {{1, 2}, {0, 1}}) == g);
  EXPECT_FALSE(graph({1, 2, 4}, {{0, 1}, {1, 2}}) == g);
  // Topology by index looks at the edges and ignores the ids.
  EXPECT_TRUE(graph({7, 7, 7}, {{0, 1}, {1, 2}}).sameTopology(g, kgp_NODE_INDEX));
  EXPECT_FALSE(equal(g, ints({})));
  EXPECT_FATAL(kgp_RawGraph().copy(ints({})));
  // A raw graph gives a spatial one its nodes, and equals it.
  EXPECT_TRUE(equal(kgp_SpatialGraph(g), g));
}

TEST(RawGraph, SelectsNodesByGroupAndId) {
  kgp_RawGraph g = graph({5, 7, 5, -1, 2147483647});
  // A node with no group bit is chosen by no mask, not even by one with all bits set, so id 7 is
  // absent from the list below.
  g.node(1).groupBitField = 0;
  g.node(2).groupBitField = 0x80000002u;
  EXPECT_TRUE(g.idArr(0xffffffffu) == ints({5, 5, -1, 2147483647}));
  EXPECT_TRUE(g.indexArr(2) == ints({2}));
  EXPECT_TRUE(g.indexArr(0) == ints({}));
  // This search ignores the groups and finds node 1. The list version below gives -1 for the same
  // id 7, and for the repeated id 5 the first index. The ids -1 and 2147483647 check the ends of
  // the range of ids.
  EXPECT_EQ(g.indexOfId(7), 1);
  EXPECT_EQ(g.indexOfId(8), -1);
  EXPECT_TRUE(g.indexArrOfIds(ints({-1, 5, 7, 6, -2147483647 - 1, 2147483647})) ==
              ints({3, 0, -1, -1, -1, 4}));
}

TEST(RawGraph, CutsOutSubGraphs) {
  const kgp_RawGraph g = graph({10, 11, 12, 11, 14}, {{1, 4}, {4, 2}, {1, 1}});
  kgp_RawGraph part;
  kbs_IntArr indices;
  // The nodes keep the order of the source and a repeated index counts once, so 4, 1, 4 gives
  // nodes 1 and 4. The edge (1, 4) becomes (0, 1), the loop at 1 becomes (0, 0), and (4, 2) is
  // dropped with its node 2.
  part.subGraph(g, ints({4, 1, 4}), kgp_NODE_INDEX, &indices);
  EXPECT_TRUE(part == graph({11, 14}, {{0, 1}, {0, 0}}));
  EXPECT_TRUE(indices == ints({1, 4}));
  // The pointers of the edges must lead into the new graph and not back into the source.
  EXPECT_EQ(part.edge(0).nodeB.get(), &part.node(1));

  part = g;
  // Source and target are the same graph. Id 11 selects both nodes that have it, and the unknown
  // 99 is passed over, whereas an index out of range is fatal.
  part.subGraph(part, ints({99, 11, 10}), kgp_NODE_ID, &indices);
  EXPECT_TRUE(indices == ints({0, 1, 3}));
  EXPECT_TRUE(part == graph({10, 11, 11}, {{1, 1}}));
  EXPECT_FATAL(part.subGraph(g, ints({5}), kgp_NODE_INDEX, nullptr));

  static std::string warning;
  krt_warningHandler = [](const char* text) { warning = text; };
  // A group mask is no valid way to name nodes here. The call only warns and leaves the three
  // nodes from before.
  part.subGraph(g, ints({}), kgp_NODE_GROUP_MASK, nullptr);
  krt_warningHandler = nullptr;
  EXPECT_EQ(part.nodeCount(), 3);
  EXPECT_NE(warning.find("nodeRefA must be kgp_NODE_INDEX or kgp_NODE_ID"), std::string::npos);
}

TEST(RawGraph, HasThisStreamForm) {
  kgp_RawGraph g;
  expectForm(
      "kgp_RawGraph 1.00 raw tag = left eye\nnumber of nodes = 2\n"
      "node index 0: kgp_RawNode id = 0\ngroup bit field = 0X80000000\n\n"
      "node index 1: kgp_RawNode id = 12\ngroup bit field = 0X80000003\n\n"
      "number of edges = 1\nedge index 0: connection 0, 1\n",
      g);
  // The text stores only indices, so reading has to set the pointers again.
  EXPECT_EQ(g.edge(0).nodeB.get(), &g.node(1));
  expectForm("kgp_RawGraph 1.00 raw tag = \nnumber of nodes = 0\nnumber of edges = 0\n", g);
}

TEST(RawGraph, ReadsOlderTextsAndRefusesWrongOnes) {
  kgp_RawGraph g;
  // An older text may omit the class name of a node, write the groups in words and contain
  // comments. The tag loses its outer blanks and the carriage return.
  readFrom(
      "kgp_RawGraph 0.90 raw tag =   a b\r\n number of nodes = 2 # two\n"
      "node index 0: id = 3 group bit field = no groups "
      "node index 1: id = 4 group bit field = 5 number of edges = -1",
      g);
  EXPECT_TRUE(g.rawTag == "a b");
  EXPECT_EQ(g.node(0).groupBitField.word, 0x80000000u);
  // Reading adds the top bit to the stored groups: 5 becomes 0x80000005.
  EXPECT_EQ(g.node(1).groupBitField.word, 0x80000005u);
  const std::string start = "kgp_RawGraph 1.00 raw tag = \nnumber of nodes = ";
  // In turn: a node index out of sequence, an edge without nodes, a negative end of an edge, a
  // node of the wrong class, and a count with nothing behind it.
  for (const char* rest :
       {"1 node index 1: id = 0 group bit field = 0 number of edges = 0",
        "0 number of edges = 1 edge index 0: connection 0, 0",
        "1 node index 0: id = 0 group bit field = 0 number of edges = 1 edge index 0: connection "
        "0, -1",
        "1 node index 0: kgp_RawGraph id = 0 group bit field = 0 number of edges = 0",
        "2000000000"})
    EXPECT_FATAL(readFrom(start + rest, g)) << rest;
  EXPECT_FATAL(readFrom("kgp_RawGraph 1.01 raw tag = ", g));
}

TEST(ObjGraph, GivesNewNodesTheGenericObject) {
  kgp_ObjGraph g;
  g.genericObjRef.setClone(kbs_IntArr());
  kgp_ObjNode* node = g.appendNode();
  ASSERT_TRUE(node->object());
  // The node gets a clone of its own. Were the object shared, the append below would change the
  // generic object as well.
  EXPECT_NE(node->object(), g.genericObjRef.object.get());
  node->objRef.as<kbs_IntArr>().append(3);

  kgp_ObjGraph same = g;
  EXPECT_TRUE(same == g);
  // The generic object is a setting for new nodes and takes no part in the comparison. The tag and
  // the objects of the nodes do.
  same.genericObjRef.clear();
  EXPECT_TRUE(same == g);
  // Only the copy changes, which shows that copying a graph copies the objects too.
  same.node(0).objRef.as<kbs_IntArr>()[0] = 4;
  EXPECT_FALSE(same == g);
  same.deepCopy(g);
  EXPECT_TRUE(same == g);
  same.objTag = "other";
  EXPECT_FALSE(same == g);

  // A plain graph of the same nodes moves them; one with others replaces them.
  kgp_SpatialGraph plain = graph<kgp_SpatialGraph>({8});
  plain.node(0).position = {1, 2, 3};
  same.copy(plain);
  EXPECT_EQ(same.node(0).id, 8);
  EXPECT_EQ(same.node(0).objRef.as<kbs_IntArr>()[0], 3);
  plain.appendNode();
  same.copy(plain);
  EXPECT_FALSE(same.node(0).object());
  same.resetNodes(3);
  EXPECT_FALSE(same.node(2).object());
}

TEST(ObjGraph, HasThisStreamForm) {
  kgp_ObjGraph g;
  // Shared by both versions of the form, which differ in their number and in the generic object at
  // the end.
  const std::string graph =
      "raw tag = a\nspatial tag = \nobj tag = c d\n"
      "principal matrix = kts_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) )\n"
      "number of nodes = 1\n\n"
      "node index 0: kgp_ObjNode id = 7\ngroup bit field = 0X80000000\nposition ( 1, 2, 3 )\n"
      "kbs_ObjectRef to kbs_IntArr size = 1 ( 5 )\n"
      "number of edges = 0\n";
  expectForm("kgp_ObjGraph 1.01 " + graph + "generic object ref = kbs_ObjectRef to NULL \n", g);
  // The older text has no generic object, so one that was set before must outlast the reading.
  g.genericObjRef.setClone(kbs_IntArr());
  readFrom("kgp_ObjGraph 1.00 " + graph, g);
  EXPECT_TRUE(g.genericObjRef);
}

}  // namespace
