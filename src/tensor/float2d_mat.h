// A 2 x 2 matrix, row by row, as a map of the plane. A new one is zero.
#pragma once

#include "tensor/float2d_vec.h"
#include "tensor/vector_map.h"

class kts_Float2DMat : public kbs_ObjectImpl<kts_Float2DMat, kts_VectorMap2D> {
 public:
  float xx = 0;
  float xy = 0;
  float yx = 0;
  float yy = 0;

  kts_Float2DMat() = default;
  kts_Float2DMat(float a, float b, float c, float d) : xx(a), xy(b), yx(c), yy(d) {}
  static kts_Float2DMat diagonal(float value) { return {value, 0, 0, value}; }

  using kbs_Object::operator==;
  bool operator==(const kts_Float2DMat& m) const {  // exact
    return xx == m.xx && xy == m.xy && yx == m.yx && yy == m.yy;
  }
  friend kts_Float2DMat operator*(const kts_Float2DMat& a, const kts_Float2DMat& b) {
    return {a.xx * b.xx + a.xy * b.yx, a.xx * b.xy + a.xy * b.yy,
            a.yx * b.xx + a.yy * b.yx, a.yx * b.xy + a.yy * b.yy};
  }

  kts_Float2DVec map(const kts_Float2DVec& p) const final {
    return {xx * p.x + xy * p.y, yx * p.x + yy * p.y};
  }
  void map(const kts_Float2DVec& in, kts_Float2DVec& out) const final { out = map(in); }

  float det() const { return xx * yy - xy * yx; }
  kts_Float2DMat& invert();  // a singular matrix becomes zero
  kts_Float2DMat& initRotation(float angle);

  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;
};
