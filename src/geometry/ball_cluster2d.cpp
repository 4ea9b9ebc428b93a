/*
 * Keeps a radius beside each point of a cluster and changes both together. Most overrides adjust
 * radii_ and leave the points to the base class. Where another cluster is the source, its run-time
 * type decides: radii are taken over from a ball cluster only. Operations that stretch the two
 * axes differently reduce this to one factor, since a circle has a single radius.
 */
#include "geometry/ball_cluster2d.h"

#include <cmath>

#include "geometry/pen.h"
#include "kernel/runtime/object_class.h"

kge_BallCluster2D::kge_BallCluster2D(const kge_BallCluster2D& other) : kge_BallCluster2D() {
  *this = other;
}

kge_BallCluster2D& kge_BallCluster2D::operator=(const kge_Cluster2D& other) {
  if (this == &other) return *this;
  if (const auto* balls = kbs_maybe<kge_BallCluster2D>(&other)) radii_ = balls->radii_;
  // Qualified, because a plain assignment would call this operator again.
  kge_Cluster2D::operator=(other);
  return *this;
}

kge_BallCluster2D& kge_BallCluster2D::operator=(const kge_BallCluster2D& other) {
  // The cast selects the overload above; without it this operator would call itself endlessly.
  return *this = static_cast<const kge_Cluster2D&>(other);
}

kbs_Object& kge_BallCluster2D::copy(const kbs_Object& other) {
  return *this = kbs_as<kge_Cluster2D>(other);
}

void kge_BallCluster2D::fields(kbs_FieldIo& io) {
  io.valueVersion(100);
  io("radius arr = ", radii_);
  // Uses size(), so the points must have been read before the radii.
  if (io.reading()) radii_.resize(size());  // the file may hold another number
}

void kge_BallCluster2D::clear() {
  kge_Cluster2D::clear();
  radii_.clearArr();
}

void kge_BallCluster2D::setSize(int32_t size) {
  kge_Cluster2D::setSize(size);
  // Inside this method the parameter hides size(), hence this->.
  radii_.setSize(this->size());
}

void kge_BallCluster2D::append(const kts_Float2DVec& point) {
  // A new point starts with radius 0 until radius(i) sets another.
  radii_.append(0.0f);
  kge_Cluster2D::append(point);
}

void kge_BallCluster2D::append(const kge_Cluster2D& other) {
  // Both counts are taken before the base class appends: size() changes then, and so does
  // other.size() if a cluster is appended to itself. With 3 points and 2 added, the loop writes
  // radii 3 and 4, which must exist by then.
  const int32_t first = size();
  const int32_t added = other.size();
  kge_Cluster2D::append(other);
  if (const auto* balls = kbs_maybe<kge_BallCluster2D>(&other))
    for (int32_t i = 0; i < added; ++i) radii_[first + i] = balls->radii_[i];
}

void kge_BallCluster2D::setPoint(int32_t i, const kge_Cluster2D& source, int32_t j) {
  kge_Cluster2D::setPoint(i, source, j);
  // With a plain source, point i keeps its old radius.
  if (const auto* balls = kbs_maybe<kge_BallCluster2D>(&source)) radii_[i] = balls->radii_[j];
}

void kge_BallCluster2D::paint(const kgr_Graphics& target, int32_t x, int32_t y) const {
  const kgr_GraphicsPtr pen = kge_pen(target);
  pen->setColor(0, 255, 0);
  for (int32_t i = 0; i < size(); ++i) {
    const kts_Float2DVec& p = (*this)[i];
    // x and y enter the centre only; the radius is converted to an integer as it is.
    pen->drawCircle(kge_pixel(p.x, x), kge_pixel(p.y, y), krt_toInt32(radii_[i]));
  }
}

void kge_BallCluster2D::scaleRadii(float scale) {
  for (float& radius : radii_) radius *= scale;
}

void kge_BallCluster2D::scaleAroundCenter(float scale, const kts_Float2DVec& center) {
  scaleRadii(scale);
  kge_Cluster2D::scaleAroundCenter(scale, center);
}

void kge_BallCluster2D::scaleAroundCenter(float scale) { scaleAroundCenter(scale, center()); }

void kge_BallCluster2D::normalize(const kge_Cluster2D& source, const kts_FloatRect& box,
                                  float width, float height) {
  // The mean of the two axis ratios. A box 50 wide and 100 high brought to 100 by 100 gives (1 +
  // 2) * 0.5 = 1.5, so a radius of 4 becomes 6. The box must have a width and a height other than
  // 0.
  scaleRadii((height / box.height() + width / box.width()) * 0.5f);
  kge_Cluster2D::normalize(source, box, width, height);
}

void kge_BallCluster2D::denormalize(const kge_Cluster2D& source, const kts_FloatRect& box,
                                    float width, float height) {
  // The mean of the inverse ratios, which undoes normalize when both axes scale alike. For the box
  // above it is (1 + 0.5) * 0.5 = 0.75.
  scaleRadii((box.height() / height + box.width() / width) * 0.5f);
  kge_Cluster2D::denormalize(source, box, width, height);
}

void kge_BallCluster2D::transform(const kts_VectorMap2D& map) {
  const auto* matrix = kbs_maybe<kts_Float2DMat>(&map);
  // A kts_Float2DAlt is judged by its matrix alone.
  if (const auto* alt = kbs_maybe<kts_Float2DAlt>(&map)) matrix = &alt->mat;
  // The determinant is the factor for areas, so its root is the one for lengths: a matrix that
  // stretches by 2 and 8 has 16 and scales radii by 4. A reflection has a negative determinant,
  // hence fabs.
  if (matrix) scaleRadii(std::sqrt(std::fabs(matrix->det())));  // a warp has no scale of its own
  kge_Cluster2D::transform(map);
}

KBS_CLASS(kge_BallCluster2D, kge_Cluster2D);
