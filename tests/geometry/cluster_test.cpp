/*
 * Checks clusters of points in the plane and in space, and plane clusters that carry a radius for
 * each point: their measures, grids, moves, conversions and text forms. Expected values are mostly
 * small clusters written out by hand and compared as a whole. Within a test the steps often work
 * on one object, so a later number depends on the calls before it and the order must be kept.
 * Several calls pass the object itself as the source, which the methods have to allow.
 */
#include "geometry/ball_cluster2d.h"
#include "geometry/cluster3d.h"
#include "kernel/basic/object_ref.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

kge_Cluster2D cluster(std::initializer_list<kts_Float2DVec> points) {
  kge_Cluster2D result;
  for (const kts_Float2DVec& p : points) result.append(p);
  return result;
}

TEST(Cluster2D, MeasuresItsPoints) {
  const kge_Cluster2D none;
  EXPECT_EQ(none.center(), kts_Float2DVec());
  EXPECT_EQ(none.spread(), 0);
  EXPECT_EQ(none.boundingBox(), kts_FloatRect());
  const kge_Cluster2D points = cluster({{1, 2}, {5, 2}, {1, 10}, {5, 10}});
  EXPECT_EQ(points.center(), kts_Float2DVec(3, 6));
  // Each corner lies (2, 4) from the centre (3, 6), so the squared distance is 4 + 16 = 20
  // throughout.
  EXPECT_FLOAT_EQ(points.spread(), std::sqrt(20.0f));
  EXPECT_EQ(points.boundingBox(), kts_FloatRect(1, 2, 5, 10));
}

TEST(Cluster2D, GridsEndOnTheBox) {
  kge_Cluster2D grid;
  // Three columns over a width of 4 stand 2 apart, the first and last on the edges of the box. x
  // runs fastest.
  grid.initGrid(3, 2, kts_FloatRect(10, 20, 14, 26));
  EXPECT_TRUE(grid == cluster({{10, 20}, {12, 20}, {14, 20}, {10, 26}, {12, 26}, {14, 26}}));
  // A single column has no gap to divide the width by, and stands on the left edge.
  grid.initGrid(1, 2, kts_FloatRect(10, 20, 14, 26));
  EXPECT_TRUE(grid == cluster({{10, 20}, {10, 26}}));
  // The product of the counts is 10000000000, more than a 32-bit size can hold.
  EXPECT_FATAL(grid.initGrid(0, 0, 100000, 100000, 1));
  kge_Cluster3D spatial;
  // Start, counts and steps for each axis. The index is x + 2 * (y + 3 * z), so point 4 is column
  // 0 of row 2 at y = 2 + 2 * 20 = 42, and point 11 is the last of all.
  spatial.initGrid(1, 2, 3, 2, 3, 2, 10, 20, 30);
  ASSERT_EQ(spatial.size(), 12);
  EXPECT_EQ(spatial[1], kts_Float3DVec(11, 2, 3));
  EXPECT_EQ(spatial[4], kts_Float3DVec(1, 42, 3));
  EXPECT_EQ(spatial[11], kts_Float3DVec(11, 42, 33));
}

TEST(Cluster2D, MovesInPlace) {
  kge_Cluster2D points = cluster({{1, 0}, {3, 0}});
  // A quarter turn about (1, 0) takes (3, 0) to (1, 2).
  points.rotateAroundCenter(1.5707964f, {1, 0});
  EXPECT_NEAR(points[1].x, 1, 1e-6);
  EXPECT_NEAR(points[1].y, 2, 1e-6);
  const kge_Cluster2D before = points;
  const kts_FloatRect box(5, 10, 15, 50);
  points.normalize(points, box, 64, 32);
  points.denormalize(points, box, 64, 32);
  for (int32_t i = 0; i < 2; ++i) EXPECT_NEAR((points[i] - before[i]).norm(), 0, 1e-5);
  points += kts_Float2DVec(10, 20);
  EXPECT_NEAR((points[1] - before[1] - kts_Float2DVec(10, 20)).norm(), 0, 1e-5);
  // Appending a cluster to itself must double it once, although the source grows during the call.
  points.append(points);
  EXPECT_EQ(points.size(), 4);
  EXPECT_EQ(points[3], points[1]);
}

TEST(Clusters, ConvertBetweenPlaneAndSpace) {
  kge_Cluster3D spatial;
  spatial.append({1, 2, 3});
  EXPECT_TRUE(kge_Cluster2D(spatial) == cluster({{1, 2}}));
  spatial.copy(cluster({{4, 5}, {6, 7}}));
  EXPECT_EQ(spatial[1], kts_Float3DVec(6, 7, 0));
  kge_BallCluster2D balls;
  EXPECT_FATAL(balls.copy(spatial));
}

TEST(BallCluster2D, KeepsARadiusForEachPoint) {
  kge_BallCluster2D balls;
  balls.append({1, 1});
  balls.append({2, 2});
  balls.radius(0) = 1;
  balls.radius(1) = 2;
  kge_BallCluster2D all = balls;
  all.append(balls);
  // A plain cluster has no radii to give, so its point gets radius 0.
  all.append(cluster({{9, 9}}));
  ASSERT_EQ(all.radii().size(), 5);
  EXPECT_EQ(all.radii()[3], 2);
  EXPECT_EQ(all.radii()[4], 0);
  // The radius grows by the size of the scale, 2, and the mirroring must not make it negative: 2
  // becomes 4.
  all.transform(kts_Float2DAlt({0, 0}, {-2, 0, 0, 2}));  // mirrored
  EXPECT_EQ(all.radii()[3], 4);
  all.scaleAroundCenter(0.5f);
  EXPECT_EQ(all.radii()[3], 2);
  const kts_FloatRect box(0, 0, 10, 20);
  // A ball cannot become an ellipse, so the radius takes the mean of both factors: 2 * (2 + 4) / 2
  // = 6.
  all.normalize(all, box, 20, 80);  // twice as wide, four times as high
  EXPECT_EQ(all.radii()[3], 6);
  // The way back uses the mean of 1/2 and 1/4, which is 0.375. The radius becomes 2.25 and not 2
  // again: only the positions survive a round trip with unequal factors.
  all.denormalize(all, box, 20, 80);
  EXPECT_EQ(all.radii()[3], 6 * 0.375f);
  all.setPoint(0, balls, 1);
  EXPECT_EQ(all.radii()[0], 2);
  EXPECT_TRUE(*balls.clone() == balls);
  EXPECT_EQ(kbs_as<kge_BallCluster2D>(*balls.clone()).radii()[1], 2);
  // The points agree, but a cluster without radii is not equal to one with them.
  EXPECT_FALSE(balls == cluster({{1, 1}, {2, 2}}));
}

TEST(Clusters, HaveTheseStreamForms) {
  kge_Cluster2D flat;
  expectForm("kge_Cluster2D 1.00 size = 2\n( 10, 20 )\n( 30, 40.5 )\n", flat);
  kge_Cluster3D spatial;
  expectForm(
      "kge_Cluster3D kge_Object3D version = 1.00 \nversion nr. of kge_Cluster3D = 1.00 \n"
      "size = 1\n( 1, 2, 3 )\n",
      spatial);
  kge_BallCluster2D balls;
  expectForm(
      "kge_BallCluster2D 1.00 size = 1\n( 1, 2 )\nkge_BallCluster2D version = 1.00 \n"
      "radius arr = kts_FloatVec size = 1 ( 4 )\n",
      balls);
  kge_Cluster2DArr array;
  expectForm("kge_Cluster2DArr kge_Cluster2DArr version = 1.00 \nsize = 0 (  )", array);
  expectForm(
      "kge_Cluster2DArr kge_Cluster2DArr version = 1.00 \nsize = 2 ( "
      "kge_Cluster2D 1.00 size = 1\n( 1, 2 )\n, kge_Cluster2D 1.00 size = 0\n )",
      array);
  // A clone of the array starts empty, although two clusters were read into it just before.
  EXPECT_EQ(kbs_as<kge_Cluster2DArr>(*array.clone()).size(), 0);
}

TEST(Clusters, DistrustFiles) {
  kge_BallCluster2D balls;
  // The text gives one radius for two points. The radii must still match the points in number, or
  // later access by point index would run past their end.
  readFrom(
      "kge_BallCluster2D 1.00 size = 2 ( 1, 2 ) ( 3, 4 ) kge_BallCluster2D version = 1.00 "
      "radius arr = kts_FloatVec size = 1 ( 4 )",
      balls);
  EXPECT_EQ(balls.radii().size(), 2);
  EXPECT_EQ(balls.radii()[0], 4);
  kge_Cluster2D flat;
  // The text holds far fewer points than it claims.
  EXPECT_FATAL(readFrom("kge_Cluster2D 1.00 size = 2000000000 ( 1, 2 )", flat));
  EXPECT_FATAL(readFrom("kge_Cluster2D 1.00 size = -1", flat));
  EXPECT_FATAL(readFrom("kge_Cluster2D 1.01 size = 0", flat));
}

}  // namespace
