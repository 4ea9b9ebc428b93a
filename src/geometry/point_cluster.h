// The ordered points of a cluster, and what 2D and 3D clusters do alike. The points are reached as
// those of any array: size, operator[], begin and end.
#pragma once

#include "kernel/basic/tmpl_arr.h"
#include "kernel/runtime/object_impl.h"

template <class Self, class Base, class Point, class Map>
class kge_PointCluster : public kbs_ObjectImpl<Self, Base>, public krt_TmplArr<Point> {
 public:
  kge_PointCluster() = default;
  kge_PointCluster(const kge_PointCluster&) = default;
  kge_PointCluster& operator=(const kge_PointCluster&) = delete;  // the clusters have their own

  bool operator==(const kbs_Object& other) const override;  // the same class and near points
  void clear() override { this->clearArr(); }

  // Points are kept within the capacity; beyond it all become zero.
  virtual void setSize(int32_t size) { krt_TmplArr<Point>::setSize(size < 0 ? 0 : size); }
  virtual void append(const Point& point);
  virtual void append(const Self& other);
  virtual void setPoint(int32_t i, const Self& source, int32_t j);

  Point center() const override;
  using Base::paint;
  void paint(const kgr_Graphics& target, int32_t x, int32_t y) const override;
  Base& operator+=(const Point& offset) override;
  void scaleAroundCenter(float scale, const Point& center) override;
  void transform(const Map& map) override;

 protected:
  void pointFields(kbs_FieldIo& io);  // their number and the points, one a line
};
