// The bodies of kge_PointCluster. Only the sources of the clusters include this.
#pragma once

#include <algorithm>

#include "geometry/pen.h"
#include "geometry/point_cluster.h"
#include "kernel/runtime/object_class.h"

template <class Self, class Base, class Point, class Map>
bool kge_PointCluster<Self, Base, Point, Map>::operator==(const kbs_Object& other) const {
  if (!kbs_Object::operator==(other)) return false;
  const krt_TmplArr<Point>& points = static_cast<const Self&>(other);
  return std::equal(this->begin(), this->end(), points.begin(), points.end());
}

template <class Self, class Base, class Point, class Map>
void kge_PointCluster<Self, Base, Point, Map>::append(const Point& point) {
  if (this->size() == this->capacity()) this->setExactSize(false);
  krt_TmplArr<Point>::append(point);
}

template <class Self, class Base, class Point, class Map>
void kge_PointCluster<Self, Base, Point, Map>::append(const Self& other) {
  const int32_t size = this->size();
  const int32_t added = other.size();  // `other` may be this cluster
  krt_require(added <= INT32_MAX - size);
  if (this->capacity() < size + added) {
    this->resize(size + added);
    this->resize(size);
  }
  for (int32_t i = 0; i < added; ++i) append(other[i]);
}

template <class Self, class Base, class Point, class Map>
void kge_PointCluster<Self, Base, Point, Map>::setPoint(int32_t i, const Self& source, int32_t j) {
  krt_require(i >= 0 && i < this->size() && j >= 0 && j < source.size());
  (*this)[i] = source[j];
}

template <class Self, class Base, class Point, class Map>
Point kge_PointCluster<Self, Base, Point, Map>::center() const {
  Point sum;
  if (this->size() == 0) return sum;
  for (const Point& p : *this) sum += p;
  return sum *= float(1.0 / this->size());
}

template <class Self, class Base, class Point, class Map>
void kge_PointCluster<Self, Base, Point, Map>::paint(const kgr_Graphics& target, int32_t x,
                                                     int32_t y) const {
  const kgr_GraphicsPtr pen = kge_pen(target);
  pen->setColor(0, 255, 0);
  for (const Point& p : *this) pen->drawDot(kge_pixel(p.x, x), kge_pixel(p.y, y), 2);
}

template <class Self, class Base, class Point, class Map>
Base& kge_PointCluster<Self, Base, Point, Map>::operator+=(const Point& offset) {
  for (Point& p : *this) p += offset;
  return *this;
}

template <class Self, class Base, class Point, class Map>
void kge_PointCluster<Self, Base, Point, Map>::scaleAroundCenter(float scale, const Point& center) {
  const Point c = center;  // it may be one of the points
  for (Point& p : *this) ((p -= c) *= scale) += c;
}

template <class Self, class Base, class Point, class Map>
void kge_PointCluster<Self, Base, Point, Map>::transform(const Map& map) {
  for (Point& p : *this) {
    const Point source = p;
    map.map(source, p);
  }
}

template <class Self, class Base, class Point, class Map>
void kge_PointCluster<Self, Base, Point, Map>::pointFields(kbs_FieldIo& io) {
  io.label("size = ");
  int32_t count = this->size();
  if (io.reading())
    setSize(io.in().readCount(kbs_ElementForm<Point>::minBytes));
  else
    io.value(count);
  io.lineEnd();
  for (Point& p : *this) {
    io.value(p);
    io.lineEnd();
  }
}

// The stream form of the arrays of clusters.
template <class Cluster>
void kge_clusterArrFields(kbs_FieldIo& io, krt_TmplArr<Cluster>& array) {
  io.valueVersion(100);
  if (io.writing())
    kbs_writeElements(io.out(), array);
  else
    kbs_readElements(io.in(), array);
}

template <class Cluster>
bool kge_clusterArrEqual(const krt_TmplArr<Cluster>& a, const krt_TmplArr<Cluster>& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](const kbs_Object& x, const kbs_Object& y) { return x == y; });
}
