// Closed outlines; the last point is joined to the first.
#pragma once

#include "tensor/float2d_vec_arr.h"
#include "tensor/rect.h"

class kts_IntPolygon : public kbs_ObjectImpl<kts_IntPolygon, kts_Int2DVecArr> {
 public:
  kts_IntPolygon() = default;
  explicit kts_IntPolygon(int32_t size) : kbs_ObjectImpl(size) {}
  explicit kts_IntPolygon(const kts_Float2DVecArr& points) { kts_Int2DVecArr::operator=(points); }
  explicit kts_IntPolygon(const kts_IntRect& rect);
  explicit kts_IntPolygon(const kts_FloatRect& rect) : kts_IntPolygon(kts_IntRect(rect)) {}

  kbs_Object& copy(const kbs_Object& other) override { return kts_Int2DVecArr::copy(other); }
};

class kts_FloatPolygon : public kbs_ObjectImpl<kts_FloatPolygon, kts_Float2DVecArr> {
 public:
  kts_FloatPolygon() = default;
  explicit kts_FloatPolygon(int32_t size) : kbs_ObjectImpl(size) {}

  // The largest point lies on the rectangle's maximum. Without points it is inside out.
  kts_FloatRect boundingRect() const;
  float area() const;  // positive when x turns to y along the outline
  bool inside(float x, float y) const;
  // Where the outline crosses a row, in no order. A point of the row is inside when an odd number
  // of them is not less than its x.
  void crossings(float y, krt_TmplArr<float>& x) const;

  kts_FloatPolygon& map(const kts_VectorMap2D& map);
  // The source's points on a grid of w by h cells that covers the frame.
  kts_FloatPolygon& mapToGrid(const kts_FloatPolygon& source, const kts_FloatRect& frame, int32_t w,
                              int32_t h);

  kbs_Object& copy(const kbs_Object& other) override { return kts_Float2DVecArr::copy(other); }
};
