/*
 * Checks kgp_SpatialGraph on small graphs whose results can be worked out by hand: maps of
 * positions, selection by group bits, the outline, depths looked up in an image, the text form and
 * painting. Within a test the calls often build on one another, so a later expectation holds only
 * after the steps before it. The depth search is also compared with a slow reference version on
 * random images, and painting is checked through a graphics target that writes its calls into a
 * string shared with its clones.
 */
#include "graph/spatial_graph.h"

#include <cmath>
#include <cstdlib>
#include <numbers>
#include <random>

#include "graph/master_graph.h"
#include "graphics/graphics.h"
#include "image/byte_image.h"
#include "image/float_image.h"
#include "kernel/basic/string.h"
#include "kernel/runtime/messages.h"
#include "support/expect_fatal.h"
#include "support/model_text.h"
#include "support/stream_forms.h"

namespace {

// Ids are given in a second pass, so that each equals the index of its node. Group bits stay as
// appendNode leaves them; tests that select nodes set them afterwards.
kgp_SpatialGraph graph(std::initializer_list<kts_Float3DVec> positions) {
  kgp_SpatialGraph result;
  for (const kts_Float3DVec& p : positions) result.appendNode()->position = p;
  for (int32_t i = 0; i < result.nodeCount(); ++i) result.node(i).id = i;
  return result;
}

TEST(SpatialGraph, RemembersMapsOfTheWholeGraphOnly) {
  kgp_SpatialGraph g = graph({{1, 0, 7}, {0, 1, 0}});
  // A quarter turn about the origin takes (1, 0, 7) to (0, 1, 7) and (0, 1, 0) to (-1, 0, 0). g is
  // source and target at once, so each map builds on the one before.
  g.rotateAroundCenter(1.5707963267948966, {0, 0, 0}, g, kgp_ALL_NODES);
  EXPECT_NEAR(g.node(0).position.y, 1, 1e-6);
  EXPECT_EQ(g.node(0).position.z, 7);
  EXPECT_NEAR(g.rollAngle(), 1.5707964f, 1e-5);
  g.scaleAroundCenter(2, {0, 0, 0}, g, kgp_ALL_NODES);
  // The turn put 1 into m10 and the scaling doubled it: the matrix collects successive maps.
  EXPECT_NEAR(g.principalMat.m10, 2, 1e-6);

  // Selection 1 now picks node 0, which stands at (0, 2, 14). The matrix is applied before the
  // shift: y = 3 * 2 + 1 = 7. Node 1 keeps x = -2, and as only part of the graph moved,
  // principalMat must stay as it was.
  g.node(0).groupBitField = 1;
  const kts_Float3DMat before = g.principalMat;
  g.transform(kts_Float3DAlt({1, 1, 1}, kts_Float3DMat::diagonal(3)), g, 1);
  EXPECT_NEAR(g.node(0).position.y, 7, 1e-5);
  EXPECT_NEAR(g.node(1).position.x, -2, 1e-5);
  EXPECT_TRUE(g.principalMat == before);

  kgp_SpatialGraph shifted = graph({{1, 2, 3}});
  // A 2D map sets z to 0 even when its matrix is the identity. In principalMat the x shift is
  // added to the whole first row: 1 + 5, 0 + 5, 0 + 5.
  shifted.transform2D(kts_Float2DAlt({5, 0}, {1, 0, 0, 1}), kgp_ALL_NODES);
  EXPECT_EQ(shifted.node(0).position, kts_Float3DVec(6, 2, 0));
  EXPECT_TRUE(shifted.principalMat == kts_Float3DMat(6, 5, 5, 0, 1, 0, 0, 0, 1));
}

TEST(SpatialGraph, MapsTheSourceAndNotItself) {
  const kgp_SpatialGraph source = graph({{60, 45, 4}});
  kgp_SpatialGraph g;
  // The box is 100 wide and 50 high, so both factors are 0.5: (60 - 10) * 0.5 = 25 and (45 - 20) *
  // 0.5 = 12.5. z is scaled but not shifted. g starts empty and gets its node from source.
  g.scaleToBox(source, kts_IntRect(10, 20, 110, 70), 50, 25);
  EXPECT_EQ(g.node(0).position, kts_Float3DVec(25, 12.5f, 2));
  // Doubling the source gives (120, 90, 8); starting from g's own position would give (50, 25, 4).
  g.transform(kts_Float3DAlt({0, 0, 0}, kts_Float3DMat::diagonal(2)), source, kgp_ALL_NODES);
  EXPECT_EQ(g.node(0).position, kts_Float3DVec(120, 90, 8));
}

TEST(SpatialGraph, MovesOnlyTheSelectedNodes) {
  kgp_SpatialGraph start = graph({{1, 2, 3}, {5, 6, 7}});
  // The low bits make selection 2 match this node, while node 0 must stay where it is.
  start.node(1).groupBitField = 0x80000002u;
  // A quarter turn about the z axis, given row by row: (x, y, z) becomes (-y, x, z).
  const kts_Float3DMat turn(0, -1, 0, 1, 0, 0, 0, 0, 1);
  const struct {
    void (*move)(kgp_SpatialGraph& g, const kgp_SpatialGraph& start, const kts_Float3DMat& turn);
    kts_Float3DVec moved;
  } cases[] = {
      {[](auto& g, auto&, auto&) {
         g.translate({10, 20, 30}, 2);
       },
       {15, 26, 37}},
      {[](auto& g, auto&, auto&) {
         g.translate2D({10, 20}, 2);
       },
       {15, 26, 7}},
      {[](auto& g, auto& s, auto&) {
         g.scaleAroundCenter(2, {4, 4, 4}, s, 2);
       },
       {6, 8, 10}},
      {[](auto& g, auto& s, auto& turn) {
         // Seen from the centre, (5, 6, 7) is (1, 2, 3). The turn makes it (-2, 1, 3), and adding
         // the centre back gives (2, 5, 7).
         g.transformAroundCenter(turn, {4, 4, 4}, s, 2);
       },
       {2, 5, 7}},
  };
  for (const auto& c : cases) {
    kgp_SpatialGraph g = start;
    c.move(g, start, turn);
    EXPECT_EQ(g.node(0).position, start.node(0).position);
    EXPECT_EQ(g.node(1).position, c.moved);
    // With one selected node, the centre and the cluster of the selection are just that node, so a
    // node outside the selection that was counted would show here.
    EXPECT_EQ(g.center(2), c.moved);
    ASSERT_EQ(g.cluster2D(2).size(), 1);
    EXPECT_EQ(g.cluster2D(2)[0], kts_Float2DVec(c.moved));
  }
}

TEST(SpatialGraph, ComparesTagsAndMatrix) {
  const kgp_SpatialGraph g = graph({{1, 2, 3}});
  kgp_SpatialGraph other = g;
  EXPECT_TRUE(other == g);
  other.spatialTag = "other";
  EXPECT_FALSE(other == g);
  // Restores equality first, so that the matrix alone decides the next comparison.
  other = g;
  other.principalMat.m01 = 1;
  EXPECT_FALSE(other == g);
}

TEST(SpatialGraph, FindsItsOutline) {
  const kgp_SpatialGraph g = graph({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {5, 5, 0}});
  // The outline begins at (0, 0) and follows the corners in the order of the table; the inner node
  // (5, 5) is left out. Selection 0 matches no node and gives the default rectangle.
  const kts_FloatPolygon hull = g.boundingPolygon();
  ASSERT_EQ(hull.size(), 4);
  const kts_Float2DVec corners[] = {{0, 0}, {10, 0}, {10, 10}, {0, 10}};
  for (int32_t i = 0; i < 4; ++i) EXPECT_EQ(hull[i], corners[i]);
  EXPECT_EQ(g.boundingBox(kgp_ALL_NODES), kts_FloatRect(0, 0, 10, 10));
  EXPECT_EQ(g.boundingBox(0), kts_FloatRect());
  EXPECT_EQ(graph({{3, 4, 0}, {3, 4, 9}}).boundingPolygon().size(), 1);
  EXPECT_EQ(graph({}).boundingPolygon().size(), 0);
  // Each node of a circle is a corner of its outline, so the node count sets the size of the
  // polygon: 68 corners must fit, 2000 must end in the fatal path.
  const auto circle = [](int32_t nodes) {
    kgp_SpatialGraph result;
    for (int32_t i = 0; i < nodes; ++i) {
      const double angle = 2 * std::numbers::pi * i / nodes;
      result.appendNode()->position = {float(std::cos(angle)), float(std::sin(angle)), 0};
    }
    return result;
  };
  EXPECT_EQ(circle(68).boundingPolygon().size(), 68);
  EXPECT_FATAL(circle(2000).boundingPolygon());
}

TEST(SpatialGraph, TakesDepthFromAnImage) {
  kim_ByteImage image(3, 3);
  for (int32_t i = 0; i < 9; ++i) image.data()[i] = i == 4 ? 0 : 8;
  kgp_SpatialGraph g = graph({{1.9f, 1, 5}, {-2, 0, 5}});
  // x = 1.9 is cut to column 1, the zero in the middle. Zeros don't count as depths, so the
  // surrounding eights give a mean of 8, times 0.5. Node 1 starts outside the image, which ends
  // its search at once with 0.
  g.setZFromImage(image, 0.5f, 1);
  EXPECT_EQ(g.node(0).position.z, 4);
  EXPECT_EQ(g.node(1).position.z, 0);
  // With a minimum of 0 values the search is content with the first pixel, although that is the
  // zero.
  g.setZFromImage(image, 1, 0);
  EXPECT_EQ(g.node(0).position.z, 0);

  // One distant value is found from everywhere; nothing to find ends the search.
  kim_FloatImage depth(400, 300);
  for (int32_t i = 0; i < depth.size(); ++i) depth.data()[i] = 0;
  g.setZFromImage(depth, 1, 1);
  EXPECT_EQ(g.node(0).position.z, 0);
  // Negative depths count as values too; the result is -2.5 times the factor 2.
  depth(399, 250) = -2.5f;
  g.setZFromImage(depth, 2, 1);
  EXPECT_EQ(g.node(0).position.z, -5);
}

// The search as it is defined, ring by ring, for an image that isn't empty.
float plainDepth(const kim_FloatImage& image, int32_t cx, int32_t cy, int32_t minCount) {
  // Sum and count carry over from one r to the next. The test compares floats exactly, so the
  // order of the additions matters: another order could round differently.
  float sum = 0;
  int32_t count = 0;
  for (int32_t r = 0;; ++r) {
    bool inside = false;
    for (int32_t dy = -r; dy <= r; ++dy) {
      const int32_t step = std::abs(dy) < r || r == 0 ? 1 : 2 * r;
      for (int32_t dx = -r; dx <= r; dx += step) {
        const int32_t x = cx + dx;
        const int32_t y = cy + dy;
        if (x < 0 || y < 0 || x >= image.width() || y >= image.height()) continue;
        inside = true;
        const float value = image.row(y)[x];
        if (value == 0) continue;
        sum += value;
        ++count;
      }
    }
    // Ends with enough values, or once no visited pixel lies in the image; then the mean covers
    // what was found, even if that is fewer than minCount. A start outside the image ends at r =
    // 0.
    if (count >= minCount || !inside) return count > 0 ? sum / float(count) : 0;
  }
}

TEST(SpatialGraph, FindsTheSameDepthsAsThePlainSearch) {
  std::mt19937 random(3);
  for (int n = 0; n < 3000; ++n) {
    kim_FloatImage image(1 + int32_t(random() % 9), 1 + int32_t(random() % 9));
    for (int32_t i = 0; i < image.size(); ++i)
      image.data()[i] = random() % 8 ? 0.0f : float(random() % 1000) * 0.37f;
    // Puts in at least one value, as seven of eight pixels are zero on average.
    image.data()[random() % size_t(image.size())] = 1.1f;
    // Runs from -1 to 9, so that starts beyond either edge occur. The minimum of up to 12 often
    // exceeds the values there are.
    const int32_t x = int32_t(random() % 11) - 1;
    const int32_t y = int32_t(random() % 11) - 1;
    const int32_t minCount = 1 + int32_t(random() % 12);
    kgp_SpatialGraph g = graph({{float(x), float(y), 0}});
    g.setZFromImage(image, 1, minCount);
    ASSERT_EQ(g.node(0).position.z, plainDepth(image, x, y, minCount)) << n;
  }
}

TEST(SpatialGraph, HasThisStreamForm) {
  kgp_SpatialGraph g;
  // Ids are padded to four columns, and 12345 widens its field. The second form, of a graph
  // without nodes, has no node or edge section at all.
  expectForm(
      "kgp_SpatialGraph 1.01\nraw tag = \"\" spatial tag = \"two words\"\n"
      "principal mat = kts_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 2 ) )\n"
      "nodes: \n"
      "  id =    3 bf = 0X80000000 pos = ( 10, 20, 0 )\n"
      "  id = 12345 bf = 0X80000003 pos = ( 1.5, -2, 0.25 )\n"
      "end_of_nodes\nedges: \n  connection 0, 1\nend_of_edges\n",
      g);
  expectForm(
      "kgp_SpatialGraph 1.01\nraw tag = \"\" spatial tag = \"\"\n"
      "principal mat = kts_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) )\n",
      g);
}

TEST(SpatialGraph, ReadsTheLongFormAndRefusesWrongEdges) {
  const std::string matrix = "( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) )\n";
  kgp_SpatialGraph g;
  // In the older form tags have no quotes and run to the end of the line, a position may lack z,
  // which becomes 0, and the class name before a node is optional.
  readFrom("kgp_SpatialGraph 1.00\nraw tag = a b\nspatial tag = c\nprincipal matrix = " + matrix +
               "number of nodes = 2\nnode index 0: kgp_SpatialNode id = 5 group bit field = 0X1 "
               "position ( 1, 2 )\nnode index 1: id = 6 group bit field = 1 position ( 3, 4, 5 )\n"
               "number of edges = 1 edge index 0: connection 1, 0",
           g);
  EXPECT_TRUE(g.rawTag == "a b");
  EXPECT_EQ(g.node(0).position, kts_Float3DVec(1, 2, 0));
  EXPECT_EQ(g.node(1).position.z, 5);
  // An edge points at the graph's own node, not at a copy.
  EXPECT_EQ(g.edge(0).nodeA.get(), &g.node(1));

  const std::string start =
      "kgp_SpatialGraph 1.01 raw tag = \"\" spatial tag = \"\" principal mat = " + matrix +
      "nodes: id = 1 bf = 5 pos = ( 1, 2, 3 ) end_of_nodes ";
  // An edge may join a node to itself, but a repeated one is dropped. Reading also sets the top
  // bit of the group bits: 5 becomes 0x80000005.
  readFrom(start + "edges: connection 0, 0 connection 0, 0 end_of_edges", g);
  EXPECT_EQ(g.node(0).groupBitField.word, 0x80000005u);
  EXPECT_EQ(g.edgeCount(), 1);
  EXPECT_FATAL(readFrom(start + "edges: connection 0, 1 end_of_edges", g));
  const std::string second = "nodes: id = 2 bf = 5 pos = ( 1, 2, 3 ) ";
  // Puts a second node in front, so index 1 is now valid. Edges have no direction: 0, 1 repeats 1,
  // 0, and the first one read is kept with its indexA of 1.
  readFrom(replaced(start, "nodes: ", second) +
               "edges: connection 1, 0 connection 1, 1 connection 0, 1 end_of_edges",
           g);
  EXPECT_EQ(g.edgeCount(), 2);
  EXPECT_EQ(g.edge(0).indexA, 1);
  EXPECT_FATAL(readFrom(start + "edges: connection 0, 0", g));
}

TEST(MasterGraph, HoldsTheFace) {
  kgp_SpatialGraph g;
  g.readFromString(kgp_masterGraphText);
  ASSERT_EQ(g.nodeCount(), 68);
  EXPECT_EQ(g.edgeCount(), 0);
  EXPECT_EQ(g.node(58).id, 8011);
  EXPECT_FLOAT_EQ(g.node(58).position.x, 9.58287e-5f);
  EXPECT_EQ(g.node(67).position, kts_Float3DVec(0.945592f, 1.79654f, 0.045824f));
  // The eyes lie left and right of the middle, two units apart.
  EXPECT_NEAR(g.node(1).position.x - g.node(0).position.x, 2, 1e-4);
}

// Writes down what is drawn, wherever it is cloned to.
class Recorder : public kgr_Graphics {
 public:
  // The string is held by reference and handed on to clones, so calls made on a clone are seen by
  // the test. It must outlive them all.
  explicit Recorder(std::string& drawn) : drawn_(drawn) {}
  krt_TmplPtr<kbs_Object> clone() const override { return krt_new<Recorder>(drawn_); }
  int32_t width() const override { return 0; }
  int32_t height() const override { return 0; }
  void setColor(int32_t r, int32_t g, int32_t b) override { add("c", r, g, b, -1); }
  void drawLine(int32_t a, int32_t b, int32_t c, int32_t d) override { add("l", a, b, c, d); }
  void fillRect(int32_t, int32_t, int32_t, int32_t) override {}
  void drawCircle(int32_t, int32_t, int32_t) override {}
  void drawDot(int32_t x, int32_t y, int32_t size) override { add("d", x, y, size, -1); }
  void drawBitmap(int32_t, int32_t, int32_t, int32_t, const kgr_Bitmap&, int32_t, int32_t, int32_t,
                  int32_t) override {}

 private:
  // A negative d stands for a call with three numbers. Lines pass their own d, so their last
  // coordinate must not be negative here.
  void add(const char* what, int32_t a, int32_t b, int32_t c, int32_t d) {
    krt_String text;
    text.format(d < 0 ? "%s%d,%d,%d " : "%s%d,%d,%d,%d ", what, a, b, c, d);
    drawn_ += text.c_str();
  }
  std::string& drawn_;
};

TEST(SpatialGraph, PaintsEdgesAndNodes) {
  std::string drawn;
  const Recorder target(drawn);
  kgp_SpatialGraph g = graph({{10, 20, 0}, {111, 71.4f, 0}});
  g.addEdge(0, 1);
  g.node(0).groupBitField = 0x80000003u;
  g.node(1).groupBitField = 0xc0000000u;
  // Edges come before nodes, so dots lie on top of lines. The offset is added and the result cut
  // to whole pixels: 71.4 + 2 becomes 73. The group bits choose the colour of a dot.
  g.paint(target, 1, 2);
  EXPECT_EQ(drawn, "c0,64,192 l11,22,112,73 c255,0,0 d11,22,2 c255,0,255 d112,73,2 ");
  drawn.clear();
  g.node(1).position.y = 71;
  // Fitted into the box, both extents double: 111 - 10 = 101 becomes 202 and 71 - 20 = 51 becomes
  // 102.
  g.paint(target, 0, 0, 201, 101);
  EXPECT_EQ(drawn, "c0,64,192 l0,0,202,102 c255,0,0 d0,0,2 c255,0,255 d202,102,2 ");
  drawn.clear();

  // Static, because a lambda must capture nothing to become a plain function pointer.
  static std::string warning;
  krt_warningHandler = [](const char* text) { warning = text; };
  // Cut to whole numbers, 10.2 and 11.9 are only 1 apart. Such a graph can't be fitted into a box:
  // it gives a warning and draws nothing.
  graph({{10.2f, 0, 0}, {11.9f, 50, 0}}).paint(target, 0, 0, 10, 10);
  krt_warningHandler = nullptr;
  EXPECT_EQ(drawn, "");
  EXPECT_NE(warning.find("width (1) or height (50)"), std::string::npos);

  // Each axis is 32 long and starts at the centre of the nodes. The third points along z and
  // shrinks to a point.
  graph({{50, 60, 0}}).paintPrincipalAxes(0, 0, target);
  EXPECT_EQ(drawn, "c255,0,0 l50,60,82,60 c0,255,0 l50,60,50,92 c0,255,255 l50,60,50,60 ");
}

}  // namespace
