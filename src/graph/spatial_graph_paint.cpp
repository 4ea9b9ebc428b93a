// Drawing landmark graphs: edges as lines, nodes as dots in the colour of their group.
#include <algorithm>
#include <cmath>

#include "geometry/pen.h"
#include "graph/spatial_graph.h"
#include "kernel/runtime/messages.h"

namespace {

// Draws all edges and nodes; `place` tells where a position lies on the target.
template <class Place>
void paintGraph(kgr_Graphics& pen, const kgp_SpatialGraph& graph, int32_t dotSize,
                const Place& place) {
  pen.setColor(0, 64, 192);
  // Edges go first, so that the dots of the nodes lie on top of the lines.
  for (int32_t i = 0; i < graph.edgeCount(); ++i) {
    const kts_Int2DVec a = place(graph.node(graph.edge(i).indexA).position);
    const kts_Int2DVec b = place(graph.node(graph.edge(i).indexB).position);
    pen.drawLine(a.x, a.y, b.x, b.y);
  }
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    const kbs_Flags groups = graph.node(i).groupBitField;
    // The first group that fits sets the colour: a node in both groups 0 and 1 becomes red, a node
    // in none of the three green.
    if (groups.bit(0))
      pen.setColor(255, 0, 0);
    else if (groups.bit(1))
      pen.setColor(255, 255, 0);
    else if (groups.bit(30))
      pen.setColor(255, 0, 255);
    else
      pen.setColor(0, 255, 0);
    const kts_Int2DVec p = place(graph.node(i).position);
    pen.drawDot(p.x, p.y, dotSize);
  }
}

}  // namespace

void kgp_SpatialGraph::paint(const kgr_Graphics& target, int32_t x, int32_t y) const {
  const kgr_GraphicsPtr pen = kge_pen(target);
  const kts_FloatRect box = boundingBox(kgp_ALL_NODES);
  const float area = box.height() * box.width();
  // About a quarter of the mean distance between nodes, held between 1 and 2. 100 nodes on an area
  // of 10000 give sqrt(100) * 0.25 = 2.5 and so dots of size 2; 1600 nodes give 0.625 and size 1.
  const int32_t spacing = krt_toInt32(std::sqrt(double(area / float(nodeCount()))) * 0.25);
  paintGraph(*pen, *this, std::clamp(spacing, 1, 2), [=](const kts_Float3DVec& p) {
    return kts_Int2DVec(kge_pixel(p.x, x), kge_pixel(p.y, y));
  });
}

void kgp_SpatialGraph::paint(const kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                             int32_t height) const {
  const kgr_GraphicsPtr pen = kge_pen(target);
  kge_Cluster2D points;
  for (int32_t i = 0; i < nodeCount(); ++i) points.append(kts_Float2DVec(position(i)));
  const kts_IntRect box(points.boundingBox());  // of all nodes, also those without a group
  // One less than these sizes is the divisor below, so a size of 1 would divide by zero.
  if (box.width() <= 1 || box.height() <= 1) {
    krt_warning(
        "kgp_SpatialGraph::paint( const kgr_Graphics&, int32, int32, int32, bool ): width (%d) or "
        "height (%d) of bounding box illegal, unable to expand",
        box.width(), box.height());
    return;
  }
  // Each axis is stretched on its own, so proportions may change. With a box 101 wide and a target
  // 201 wide sx is 2, and a node 50 right of the origin lands at x + 100.
  const double sx = (width - 1.0) / (box.width() - 1.0);
  const double sy = (height - 1.0) / (box.height() - 1.0);
  const kts_Float2DVec origin(box.vecMin);
  paintGraph(*pen, *this, width < 65 ? 1 : 2, [=](const kts_Float3DVec& p) {
    return kts_Int2DVec(kge_pixel((p.x - origin.x) * sx, x), kge_pixel((p.y - origin.y) * sy, y));
  });
}

void kgp_SpatialGraph::paintPrincipalAxes(int32_t x, int32_t y, const kgr_Graphics& target) const {
  const kgr_GraphicsPtr pen = kge_pen(target);
  const kts_Float3DVec c = center(kgp_ALL_NODES);
  const auto paintAxis = [&](float dx, float dy) {
    // Draws a column of the matrix from the centre of all nodes. Its z is dropped, and a length of
    // 1 becomes 32 pixels: with the unit matrix the first axis goes right, the second down, and
    // the third shrinks to a point.
    pen->drawLine(kge_pixel(c.x, x), kge_pixel(c.y, y), kge_pixel(c.x + 32 * dx, x),
                  kge_pixel(c.y + 32 * dy, y));
  };
  pen->setColor(255, 0, 0);
  paintAxis(principalMat.m00, principalMat.m10);
  pen->setColor(0, 255, 0);
  paintAxis(principalMat.m01, principalMat.m11);
  pen->setColor(0, 255, 255);
  paintAxis(principalMat.m02, principalMat.m12);
}
