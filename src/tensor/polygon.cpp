/*
 * Computes area, bounds and row crossings of closed outlines, and maps their points. Area and
 * crossings go through forEachEdge, which adds the closing side. The inside test and the list of
 * crossings share forEachCrossing, so both follow the same rule for corners on the row.
 */
#include "tensor/polygon.h"

#include <cfloat>
#include <cmath>

#include "kernel/runtime/object_class.h"
#include "tensor/vector_map.h"

KBS_ABSTRACT_CLASS(kts_IntPolygon, kts_Int2DVecArr);
KBS_ABSTRACT_CLASS(kts_FloatPolygon, kts_Float2DVecArr);

namespace {
// Calls edge(a, b) for each side of the closed outline.
template <class Edge>
void forEachEdge(const kts_FloatPolygon& polygon, const Edge& edge) {
  // Fewer than three points have no sides, so the area is 0, no point is inside and there are no
  // crossings.
  if (polygon.size() < 3) return;
  for (int32_t i = 0; i + 1 < polygon.size(); ++i) edge(polygon[i], polygon[i + 1]);
  edge(polygon[polygon.size() - 1], polygon[0]);
}
}  // namespace

kts_IntPolygon::kts_IntPolygon(const kts_IntRect& rect) : kts_IntPolygon(4) {
  (*this)[0] = rect.vecMin;
  (*this)[1] = {rect.vecMax.x, rect.vecMin.y};
  (*this)[2] = rect.vecMax;
  (*this)[3] = {rect.vecMin.x, rect.vecMax.y};
}

kts_FloatRect kts_FloatPolygon::boundingRect() const {
  // Starts inside out, so the first point replaces both corners.
  kts_FloatRect rect(FLT_MAX, FLT_MAX, -FLT_MAX, -FLT_MAX);
  for (const kts_Float2DVec& p : *this)
    rect.set(std::min(rect.vecMin.x, p.x), std::min(rect.vecMin.y, p.y),
             std::max(rect.vecMax.x, p.x), std::max(rect.vecMax.y, p.y));
  return rect;
}

float kts_FloatPolygon::area() const {
  // Sums the cross products of neighbouring points, twice the signed area. For (0, 0), (1, 0), (1,
  // 1), (0, 1) the sides give 0 + 1 + 1 + 0, so the area is 1.
  float sum = 0;
  forEachEdge(*this, [&](const kts_Float2DVec& a, const kts_Float2DVec& b) {
    sum += a.x * b.y - a.y * b.x;
  });
  return 0.5f * sum;
}

// A side owns the lower of its two ends, so a corner on the row counts once where the outline
// passes and not at all (or twice) where it turns.
template <class Use>
static void forEachCrossing(const kts_FloatPolygon& polygon, float y, const Use& use) {
  forEachEdge(polygon, [&](const kts_Float2DVec& a, const kts_Float2DVec& b) {
    // Level sides are skipped here too, so the divisor below is not 0. For y = 1 and the side from
    // (0, 0) to (4, 2), t is 0.5 and the crossing 2.
    if ((a.y > y) == (b.y > y)) return;
    const float t = (a.y - y) / (a.y - b.y);
    use(a.x + t * (b.x - a.x));
  });
}

bool kts_FloatPolygon::inside(float x, float y) const {
  bool odd = false;
  // Each crossing at x or to its right flips the result; a NaN compares false and flips nothing.
  forEachCrossing(*this, y, [&](float crossing) { odd ^= crossing >= x; });
  return odd;
}

void kts_FloatPolygon::crossings(float y, krt_TmplArr<float>& x) const {
  x.setSize(0);
  forEachCrossing(*this, y, [&](float crossing) {
    // Minus infinity is below every finite x, so the caller's count leaves it out, as the inside
    // test does with NaN.
    x.append(std::isnan(crossing) ? -HUGE_VALF : crossing);  // NaN sorts first
  });
}

kts_FloatPolygon& kts_FloatPolygon::map(const kts_VectorMap2D& map) {
  for (kts_Float2DVec& p : *this) p = map.map(p);
  return *this;
}

kts_FloatPolygon& kts_FloatPolygon::mapToGrid(const kts_FloatPolygon& source,
                                              const kts_FloatRect& frame, int32_t w, int32_t h) {
  // The frame needs a width and a height other than 0, since both are divisors.
  const float sx = float(w) / frame.width();
  const float sy = float(h) / frame.height();
  convertFrom(source, [&](const kts_Float2DVec& p) {
    const kts_Float2DVec q = p - frame.vecMin;
    return kts_Float2DVec(q.x * sx, q.y * sy);
  });
  return *this;
}
