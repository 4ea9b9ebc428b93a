// The fits against maps that are known and against searches that know nothing of the formulas.
#include <cmath>
#include <random>

#include "geometry/cluster2d.h"
#include "geometry/cluster3d.h"
#include "kernel/runtime/object.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

// The engine starts from the seed, so a failing seed can be run again with the same points. The
// tests below draw partners with seed and seed + 100 to get two unrelated clusters of equal size.
kge_Cluster2D randomPoints(int32_t count, uint32_t seed) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<float> coordinate(-50, 50);
  kge_Cluster2D points;
  for (int32_t i = 0; i < count; ++i) points.append({coordinate(random), coordinate(random)});
  return points;
}

kge_Cluster3D randomPoints3D(int32_t count, uint32_t seed) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<float> coordinate(-50, 50);
  kge_Cluster3D points;
  for (int32_t i = 0; i < count; ++i)
    points.append({coordinate(random), coordinate(random), coordinate(random)});
  return points;
}

// Sum of the squared distances left after mapping a onto b, the measure by which the searches
// below judge a fit. It pairs points by index and runs over a, so b needs at least as many points.
// The sum is kept in double so that adding it up costs no further precision.
double residual(const kge_Cluster2D& a, const kge_Cluster2D& b, const kts_Float2DAlt& alt) {
  double sum = 0;
  for (int32_t i = 0; i < a.size(); ++i) sum += (alt.map(a[i]) - b[i]).sqrNorm();
  return sum;
}

// The translation has the wider tolerance because matrix errors grow with the coordinates: an
// entry off by 1e-5 shifts a point at 50 by 5e-4.
void expectMap(const kts_Float2DAlt& found, const kts_Float2DAlt& wanted, const char* what) {
  EXPECT_NEAR(found.mat.xx, wanted.mat.xx, 1e-4) << what;
  EXPECT_NEAR(found.mat.xy, wanted.mat.xy, 1e-4) << what;
  EXPECT_NEAR(found.mat.yx, wanted.mat.yx, 1e-4) << what;
  EXPECT_NEAR(found.mat.yy, wanted.mat.yy, 1e-4) << what;
  EXPECT_NEAR(found.vec.x, wanted.vec.x, 2e-3) << what;
  EXPECT_NEAR(found.vec.y, wanted.vec.y, 2e-3) << what;
}

TEST(Alignment2D, FindsTheMapThatMadeTheDestination) {
  // Length 1.5 at an angle of 2 radians. The similarity built from it has determinant 2.25, and
  // the mirrored matrix, whose second column is negated, has -2.25.
  const float c = 1.5f * std::cos(2.0f);
  const float s = 1.5f * std::sin(2.0f);
  const kts_Float2DMat similarity(c, -s, s, c);
  const kts_Float2DMat mirrored(c, s, s, -c);
  // The mirror kinds get matrices of both signs, since they must find out for themselves whether
  // to mirror. The half turn {-2, 0, 0, -2} must come out of a rigid fit as a rotation and not as
  // a negative scale.
  const struct {
    kts_AltType type;
    kts_Float2DMat matrix;
  } cases[] = {
      {kts_TRANS, {1, 0, 0, 1}},         {kts_TRANS_SCALE, {0.4f, 0, 0, 0.4f}},
      {kts_RIGID, similarity},           {kts_RIGID, {-2, 0, 0, -2}},
      {kts_LINEAR, {1, 0.5f, -0.2f, 3}}, {kts_RIGID_MIRROR, similarity},
      {kts_RIGID_MIRROR, mirrored},      {kts_RIGID_MIRROR, {-1, 0, 0, 1}},
      {kts_RIGID_L2, similarity},        {kts_RIGID_MIRROR_L2, similarity},
      {kts_RIGID_MIRROR_L2, mirrored},
  };
  const kge_Cluster2D source = randomPoints(12, 1);
  for (const auto& test : cases) {
    const kts_Float2DAlt map({7, -30}, test.matrix);
    kge_Cluster2D destination = source;
    destination.transform(map);
    expectMap(source.alt(destination, test.type), map, kts_altTypeName(test.type).c_str());
  }
}

// The rotations of the spread-scaled kinds are the best among all angles.
TEST(Alignment2D, NoAngleFitsNoisyPointsBetter) {
  for (uint32_t seed = 0; seed < 20; ++seed) {
    const kge_Cluster2D a = randomPoints(7, seed);
    const kge_Cluster2D b = randomPoints(7, seed + 100);
    for (const kts_AltType type : {kts_RIGID, kts_RIGID_MIRROR}) {
      const kts_Float2DAlt fit = a.alt(b, type);
      const double reached = residual(a, b, fit);
      const float scale = b.spread() / a.spread();
      // A scaled rotation has the determinant scale * scale, negative when mirrored, so the root
      // of its absolute value is the scale. For these kinds it is the ratio of the spreads, which
      // need not be the least squares scale. The search below therefore keeps it fixed and varies
      // only the angle.
      EXPECT_NEAR(std::sqrt(std::fabs(fit.mat.det())), scale, 1e-4 * scale);
      for (int degree = 0; degree < 360; ++degree)
        for (const float side : {1.0f, -1.0f}) {
          // A plain rigid fit may not mirror, so a mirrored rival that happens to be closer proves
          // nothing against it.
          if (side < 0 && type == kts_RIGID) continue;
          const float c = scale * std::cos(float(degree) * 0.0174533f);
          const float s = scale * std::sin(float(degree) * 0.0174533f);
          const kts_Float2DMat matrix(c, -s * side, s, c * side);
          // For a given matrix the sum of squares is smallest when the centres meet, so the
          // translation needs no search of its own.
          const kts_Float2DAlt other(b.center() - matrix.map(a.center()), matrix);
          EXPECT_LE(reached, residual(a, b, other) * 1.0001) << seed << " " << degree;
        }
    }
  }
}

// Random steps are taken around the fit, within the family of maps that its kind allows. With the
// side fixed, the sum of squares is a convex function of the parameters, so a point that no small
// step improves is the best of that family.
TEST(Alignment2D, NoSmallChangeImprovesTheLeastSquaresKinds) {
  std::mt19937 random(5);
  std::normal_distribution<float> change(0, 0.01f);
  for (uint32_t seed = 0; seed < 20; ++seed) {
    const kge_Cluster2D a = randomPoints(9, seed);
    const kge_Cluster2D b = randomPoints(9, seed + 100);
    for (const kts_AltType type : {kts_LINEAR, kts_RIGID_L2, kts_RIGID_MIRROR_L2}) {
      const kts_Float2DAlt fit = a.alt(b, type);
      const double reached = residual(a, b, fit);
      for (int n = 0; n < 100; ++n) {
        kts_Float2DAlt other = fit;
        // A step must leave a scaled rotation a scaled rotation. Its second column is the first
        // one turned by 90 degrees and, if mirrored, negated: a change (along, across) of the
        // first becomes (-across, along) * side. The linear kind has no such tie and draws all
        // four entries freely.
        const float side = fit.mat.det() < 0 ? -1.0f : 1.0f;
        const float along = change(random);
        const float across = change(random);
        // Translations vary by about 1 and matrix entries by about 0.01, which at coordinates up
        // to 50 moves points by comparable amounts.
        other.vec += {100 * change(random), 100 * change(random)};
        other.mat.xx += along;
        other.mat.yx += across;
        other.mat.xy += type == kts_LINEAR ? change(random) : -across * side;
        other.mat.yy += type == kts_LINEAR ? change(random) : along * side;
        EXPECT_LE(reached, residual(a, b, other) * 1.0001) << kts_altTypeName(type).c_str();
      }
    }
  }
}

// With too few pairs to determine a kind, the fit falls back to what they do determine. One pair
// gives only the shift (4 - 1, 6 - 2) = (3, 4) with a unit matrix.
TEST(Alignment2D, FewPointsLeaveSimplerKinds) {
  kge_Cluster2D one;
  one.append({1, 2});
  kge_Cluster2D other;
  other.append({4, 6});
  for (const kts_AltType type : {kts_TRANS, kts_TRANS_SCALE, kts_RIGID, kts_LINEAR,
                                 kts_RIGID_MIRROR, kts_RIGID_L2, kts_RIGID_MIRROR_L2})
    expectMap(one.alt(other, type), {{3, 4}, {1, 0, 0, 1}}, "one point");
  // The step (1, 0) between the two points becomes (0, 2), a quarter turn with scale 2. It carries
  // (1, 2) to (-4, 2), so the shift to (4, 6) is (8, 4).
  one.append({2, 2});
  other.append({4, 8});
  for (const kts_AltType type : {kts_RIGID, kts_LINEAR, kts_RIGID_MIRROR})
    expectMap(one.alt(other, type), {{8, 4}, {0, -2, 2, 0}}, "two points");
  // Two pairs can be met equally well with and without mirroring. The tie must go to the
  // unmirrored map.
  for (uint32_t seed = 0; seed < 20; ++seed)
    EXPECT_GT(randomPoints(2, seed).alt(randomPoints(2, seed + 100), kts_RIGID_MIRROR).mat.det(),
              0);
  expectMap(one.alt(other, kts_IDENTITY), {{0, 0}, {1, 0, 0, 1}}, "identity");

  const kge_Cluster2D none;
  // Empty clusters give the identity even for a kind that is fatal in the plane once there are
  // points. Unequal sizes are fatal even for the identity, which needs no points.
  expectMap(none.alt(none, kts_TRANS_SCALE_XYZ), {{0, 0}, {1, 0, 0, 1}}, "no point");
  EXPECT_FATAL(none.alt(one, kts_IDENTITY));
  EXPECT_FATAL(one.alt(other, kts_TRANS_SCALE_XYZ));
  EXPECT_FATAL(one.alt(other, kts_AltType(0)));
}

// Compares positions and not matrices, with one tolerance for the whole map. The loop runs over
// wanted, so found must not be shorter.
void expectNear(const kge_Cluster3D& found, const kge_Cluster3D& wanted, const char* what) {
  for (int32_t i = 0; i < wanted.size(); ++i)
    EXPECT_LT((found[i] - wanted[i]).norm(), 0.1) << what << ", point " << i;
}

TEST(Alignment3D, FindsTheMapThatMadeTheDestination) {
  const kts_Float3DMat rotation = kts_Float3DMat().initRotation({0.5f, -1, 0.3f}) *= 1.5f;
  kts_Float3DMat axes;
  axes.m00 = 2;
  axes.m11 = 0.5f;
  axes.m22 = 3;
  const struct {
    kts_AltType type;
    kts_Float3DMat matrix;
  } cases[] = {
      {kts_TRANS, kts_Float3DMat::diagonal(1)},
      {kts_TRANS_SCALE, kts_Float3DMat::diagonal(0.3f)},
      {kts_RIGID, rotation},
      {kts_LINEAR, {1, 2, 0, 0, 1, 3, 1, 0, 1}},
      {kts_TRANS_SCALE_XYZ, axes},
  };
  const kge_Cluster3D source = randomPoints3D(10, 3);
  for (const auto& test : cases) {
    kge_Cluster3D destination = source;
    destination.transform(kts_Float3DAlt({5, 6, -7}, test.matrix));
    kge_Cluster3D moved = source;
    moved.transform(source.alt(destination, test.type));
    expectNear(moved, destination, kts_altTypeName(test.type).c_str());
  }
}

TEST(Alignment3D, FewPointsAndPlanesLeaveSimplerKinds) {
  kge_Cluster3D a;
  a.append({1, 0, 0});
  kge_Cluster3D b;
  b.append({3, 0, 5});
  EXPECT_TRUE(a.alt(b, kts_LINEAR) == kts_Float3DAlt({2, 0, 5}, kts_Float3DMat::diagonal(1)));
  a.append({3, 0, 0});
  // The pairs now run along x in a and along z in b. Two points leave a turn in space
  // undetermined, so the rigid kind gives the result of the scaling kind: spreads 1 and 2, hence
  // scale 2 and no rotation.
  b.append({3, 0, 9});
  EXPECT_TRUE(a.alt(b, kts_RIGID) == a.alt(b, kts_TRANS_SCALE));
  EXPECT_FLOAT_EQ(a.alt(b, kts_RIGID).mat.m00, 2);
  EXPECT_FATAL(a.alt(b, kts_RIGID_MIRROR));
  EXPECT_FATAL(a.alt(kge_Cluster3D(), kts_IDENTITY));

  // Points in one plane say nothing about the direction across it, so a linear fit has no unique
  // solution. The fit reports this on standard output and falls back to a simpler kind, here the
  // plain scale of 2 in all directions.
  kge_Cluster3D plane;
  plane.initGrid(0, 0, 4, 3, 2, 1, 1);
  kge_Cluster3D larger = plane;
  larger.scaleAroundCenter(2, {0, 0, 0});
  // Capturing has to start before the fit, or the message would escape the check.
  testing::internal::CaptureStdout();
  const kts_Float3DAlt fit = plane.alt(larger, kts_LINEAR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "no success\n");
  EXPECT_FLOAT_EQ(fit.mat.m22, 2);
  EXPECT_FLOAT_EQ(fit.mat.m01, 0);
}

}  // namespace
