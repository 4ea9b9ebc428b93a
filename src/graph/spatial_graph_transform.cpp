// Moving the positions of a graph.
#include <algorithm>
#include <cmath>

#include "graph/spatial_graph.h"
#include "image/typed_image.h"

void kgp_SpatialGraph::translate(const kts_Float3DVec& offset, kbs_Flags mask) {
  // Without the copy, an offset that is the position of node 0, say (5, 0, 0), would become (10,
  // 0, 0) once that node has moved, and the later nodes would move too far.
  const kts_Float3DVec d = offset;  // it may be a node's position
  for (int32_t i = 0; i < nodeCount(); ++i)
    if (isIn(i, mask)) position(i) += d;
}

// Leaves z alone. Like translate it doesn't touch the principal matrix, which holds no
// translation.
void kgp_SpatialGraph::translate2D(const kts_Float2DVec& offset, kbs_Flags mask) {
  for (int32_t i = 0; i < nodeCount(); ++i) {
    if (!isIn(i, mask)) continue;
    position(i).x += offset.x;
    position(i).y += offset.y;
  }
}

kts_Float3DVec kgp_SpatialGraph::center(kbs_Flags mask) const {
  kts_Float3DVec sum;
  int32_t selected = 0;
  for (int32_t i = 0; i < nodeCount(); ++i) {
    if (!isIn(i, mask)) continue;
    sum += position(i);
    ++selected;
  }
  // With nothing selected the sum goes back as it started, which avoids a division by zero.
  return selected > 0 ? sum *= float(1.0 / selected) : sum;
}

// A matrix that moved so many nodes of the source belongs to the whole graph when that was all.
void kgp_SpatialGraph::applied(const kts_Float3DMat& matrix, const kgp_SpatialGraph& source,
                               int32_t nodes) {
  // The new matrix stands on the left, so it acts after those gathered before. If only some nodes
  // moved, the principal matrix of this graph stays as it is. An empty graph counts as moved as a
  // whole, since 0 equals 0.
  if (nodes == nodeCount()) principalMat = matrix * source.principalMat;
}

kgp_SpatialGraph& kgp_SpatialGraph::transform(const kts_Float3DAlt& alt,
                                              const kgp_SpatialGraph& source, kbs_Flags mask) {
  // Takes over nodes and edges when they differ, so the source may have another number of nodes
  // here. Otherwise the copy is spared, as the loop writes every position anyway.
  if (!rawEquals(source)) *this = source;
  int32_t selected = 0;
  for (int32_t i = 0; i < nodeCount(); ++i) {
    const bool moves = isIn(i, mask);
    position(i) = moves ? alt.map(source.position(i)) : source.position(i);
    selected += moves;
  }
  // Only the matrix of alt is gathered, not its translation.
  applied(alt.mat, source, selected);
  return *this;
}

kgp_SpatialGraph& kgp_SpatialGraph::transformAroundCenter(const kts_Float3DMat& matrix,
                                                          const kts_Float3DVec& center,
                                                          const kgp_SpatialGraph& source,
                                                          kbs_Flags mask) {
  krt_require(source.nodeCount() == nodeCount());
  // The centre may be the position of a node that the loop moves, and the matrix may be the
  // principal matrix that applied overwrites.
  const kts_Float3DMat m = matrix;  // these may be parts of this graph
  const kts_Float3DVec c = center;
  int32_t selected = 0;
  for (int32_t i = 0; i < nodeCount(); ++i) {
    const bool moves = isIn(i, mask);
    // The centre itself stays fixed. With c = (10, 10, 0) and a matrix that doubles, (12, 10, 0)
    // has the distance (2, 0, 0), which becomes (4, 0, 0), and ends at (14, 10, 0). Nodes that
    // aren't selected take the source's position.
    position(i) = moves ? c + m.map(source.position(i) - c) : source.position(i);
    selected += moves;
  }
  applied(m, source, selected);
  return *this;
}

kgp_SpatialGraph& kgp_SpatialGraph::scaleAroundCenter(float scale, const kts_Float3DVec& center,
                                                      const kgp_SpatialGraph& source,
                                                      kbs_Flags mask) {
  krt_require(source.nodeCount() == nodeCount());
  const kts_Float3DVec c = center;
  int32_t selected = 0;
  for (int32_t i = 0; i < nodeCount(); ++i) {
    // A copy, so that the source keeps its position when it is another graph. With a centre at x =
    // 10 and a scale of 3, x = 12 becomes 2 * 3 + 10 = 16; z is scaled in the same way.
    kts_Float3DVec p = source.position(i);
    if (isIn(i, mask)) {
      ((p -= c) *= scale) += c;
      ++selected;
    }
    position(i) = p;
  }
  applied(kts_Float3DMat::diagonal(scale), source, selected);
  return *this;
}

// Unlike its siblings it leaves the nodes that aren't selected where they are in this graph.
kgp_SpatialGraph& kgp_SpatialGraph::rotateAroundCenter(double angle, const kts_Float3DVec& center,
                                                       const kgp_SpatialGraph& source,
                                                       kbs_Flags mask) {
  krt_require(source.nodeCount() == nodeCount());
  const kts_Float3DVec c = center;
  const double sine = std::sin(angle);
  const double cosine = std::cos(angle);
  int32_t selected = 0;
  for (int32_t i = 0; i < nodeCount(); ++i) {
    if (!isIn(i, mask)) continue;
    const kts_Float3DVec d = source.position(i) - c;
    // Turns x and y about the centre and takes z from the source. A quarter turn brings the
    // distance (2, 0) to (0, 2), which is clockwise on the screen, as y points downwards.
    position(i) = {float(c.x + cosine * d.x - sine * d.y), float(c.y + sine * d.x + cosine * d.y),
                   source.position(i).z};
    ++selected;
  }
  applied(kts_Float3DMat().initRotationZ(float(angle)), source, selected);
  return *this;
}

kgp_SpatialGraph& kgp_SpatialGraph::transform2D(const kts_VectorMap2D& map, kbs_Flags mask) {
  int32_t selected = 0;
  for (int32_t i = 0; i < nodeCount(); ++i) {
    if (!isIn(i, mask)) continue;
    position(i) = kts_Float3DVec(map.mapVec(kts_Float2DVec(position(i))));
    ++selected;
  }
  // The principal matrix follows only a map of the whole graph.
  if (selected != nodeCount()) return *this;
  const auto mapColumn = [&](float& x, float& y) {  // like a point, with the map's translation
    const kts_Float2DVec column = map.mapVec({x, y});
    x = column.x;
    y = column.y;
  };
  // Only the upper two rows change; m20, m21 and m22 keep their values.
  mapColumn(principalMat.m00, principalMat.m10);
  mapColumn(principalMat.m01, principalMat.m11);
  mapColumn(principalMat.m02, principalMat.m12);
  return *this;
}

kgp_SpatialGraph& kgp_SpatialGraph::scaleToBox(const kgp_SpatialGraph& source,
                                               const kts_IntRect& box, int32_t width,
                                               int32_t height) {
  // Every position is written below, so with equal raw parts only the matrix has to be fetched.
  // The scaling itself isn't gathered in it.
  if (rawEquals(source))
    principalMat = source.principalMat;
  else
    *this = source;
  // The box needs a width and a height other than 0, as both are divisors. A box of 100 by 50
  // brought to 200 by 200 gives sx = 2 and sy = 4; z takes their mean, 3, so a node at (10, 10,
  // 10) from the corner goes to (20, 40, 30).
  const float sx = float(width) / float(box.width());
  const float sy = float(height) / float(box.height());
  const kts_Float2DVec origin(box.vecMin);
  for (int32_t i = 0; i < nodeCount(); ++i) {
    const kts_Float3DVec p = source.position(i);
    position(i) = {(p.x - origin.x) * sx, (p.y - origin.y) * sy, (sx + sy) * 0.5f * p.z};
  }
  return *this;
}

float kgp_SpatialGraph::rollAngle() const {
  // Works on a copy, since normalizing changes the matrix. It takes out the scaling, so that only
  // the rotation counts.
  return kts_Float3DMat(principalMat).normalizeColumns().rollAngle();
}

namespace {

// Looks at growing squares around a pixel. Inner pixels count again in each of them; of the top and
// bottom row only the corners do. As long as nothing was found, what the last square held is
// skipped.
template <class Pixel>
float depthAround(const kim_PixelImage<Pixel>& image, const kts_Float3DVec& position, float factor,
                  int32_t minCount) {
  if (minCount <= 0) return 0;
  // In 64 bits, because width - cx or cy + r could overflow 32 bits for a position far outside the
  // image.
  const int64_t cx = krt_toInt32(position.x);
  const int64_t cy = krt_toInt32(position.y);
  const int64_t width = image.width();
  const int64_t height = image.height();
  // Beyond this radius a square holds every pixel.
  const int64_t reach = std::max({cx, width - cx, cy, height - cy});
  float sum = 0;
  int64_t count = 0;
  bool inside = true;
  // A position outside the image finds no pixel at radius 0, so the loop ends and the result is 0.
  // Since found pixels count again, a single value 7 in the centre with minCount 3 is counted at
  // the radii 0, 1 and 2, and the mean is 21 / 3 = 7.
  for (int64_t r = 0; inside && count < minCount; ++r) {
    // One radius more than reach, because the inside of a top or bottom row is only read by the
    // next square.
    if (count == 0 && r > reach + 1) break;  // there is nothing to find
    inside = false;
    // While nothing was found, rows nearer than this need only their two ends. At r = 3 these are
    // the rows at distance 0 and 1; the row at distance 2 is read in full, since the last square
    // saw only its corners.
    const int64_t empty = count == 0 ? r - 1 : 0;
    for (int64_t y = std::max<int64_t>(cy - r, 0); y <= std::min(cy + r, height - 1); ++y) {
      const int64_t dy = std::abs(y - cy);
      const int64_t step = r > 0 && (dy == r || dy < empty) ? 2 * r : 1;
      const int64_t first = step > 1 || cx >= r ? cx - r : 0;
      for (int64_t x = first; x <= std::min(cx + r, width - 1); x += step) {
        if (x < 0) continue;
        inside = true;
        const Pixel value = image.row(int32_t(y))[x];
        if (value == 0) continue;
        sum += float(value);
        ++count;
      }
    }
  }
  return count > 0 ? sum / float(count) * factor : 0;
}

}  // namespace

void kgp_SpatialGraph::setZFromImage(const kim_Image& image, float factor, int32_t minCount) {
  for (int32_t i = 0; i < nodeCount(); ++i) {
    kts_Float3DVec& p = position(i);
    // Images of any type but float are read as bytes. x and y stay, so a second call looks around
    // the same pixels.
    p.z = image.type() == kim_FLOAT_IMAGE
              ? depthAround(kim_pixels<float>(image), p, factor, minCount)
              : depthAround(kim_pixels<uint8_t>(image), p, factor, minCount);
  }
}
