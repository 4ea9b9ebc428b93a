// Upright rectangles: pixel boxes, face boxes, crop frames. vecMax lies just outside.
#pragma once

#include <algorithm>

#include "tensor/int_points.h"

class kts_Float2DAlt;
class kts_FloatRect;
class kts_VectorMap2D;

template <class Self, class Point>
class kts_Rect : public kbs_ObjectImpl<Self, kbs_Object> {
 public:
  using Coordinate = decltype(Point::x);

  Point vecMin;
  Point vecMax;

  kts_Rect() = default;
  kts_Rect(const Point& min, const Point& max) : vecMin(min), vecMax(max) {}
  kts_Rect(Coordinate x1, Coordinate y1, Coordinate x2, Coordinate y2)
      : vecMin(x1, y1), vecMax(x2, y2) {}

  Self& set(Coordinate x1, Coordinate y1, Coordinate x2, Coordinate y2) {
    vecMin = Point(x1, y1);
    vecMax = Point(x2, y2);
    return static_cast<Self&>(*this);
  }
  // What both cover. Where they don't meet, the result is empty, not turned round.
  Self& intersect(const Self& a, const Self& b) {
    const Point min(std::max(a.vecMin.x, b.vecMin.x), std::max(a.vecMin.y, b.vecMin.y));
    vecMax = Point(std::max(min.x, std::min(a.vecMax.x, b.vecMax.x)),
                   std::max(min.y, std::min(a.vecMax.y, b.vecMax.y)));
    vecMin = min;
    return static_cast<Self&>(*this);
  }

  Coordinate width() const { return (vecMax - vecMin).x; }
  Coordinate height() const { return (vecMax - vecMin).y; }
  bool isEmpty() const { return vecMin.x == vecMax.x || vecMin.y == vecMax.y; }
};

class kts_IntRect : public kts_Rect<kts_IntRect, kts_Int2DVec> {
 public:
  using kts_Rect::kts_Rect;  // (min, max), (x1, y1, x2, y2)
  kts_IntRect() = default;
  inline explicit kts_IntRect(const kts_FloatRect& rect);  // toward zero

  kts_IntRect& setRounded(const kts_FloatRect& rect, kts_Rounding mode);
  bool inside(int32_t x, int32_t y) const {
    return vecMin.x <= x && x < vecMax.x && vecMin.y <= y && y < vecMax.y;
  }

  kbs_Object& copy(const kbs_Object& other) override;  // also from a kts_FloatRect
  void fields(kbs_FieldIo& io);
};

class kts_FloatRect : public kts_Rect<kts_FloatRect, kts_Float2DVec> {
 public:
  using kts_Rect::kts_Rect;  // (min, max), (x1, y1, x2, y2)
  kts_FloatRect() = default;
  explicit kts_FloatRect(const kts_IntRect& rect) { *this = rect; }
  explicit kts_FloatRect(const kbs_Object& other) { copy(other); }
  kts_FloatRect(const kts_Float2DVec& centre, float w, float h) { setCentered(centre, w, h); }
  // A template, so that `r = {0, 0, 1, 1}` has one meaning.
  template <std::same_as<kts_IntRect> Rect>
  kts_FloatRect& operator=(const Rect& rect) {
    vecMin = rect.vecMin;
    vecMax = rect.vecMax;
    return *this;
  }

  using kbs_Object::operator==;
  bool operator==(const kts_FloatRect& rect) const {
    return vecMin == rect.vecMin && vecMax == rect.vecMax;
  }

  kts_Float2DVec center() const;
  kts_FloatRect& setCentered(const kts_Float2DVec& centre, float w, float h);
  // Moves every side outwards, or inwards to at most an empty rectangle.
  kts_FloatRect& enlarge(float margin);
  kts_FloatRect scaled(float factor) const;        // about the centre
  kts_FloatRect& map(const kts_VectorMap2D& map);  // both corners, not put in order afterwards
  // The source's corners on a grid of w by h cells that covers the frame.
  kts_FloatRect& mapToGrid(const kts_FloatRect& source, const kts_IntRect& frame, int32_t w,
                           int32_t h);
  // The map of this rectangle onto another: an alignment type up to uniform scale.
  kts_Float2DAlt altTo(const kts_FloatRect& target, int32_t altType) const;

  kbs_Object& copy(const kbs_Object& other) override;  // from each of the three rectangle classes
  void fields(kbs_FieldIo& io);

  // The stream form without the class header, for owners that hold a rectangle as a field.
  ksm_OutStream& writeValue(ksm_OutStream& out) const;
  ksm_InStream& readValue(ksm_InStream& in);
};

// A rectangle as an item of a record.
class kts_FloatRectObj : public kbs_ObjectImpl<kts_FloatRectObj, kbs_Object> {
 public:
  kts_FloatRect rect;

  void fields(kbs_FieldIo& io);
};

inline kts_IntRect::kts_IntRect(const kts_FloatRect& rect) {
  vecMin = rect.vecMin;
  vecMax = rect.vecMax;
}
