/*
 * Checks warps that join an affine fit to a sum of radial kernels so that each source point lands
 * on its destination. Most tests build a map with warp and look at the nodes with expectNodesMet;
 * others compare two ways of mapping the same points, or compare results with stored fingerprints.
 * The setters only change the settings, and the map brings its coefficients up to date by the next
 * mapping, so calling init first is optional.
 */
#include <cstring>
#include <random>
#include <vector>

#include "geometry/rbf_map2d.h"
#include "geometry/rbf_map3d.h"
#include "kernel/runtime/messages.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"
#include "support/stream_forms.h"
#include "support/vector_levels.h"

namespace {

// Serves clusters of the plane and of space alike. The coordinates are drawn in separate
// statements, which fixes their order.
template <class Cluster>
Cluster randomPoints(int32_t count, uint32_t seed) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<float> coordinate(0, 128);
  Cluster points;
  for (int32_t i = 0; i < count; ++i) {
    typename Cluster::Element p;
    p.x = coordinate(random);
    p.y = coordinate(random);
    // Decided at compile time: an element without a z skips the draw and the code that names p.z.
    if constexpr (requires { p.z; }) p.z = coordinate(random);
    points.append(p);
  }
  return points;
}

// Source and destination come from different seeds, so nothing but the kernels can bring all nodes
// into place. Both have the same number of points, which init insists on.
template <class Map>
Map warp(int32_t points, int32_t type) {
  using Cluster = std::decay_t<decltype(Map().srcCluster())>;
  Map map;
  map.setType(type);
  map.setSigma(60);
  map.setSrcCluster(randomPoints<Cluster>(points, 1), true);
  map.setDstCluster(randomPoints<Cluster>(points, 2), true);
  return map;
}

template <class Map>
void expectNodesMet(const Map& map) {
  for (int32_t i = 0; i < map.srcCluster().size(); ++i) {
    auto p = map.srcCluster()[i];
    // Input and output are the same object, so this also checks that a map reads its input before
    // writing.
    map.map(p, p);
    EXPECT_LT((p - map.dstCluster()[i]).norm(), 0.05) << kge_rbfTypeName(map.type()).c_str();
  }
}

// The local kernels read their matrix by the later point's width and so miss the points.
TEST(RBFMap, CarriesEachSourcePointOntoItsDestination) {
  for (const int32_t type :
       {kge_RBF_LINEAR, kge_RBF_THIN_PLATE_SPLINE, kge_RBF_GAUSSIAN, kge_RBF_GAUSSIAN_AUTO,
        kge_RBF_TRANS_FUNC, kge_RBF_ONE_SIDE_CUBIC_SPLINE, kge_RBF_HAIRY_AUTO}) {
    expectNodesMet(warp<kge_RBFMap2D>(10, type));
    expectNodesMet(warp<kge_RBFMap3D>(10, type));
  }
}

TEST(RBFMap, IsAffineWithFewPointsOrWithoutAKernel) {
  // Two pairs are too few for a kernel part, and the identity type has none. Both maps must then
  // give exactly what their affine fit gives.
  for (const auto& map :
       {warp<kge_RBFMap2D>(2, kge_RBF_LINEAR), warp<kge_RBFMap2D>(9, kge_RBF_IDENTITY)}) {
    kts_Float2DVec out;
    map.map({5, 6}, out);
    EXPECT_EQ(out, map.alt().map({5, 6}));
  }
}

TEST(RBFMap, MovesAClusterInPlaceAsIntoAnother) {
  const kge_RBFMap2D map = warp<kge_RBFMap2D>(20, kge_RBF_LINEAR);
  kge_Cluster2D points = randomPoints<kge_Cluster2D>(30, 7);
  kge_Cluster2D mapped;
  // The separate result is computed first, because the transform below overwrites the points it
  // starts from.
  map.mapCluster(points, mapped);
  points.transform(map);
  ASSERT_EQ(mapped.size(), 30);
  for (int32_t i = 0; i < 30; ++i) {
    EXPECT_EQ(points[i].x, mapped[i].x);
    EXPECT_EQ(points[i].y, mapped[i].y);
  }
}

TEST(RBFMap, MapsRowsToTheSameBitsAsPoints) {
  atEveryVectorLevel([] {
    // The widths lie on both sides of 64 and include an empty row. The node counts take in a map
    // that is only affine, a small one and one with more than 64 nodes.
    for (const int32_t type : {kge_RBF_IDENTITY, kge_RBF_LINEAR, kge_RBF_THIN_PLATE_SPLINE})
      for (const int32_t nodes : {2, 5, 68})
        for (const int32_t width : {0, 1, 63, 64, 65, 200}) {
          const kge_RBFMap2D map = warp<kge_RBFMap2D>(nodes, type);
          // The row has one element more than is mapped. It keeps its -1 unless mapRow writes past
          // the width, and at width 0 it is the whole row.
          std::vector<kts_Float2DVec> row(size_t(width) + 1, kts_Float2DVec(-1, -1));
          map.mapRow(17, width, row.data());
          for (int32_t x = 0; x < width; ++x) {
            kts_Float2DVec p;
            map.map({float(x), 17}, p);
            // Comparing bytes is stricter than ==, which takes 0 and -0 for equal.
            ASSERT_EQ(std::memcmp(&row[size_t(x)], &p, sizeof p), 0)
                << type << " " << nodes << " " << x;
          }
          EXPECT_EQ(row.back().x, -1);
        }
  });
}

// Points that need no random numbers.
kge_Cluster2D scattered(int32_t step) {
  // Multiplying by an odd number modulo 128 repeats only after 128 steps, so the 68 whole parts of
  // x all differ, as do those of y. Only x depends on step: for i = 5 it is 57 with step 5 and 57
  // + 0.3 * 5 = 58.5 with step 9. Two clusters from here are thus close to each other.
  kge_Cluster2D points;
  for (int32_t i = 0; i < 68; ++i)
    points.append(
        {float(i * 37 % 128) + 0.3f * float(i % step), float(i * 53 % 128) - 0.1f * float(i % 7)});
  return points;
}

TEST(Fingerprints, FitsAndWarps) {
  atEveryVectorLevel([] {
    const kge_Cluster2D source = scattered(5);
    const kge_Cluster2D destination = scattered(9);
    std::vector<float> fits;
    for (const int32_t type : {2, 3, 4, 5, 7, 8, 9}) {
      const kts_Float2DAlt alt = source.alt(destination, kts_AltType(type));
      // Six numbers for each kind, in a fixed order, since the fingerprint depends on it.
      for (const float v : {alt.mat.xx, alt.mat.xy, alt.mat.yx, alt.mat.yy, alt.vec.x, alt.vec.y})
        fits.push_back(v);
    }
    expectBits("geometry fits of the plane", fits.data(), int64_t(fits.size()));

    kge_RBFMap2D map;
    map.setAltType(kts_RIGID_MIRROR);
    map.setSrcCluster(source, true);
    map.setDstCluster(destination, true);
    std::vector<float> positions;
    std::vector<kts_Float2DVec> row(128);
    // Every sixteenth row gives 8 rows of 128 points, 2048 numbers in all.
    for (int32_t y = 0; y < 128; y += 16) {
      map.mapRow(y, 128, row.data());
      for (const kts_Float2DVec& p : row) positions.insert(positions.end(), {p.x, p.y});
    }
    expectBits("geometry warped rows", positions.data(), int64_t(positions.size()));
  });
}

// All kernels meet the nodes. What lies between them tells one from another.
TEST(Fingerprints, WarpsBetweenTheNodes) {
  atEveryVectorLevel([] {
    kge_Cluster2D source;
    kge_Cluster2D destination;
    for (const kts_Float2DVec& p : {kts_Float2DVec(0, 0), {50, 5}, {95, 0}, {10, 60}, {60, 70}}) {
      source.append(p);
      // A quadratic bend, which no affine map can follow, so the kernels have something left to
      // do. (60, 70) goes to (60 + 9.8, 70 - 3.6) = (69.8, 66.4).
      destination.append({p.x + 0.002f * p.y * p.y, p.y - 0.001f * p.x * p.x});
    }
    std::vector<double> positions;
    // Runs through the types by their numeric values, so a type placed between these two joins the
    // fingerprint and changes it.
    for (int32_t type = kge_RBF_IDENTITY; type <= kge_RBF_HAIRY_AUTO_LOCAL; ++type) {
      kge_RBFMap2D map;
      map.setType(type);
      map.setSigma(80);
      map.setSrcCluster(source, true);
      map.setDstCluster(destination, true);
      for (const kts_Float2DVec& p : {kts_Float2DVec(30, 30), {70, 40}}) {
        const kts_Float2DVec moved = map.mapVec(p);
        positions.insert(positions.end(), {moved.x, moved.y});
      }
    }
    // Compared within a tolerance and not bit by bit, unlike the fingerprints above.
    expectNear("geometry warps between the nodes", positions, 1e-4);
  });
}

// After each change the nodes must be met again without a call of init. A coefficient left from
// earlier settings would show here as a missed node.
TEST(RBFMap, FollowsItsSettings) {
  kge_RBFMap2D map = warp<kge_RBFMap2D>(6, kge_RBF_LINEAR);
  map.init();
  const kge_Cluster2D other = randomPoints<kge_Cluster2D>(6, 9);
  map.setDstCluster(other, false);
  expectNodesMet(map);
  // A copy must work by itself, and it stays as it was when the original gets another fit.
  const kge_RBFMap2D copied = map;
  expectNodesMet(copied);
  EXPECT_TRUE(copied == map);
  map.setAltType(kts_RIGID);
  EXPECT_FALSE(copied == map);
  expectNodesMet(map);
  map.setType(kge_RBF_TRANS_FUNC);
  expectNodesMet(map);
  map.setSigma(90);
  expectNodesMet(map);
  kge_RBFMap2D wider = map;
  wider.setSigma(91);
  EXPECT_FALSE(wider == map);
  // The setter accepts seven destinations for six sources, since the clusters are set one after
  // the other. Only init finds the mismatch.
  map.setDstCluster(randomPoints<kge_Cluster2D>(7, 9), false);
  EXPECT_FATAL(map.init());
  EXPECT_FATAL(warp<kge_RBFMap2D>(6, 12).init());
}

TEST(RBFMap, WarnsOfPointsThatCoincide) {
  // The handler is a plain function pointer, so the lambda cannot capture. A static string is
  // within its reach without that, but has to be cleared for repeated runs.
  static std::string warnings;
  warnings.clear();
  krt_warningHandler = [](const char* text) { warnings += text; };
  kge_RBFMap2D map = warp<kge_RBFMap2D>(5, kge_RBF_LINEAR);
  kge_Cluster2D source = map.srcCluster();
  // Two equal source points give the matrix two equal rows, so it has no inverse. The warning
  // comes twice because x and y have coefficients of their own.
  source[3] = source[1];
  map.setSrcCluster(source, true);
  map.init();
  krt_warningHandler = nullptr;
  EXPECT_EQ(warnings,
            "init: matrix inversion failed for xCoeffs.\n"
            "init: matrix inversion failed for yCoeffs.\n");
}

TEST(RBFMap, HasThisStreamForm) {
  kge_RBFMap2D map;
  expectForm(
      "kge_RBFMap2D kge_RBFMap2D version = 1.01 \n"
      "src cluster = kge_Cluster2D 1.00 size = 1\n( 1, 2 )\n\n"
      "dst cluster = kge_Cluster2D 1.00 size = 1\n( 3, 5 )\n\n"
      "type = kge_RBF_THIN_PLATE_SPLINE\nalt type = kts_RIGID\nsigma = 2.5\n",
      map);
  kts_Float2DVec p;
  // A single pair leaves only its shift (3 - 1, 5 - 2) = (2, 3), whatever kernel and fit were
  // read.
  map.map({10, 10}, p);
  EXPECT_EQ(p, kts_Float2DVec(12, 13));
  EXPECT_FATAL(readFrom("kge_RBFMap2D kge_RBFMap2D version = 1.02", map));
}

}  // namespace
