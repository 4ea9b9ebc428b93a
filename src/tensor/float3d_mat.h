// A 3 x 3 matrix, row by row, as a map of space: head poses, main axes. A new one is zero.
#pragma once

#include "tensor/float3d_vec.h"
#include "tensor/vector_map.h"

class kts_Float3DMat : public kbs_ObjectImpl<kts_Float3DMat, kts_VectorMap3D> {
 public:
  float m00 = 0, m01 = 0, m02 = 0;
  float m10 = 0, m11 = 0, m12 = 0;
  float m20 = 0, m21 = 0, m22 = 0;

  kts_Float3DMat() = default;
  kts_Float3DMat(float a00, float a01, float a02, float a10, float a11, float a12, float a20,
                 float a21, float a22)
      : m00(a00), m01(a01), m02(a02), m10(a10), m11(a11), m12(a12), m20(a20), m21(a21), m22(a22) {}
  static kts_Float3DMat diagonal(float value) {
    return {value, 0, 0, 0, value, 0, 0, 0, value};
  }

  using kbs_Object::operator==;
  bool operator==(const kts_Float3DMat& m) const;  // up to the last few digits
  friend kts_Float3DMat operator+(const kts_Float3DMat& a, const kts_Float3DMat& b) {
    return kts_Float3DMat(a) += b;
  }
  friend kts_Float3DMat operator*(const kts_Float3DMat& a, const kts_Float3DMat& b) {
    const kts_Float3DVec x = a.map({b.m00, b.m10, b.m20});
    const kts_Float3DVec y = a.map({b.m01, b.m11, b.m21});
    const kts_Float3DVec z = a.map({b.m02, b.m12, b.m22});
    return {x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z};
  }
  kts_Float3DMat& operator+=(const kts_Float3DMat& m);
  kts_Float3DMat& operator*=(float factor);

  kts_Float3DVec map(const kts_Float3DVec& p) const final {
    return {m00 * p.x + m01 * p.y + m02 * p.z, m10 * p.x + m11 * p.y + m12 * p.z,
            m20 * p.x + m21 * p.y + m22 * p.z};
  }
  void map(const kts_Float3DVec& in, kts_Float3DVec& out) const final { out = map(in); }

  float det() const;
  kts_Float3DMat inverse() const;  // zero for a singular matrix
  kts_Float3DMat& invert() { return *this = inverse(); }
  kts_Float3DMat& normalizeColumns();  // a zero column stays

  kts_Float3DMat& initRotationZ(float angle);
  kts_Float3DMat& initRotation(const kts_Float3DVec& rotation);  // axis times angle
  // The rotation in the plane that is left when the third column is turned back onto the z axis.
  float rollAngle() const;

  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;  // the class header may be missing
};
