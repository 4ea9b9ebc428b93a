// What the affine maps of the plane and of space share: p goes to mat * p + vec.
#pragma once

#include "kernel/runtime/object_impl.h"

template <class Self, class Interface, class Mat, class Point>
class kts_AffineMap : public kbs_ObjectImpl<Self, Interface> {
 public:
  Mat mat;  // zero at first, so a new map takes every point to the origin
  Point vec;

  kts_AffineMap() = default;
  kts_AffineMap(const Point& translation, const Mat& matrix) : mat(matrix), vec(translation) {}

  bool operator==(const kbs_Object& other) const override {
    if (!kbs_Object::operator==(other)) return false;
    const Self& map = static_cast<const Self&>(other);
    return vec == map.vec && mat == map.mat;
  }

  Point map(const Point& p) const final { return mat.map(p) + vec; }
  void map(const Point& in, Point& out) const final { out = map(in); }

  Self& invert() {  // a singular map becomes the zero map
    mat.invert();
    vec = mat.map(vec);
    vec *= -1;
    return self();
  }
  Self& initIdentity() {
    mat = Mat::diagonal(1);
    vec = Point();
    return self();
  }
  Self& initScale(float scale, const Point& centre) {
    mat = Mat::diagonal(scale);
    return fix(centre);
  }

 protected:
  // Chooses the translation that leaves this point where it is.
  Self& fix(const Point& centre) {
    vec = centre - mat.map(centre);
    return self();
  }

 private:
  Self& self() { return static_cast<Self&>(*this); }
};
