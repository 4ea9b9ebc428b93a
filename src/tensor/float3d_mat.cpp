#include "tensor/float3d_mat.h"

#include <numbers>

#include "kernel/runtime/object_class.h"
#include "tensor/tuple_io.h"

KBS_CLASS(kts_Float3DMat, kts_VectorMap3D);

bool kts_Float3DMat::operator==(const kts_Float3DMat& m) const {
  return kts_near(m00, m.m00) && kts_near(m01, m.m01) && kts_near(m02, m.m02) &&
         kts_near(m10, m.m10) && kts_near(m11, m.m11) && kts_near(m12, m.m12) &&
         kts_near(m20, m.m20) && kts_near(m21, m.m21) && kts_near(m22, m.m22);
}

kts_Float3DMat& kts_Float3DMat::operator+=(const kts_Float3DMat& m) {
  return *this = {m00 + m.m00, m01 + m.m01, m02 + m.m02, m10 + m.m10, m11 + m.m11,
                  m12 + m.m12, m20 + m.m20, m21 + m.m21, m22 + m.m22};
}

kts_Float3DMat& kts_Float3DMat::operator*=(float f) {
  return *this = {m00 * f, m01 * f, m02 * f, m10 * f, m11 * f, m12 * f, m20 * f, m21 * f, m22 * f};
}

float kts_Float3DMat::det() const {
  return m00 * m11 * m22 + m01 * m12 * m20 + m02 * m10 * m21 - m00 * m12 * m21 - m01 * m10 * m22 -
         m02 * m11 * m20;
}

kts_Float3DMat kts_Float3DMat::inverse() const {
  const float d = det();
  if (d == 0) return {};
  kts_Float3DMat adjugate(m11 * m22 - m12 * m21, m02 * m21 - m01 * m22, m01 * m12 - m02 * m11,
                          m12 * m20 - m10 * m22, m00 * m22 - m02 * m20, m02 * m10 - m00 * m12,
                          m10 * m21 - m11 * m20, m01 * m20 - m00 * m21, m00 * m11 - m01 * m10);
  return adjugate *= 1 / d;
}

kts_Float3DMat& kts_Float3DMat::normalizeColumns() {
  const kts_Float3DVec x = kts_Float3DVec(m00, m10, m20).normalize();
  const kts_Float3DVec y = kts_Float3DVec(m01, m11, m21).normalize();
  const kts_Float3DVec z = kts_Float3DVec(m02, m12, m22).normalize();
  return *this = {x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z};
}

kts_Float3DMat& kts_Float3DMat::initRotationZ(float angle) {
  const float c = float(std::cos(double(angle)));
  const float s = float(std::sin(double(angle)));
  return *this = {c, -s, 0, s, c, 0, 0, 0, 1};
}

// Rodrigues' formula: I + sin(t) / t * K + (1 - cos(t)) / t^2 * K * K, with K the matrix of the
// cross product with the rotation vector and t its length.
kts_Float3DMat& kts_Float3DMat::initRotation(const kts_Float3DVec& r) {
  *this = diagonal(1);
  const float angle = float(r.norm());
  if (angle < 1e-20f) return *this;
  const float a = float(std::sin(double(angle)) / angle);
  const float b = float((1 - std::cos(double(angle))) / (angle * angle));
  const kts_Float3DMat k(0, -r.z, r.y, r.z, 0, -r.x, -r.y, r.x, 0);
  kts_Float3DMat linear = k;
  kts_Float3DMat square = k * k;
  *this += linear *= a;
  return *this += square *= b;
}

float kts_Float3DMat::rollAngle() const {
  constexpr float pi = std::numbers::pi_v<float>;
  const auto angleOf = [](float cosine) {
    return cosine > 1 ? 0 : cosine < -1 ? pi : float(std::acos(double(cosine)));
  };
  const auto sine = [](float angle) { return float(std::sin(double(angle))); };
  const auto cosine = [](float angle) { return float(std::cos(double(angle))); };

  const kts_Float3DVec n = kts_Float3DVec(m02, m12, m22).normalize();
  const float tilt = angleOf(n.z);
  // The direction in which the third column leans; none to speak of when it is nearly upright.
  float s = 0;
  float c = 1;
  if (!(tilt < 0.001f)) {
    const kts_Float2DVec lean = kts_Float2DVec(m02, m12).normalize();
    const float azimuth = lean.y < 0 ? -angleOf(lean.x) : angleOf(lean.x);
    s = sine(azimuth);
    c = cosine(azimuth);
  }
  const float st = sine(-tilt);
  const float ct = cosine(-tilt);
  const kts_Float3DMat upright(c * c * ct + s * s, (ct - 1) * s * c, c * st,  //
                               (ct - 1) * s * c, s * s * ct + c * c, s * st,  //
                               -c * st, -s * st, ct);
  const kts_Float3DMat turned = upright * *this;
  return kts_Float2DVec(1, 1).angle({turned.m00 + turned.m01, turned.m10 + turned.m11});
}

ksm_OutStream& kts_Float3DMat::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  using Row = kts_RowIo<const float, 3>;
  return kts_writeTuple(out, Row{{&m00, &m01, &m02}}, Row{{&m10, &m11, &m12}},
                        Row{{&m20, &m21, &m22}});
}

ksm_InStream& kts_Float3DMat::read(ksm_InStream& in) {
  if (kbs_ClassId::peek(in).id != 0) kbs_Object::read(in);
  kts_RowIo<float, 3> rows[] = {{{&m00, &m01, &m02}}, {{&m10, &m11, &m12}}, {{&m20, &m21, &m22}}};
  return kts_readTuple(in, rows[0], rows[1], rows[2]);
}
