/*
 * Covers the 2D and 3D points, matrices, affine maps and their arrays. Geometry is checked by
 * mapping points whose images are known and by properties that rotations must keep, such as
 * lengths and a determinant of 1. Conversions between dimensions either drop or fill in the third
 * coordinate, and some directions are refused. The stream tests read texts into objects and then
 * rely on the values left there.
 */
#include <cmath>
#include <numbers>

#include "support/expect_fatal.h"
#include "support/stream_forms.h"
#include "tensor/double_points.h"
#include "tensor/float2d_vec_arr.h"
#include "tensor/float3d_alt.h"
#include "tensor/float3d_arrs.h"
#include "tensor/float_vec.h"

namespace {

constexpr float pi = std::numbers::pi_v<float>;

// Compares by the length of the difference with an absolute bound, since the equality of the
// points is relative and hardly ever holds next to zero. A failure prints both points.
template <class Point>
void expectNear(const Point& a, const Point& b) {
  EXPECT_LT((a - b).norm(), 1e-5) << written(a) << " " << written(b);
}

// At length 1, a difference of 0.00005 is tolerated and one of 0.0002 isn't. Next to zero no slack
// remains, so even 1e-30 counts as different.
TEST(Float2DVec, EqualityIsRelative) {
  EXPECT_TRUE(kts_Float2DVec(1, 0) == kts_Float2DVec(1.00005f, 0));
  EXPECT_FALSE(kts_Float2DVec(1, 0) == kts_Float2DVec(1.0002f, 0));
  EXPECT_FALSE(kts_Float2DVec(0, 0) == kts_Float2DVec(0, 1e-30f));
}

// The angle runs from this vector to the argument, positive when turning from x towards y.
// Opposite vectors give +pi, and a zero vector gives 0 instead of NaN.
TEST(Float2DVec, AngleIsSigned) {
  const kts_Float2DVec x(1, 0);
  EXPECT_FLOAT_EQ(x.angle({0, 2}), pi / 2);
  EXPECT_FLOAT_EQ(x.angle({0, -1}), -pi / 2);
  EXPECT_FLOAT_EQ(x.angle({-3, 0}), pi);
  EXPECT_EQ(x.angle({0, 0}), 0);
}

TEST(Points, ConvertAndAssign) {
  kts_Float2DVec p(kts_Float3DVec(1.9f, -2.9f, 3));
  kts_Int2DVec i;
  // Conversion to integers cuts towards zero, so -2.9 becomes -2 and not -3.
  i = p;
  EXPECT_TRUE(i == kts_Int2DVec(1, -2));
  p = i;
  EXPECT_TRUE(p == kts_Float2DVec(1, -2));
  // Neither 1e300 nor NaN fits an int32_t, and a plain cast of them would be undefined; both must
  // come out as INT32_MIN.
  EXPECT_TRUE(kts_Int2DVec(kts_Double2DVec(1e300, NAN)) == kts_Int2DVec(INT32_MIN, INT32_MIN));
  EXPECT_EQ(p.classId().id, 0x100bu);
  EXPECT_EQ(kts_Int3DVec().classId().id, 0x1017u);
}

TEST(Affine2D, StartsAtZeroAndTurnsAboutACentre) {
  // A default map isn't the identity: it sends each point to the origin until one of the init
  // methods is called.
  kts_Float2DAlt map;
  expectNear(map.map({3, 4}), {0, 0});
  expectNear(map.initIdentity().map({3, 4}), {3, 4});
  map.initRotation(pi / 2, {1, 1});
  // Relative to the centre the point is (1, 0); a quarter turn makes it (0, 1), which is (1, 2)
  // after adding the centre back.
  expectNear(map.map({2, 1}), {1, 2});
  // The offset is applied here too; the rotation alone would send (1, 1) to (-1, 1).
  expectNear(map.mapVec({1, 1}), {1, 1});
  expectNear(map.initScale(3, {1, 1}).map({2, 1}), {4, 1});
}

TEST(Affine2D, InvertsOrBecomesZero) {
  // The vector comes before the matrix. The map is 2p + (2, 4), so its inverse is 0.5p - (1, 2).
  kts_Float2DAlt map({2, 4}, {2, 0, 0, 2});
  map.invert();
  EXPECT_TRUE(map.mat == kts_Float2DMat(0.5f, 0, 0, 0.5f));
  EXPECT_TRUE(map.vec == kts_Float2DVec(-1, -2));
  // The determinant is 1 * 4 - 2 * 2 = 0, and inverting then yields a default matrix.
  kts_Float2DMat singular(1, 2, 2, 4);
  EXPECT_TRUE(singular.invert() == kts_Float2DMat());
  // Products in the order of the maps.
  const kts_Float2DMat a(1, 2, 3, 4), b(0, 1, -1, 2);
  expectNear((a * b).map({5, 7}), a.map(b.map({5, 7})));
}

TEST(Affine3D, HoldsThePlane) {
  const kts_Float2DAlt plane({5, 6}, {1, 2, 3, 4});
  // Filled with nines so that any element the copy fails to set would show. The third row and
  // column must become those of the identity, and the third offset 0.
  kts_Float3DAlt space({9, 9, 9}, {9, 9, 9, 9, 9, 9, 9, 9, 9});
  space.copy(plane);
  EXPECT_EQ(written(space),
            "kts_Float3DAlt mat = kts_Float3DMat ( ( 1, 2, 0 ), ( 3, 4, 0 ), ( 0, 0, 1 ) )\n"
            "vec = ( 5, 6, 0 )\n");
  EXPECT_TRUE(space.float2DAlt() == plane);
  kts_Float2DAlt back;
  back.copy(space);
  EXPECT_TRUE(back == plane);
  EXPECT_FATAL(space.copy(plane.mat));
}

TEST(Affine3D, ReadsAScaling) {
  kts_Float3DAlt map;
  // Scaling by 2 about a centre c is c + 2(p - c) = 2p - c, so the offset is the negated centre.
  readFrom("kts_Float3DAlt center = (1, 2, 3) scale = 2", map);
  EXPECT_TRUE(map.mat == kts_Float3DMat::diagonal(2));
  EXPECT_TRUE(map.vec == kts_Float3DVec(-1, -2, -3));
  EXPECT_FATAL(readFrom("kts_Float3DAlt centre = (1, 2, 3) scale = 2", map));
}

TEST(Float3DMat, RotationsAreRotations) {
  kts_Float3DMat m;
  // A zero vector has no direction to use as an axis, and must give the identity.
  EXPECT_TRUE(m.initRotation({0, 0, 0}) == kts_Float3DMat::diagonal(1));
  m.initRotation({0, 0, pi / 2});
  expectNear(m.map({1, 0, 0}), {0, 1, 0});
  // The direction of the vector is the axis and its length the angle in radians. The second one
  // turns by only about 0.022, where dividing by the length is most delicate.
  for (const kts_Float3DVec r : {kts_Float3DVec(1, 2, -0.5f), kts_Float3DVec(-0.01f, 0, 0.02f)}) {
    m.initRotation(r);
    EXPECT_NEAR(m.det(), 1, 1e-5);
    // Points on the axis stay in place.
    expectNear(m.map(r), r);
    const kts_Float3DVec p(3, -1, 2);
    EXPECT_NEAR(m.map(p).norm(), p.norm(), 1e-5);
    // The angle shows in the trace.
    EXPECT_NEAR(m.m00 + m.m11 + m.m22, 1 + 2 * std::cos(r.norm()), 1e-5);
    expectNear(m.inverse().map(m.map(p)), p);
  }
}

TEST(Float3DMat, RollSurvivesTiltAndScale) {
  for (const float roll : {-3.0f, -1.0f, -0.1f, 0.0f, 0.7f, 2.5f}) {
    // The tilts below turn by 0.5, about 0.85 and 0.0005 radians, so large and tiny angles are
    // both covered.
    kts_Float3DMat turn, tilt;
    turn.initRotationZ(roll);
    EXPECT_NEAR(turn.rollAngle(), roll, 1e-5);
    // Scaled on a copy, because *= changes its operand and turn is needed again below.
    EXPECT_NEAR((kts_Float3DMat(turn) *= 7).rollAngle(), roll, 1e-5);
    // A turn about an axis in the picture plane adds no roll.
    for (const kts_Float3DVec axis : {kts_Float3DVec(0.5f, 0, 0), kts_Float3DVec(-0.3f, 0.8f, 0),
                                      kts_Float3DVec(0.0003f, 0.0004f, 0)})
      EXPECT_NEAR((tilt.initRotation(axis) * turn).rollAngle(), roll, 1e-3);
  }
}

TEST(PointForms, TextAndBinary) {
  kts_Float2DVec p2;
  expectForm("( 0.5, -2 )", p2);
  kts_Float3DVec p3;
  expectForm("( 1, 2, 3e+10 )", p3);
  kts_Double3DVec d3;
  expectForm("( 1, 2, 3 )", d3);
  kts_Double2DMat m2(0, 0, 0, 0);
  expectForm("( ( 1, 2 ), ( 3, 4 ) )", m2);
  kts_Double3DMat m3;
  expectForm("( ( 1, 2, 3 ), ( 4, 5, 6 ), ( 7, 8, 9 ) )", m3);
  EXPECT_EQ(m3.m[1][2], 6);
  kts_Float2DMat mat2;
  expectForm("kts_Float2DMat ( ( 1, 2 ), ( 3, 4 ) )", mat2);
  kts_Float2DAlt alt2;
  expectForm("kts_Float2DAlt mat = kts_Float2DMat ( ( 1, 2 ), ( 3, 4 ) )\nvec = ( 5, 6 )\n", alt2);
  kts_Float3DMat mat3;
  expectForm("kts_Float3DMat ( ( 1, 2, 3 ), ( 4, 5, 6 ), ( 7, 8, 9 ) )", mat3);
  readFrom("((9,8,7),(6,5,4),(3,2,1))", mat3);  // without the class
  // The digits of the name are row, then column, counted from 0.
  EXPECT_EQ(mat3.m12, 4);
  kts_Float2DVecArr points2;
  expectForm("kts_Float2DVecArr size = 2 ( ( 1, 2 ), ( 3, 4 ) )", points2);
  // The array still holds two points from the previous form, so reading a size of 0 must empty it.
  expectForm("kts_Float2DVecArr size = 0 (  )", points2);
  EXPECT_FATAL(readFrom("kts_Float2DVecArr size =2 ( ( 1, 2 ), ( 3, 4 ) )", points2));
  // The announced count is far beyond what the text contains and must be refused.
  EXPECT_FATAL(readFrom("kts_Float2DVecArr size = 200000000 ( ( 1, 2 ) )", points2));
  kts_Float3DVecArr points3;
  expectForm("kts_Float3DVecArr size = 1 ( ( 1, 2, 3 ) )\n", points3);
  kts_Float3DMatArr mats;
  expectForm(
      "kts_Float3DMatArr size = 1\nkts_Float3DMat ( ( 1, 2, 3 ), ( 4, 5, 6 ), ( 7, 8, 9 ) )\n",
      mats);
}

// Copying from 3D to 2D drops the third coordinate; the opposite direction is fatal, as is a plain
// float vector.
TEST(Float2DVecArr, CopiesOtherPoints) {
  kts_Float3DVecArr space;
  space.append({1, 2, 3});
  kts_Float2DVecArr plane;
  plane.copy(space);
  ASSERT_EQ(plane.size(), 1);
  EXPECT_TRUE(plane[0] == kts_Float2DVec(1, 2));
  EXPECT_FATAL(plane.copy(kts_FloatVec()));
  EXPECT_FATAL(space.copy(plane));
}

}  // namespace
