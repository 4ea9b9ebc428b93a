/*
 * Checks vector maps, scalar maps, score normers, relators and the image projector against small
 * results worked out by hand. Most objects are built from model text: the helpers write fragments,
 * objectFrom reads the joined text, and the test calls the object through its base class. Vector
 * maps run twice, once into a new vector and once onto their own input. Input that doesn't fit
 * must end in a fatal error.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "cue/float_cue.h"
#include "featurevector/maps/image_projector.h"
#include "featurevector/maps/score_relators.h"
#include "featurevector/maps/sim_normers.h"
#include "support/expect_fatal.h"
#include "support/make_graph.h"
#include "support/model_text.h"
#include "support/stream_forms.h"
#include "tensor/scalar_map.h"
#include "tensor/vector_map.h"

namespace {

using Values = std::vector<float>;

kts_FloatVec vecOf(const Values& values) {
  kts_FloatVec vec;
  for (const float value : values) vec.append(value);
  return vec;
}

// A wrong size ends this function only, before the loop could index past the shorter list; the
// calling test goes on.
void expectValues(const kbs_FloatArr& found, const Values& expected) {
  ASSERT_EQ(found.size(), int32_t(expected.size()));
  for (int32_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], expected[size_t(i)], 2e-3) << i;
}

// The space at the end keeps the next token apart when fragments are joined. The other helpers
// rely on it.
std::string vec(const Values& values) { return written(vecOf(values)) + " "; }
// Each element is read and written again as an object, so the array has the form that the library
// itself writes.
std::string arrOf(const std::vector<std::string>& elements) {
  kbs_ObjectArr array;
  for (const std::string& text : elements) array.appendEmpty() = objectFrom(text);
  return written(array) + " ";
}

const std::string identity = "qfs_IdentityMap 1.00 ";
const std::string dot = "kst_IdentityKernel 1.00 ";
std::string axes() {
  return "kts_FloatVecArr version = 1.00 size = 2 ( " + vec({1, 0}) + ", " + vec({0, 1}) + ") ";
}
// A map that adds the offset to its input.
std::string plus(const Values& offset) { return "qfs_TransVecMap 1.00 vec = " + vec(offset); }
// A scalar map that gives the dot product with the direction: (1, 2) on (3, 4) gives 11.
std::string along(const Values& direction) {
  return "qfs_KernelScalarMap 1.00 kernel = " + dot + "vec = " + vec(direction);
}

// The basis has two elements, the vector (1, 0) and a map, and a weight list must be empty or have
// two entries. With weights 2 and 9, (3, 4) becomes (6, 0): the 9 leaves no trace. With bijective
// the rest of the input is kept, which gives (6, 4). With complementary only that rest remains,
// (0, 4), whatever bijective says. The offset is added at the end.
std::string ldp(const std::string& weights, const char* complementary, const Values& offset,
                const char* bijective) {
  return "qfs_LdpMap 1.03 vec arr = " + arrOf({vec({1, 0}), identity}) +
         "diag arr = kbs_FloatArr " + weights + " complementary = " + complementary +
         " vec = " + vec(offset) + "bijective = " + bijective;
}

// Two experts, both the identity, weighted by the dot products with the axes over the sum of all
// weights. For (3, 1) these are 3 / 4 and 1 / 4, and without additive the weighted results stand
// in a row. With the fixed map and a bypass of 2 the weights sum to 3 + 1 + 2 + 2 = 8. The experts
// give (12, 4), the fixed map 2 * (7, 9) and the input itself 2 * (3, 1), together (32, 24) / 8 =
// (4, 3).
std::string mixture(const char* flags, const std::string& fixed, const char* bypass) {
  return "qfs_KernelMap 1.00 vec arr = kts_FloatVecArr " + axes() + "kernel arr = " + arrOf({dot}) +
         "map arr = " + arrOf({identity, identity}) + flags +
         " main pre map = NULL weight pre map = NULL fixed map = " + fixed +
         " fixed weight = 2 bypass weight = " + bypass;
}

// In the blend, the weight is 0.125 * (1 + 1) = 0.25 and the main input (1, 6). Q makes it (9, 6)
// and R leaves it, so 0.25 * 9 + 0.75 * 1 = 3 comes first. The parts of a split may overlap, and a
// block whose map is NULL is dropped. Polar angles are measured from the later axis, as atan2(3,
// -4) = pi - asin(0.6) shows, and the length comes last.
TEST(FeatureMaps, MapVectorsAlsoInPlace) {
  const std::string none = "size = 0 ( )", doubled = "size = 2 ( 2, 9 )";
  // The angle of the 3-4-5 triangle, which all polar cases use.
  const float angle = std::asin(0.6f);
  const struct {
    const char* name;
    std::string text;
    Values in, out;
  } cases[] = {
      {"projector",
       "qfs_Projector 1.00 alt = kts_FloatMat kts_FloatVecArr version = 1.00 size = 1 ( " +
           vec({0.6f, 0.8f}) + ")",
       {5, 0},
       {1.8f, 2.4f}},
      {"weighted projection", ldp(doubled, "false", {}, "false"), {3, 4}, {6, 0}},
      {"complement comes first", ldp(none, "true", {}, "true"), {3, 4}, {0, 4}},
      {"bijective", ldp(doubled, "false", {}, "true"), {3, 4}, {6, 4}},
      {"offset", ldp(none, "false", {1, 1}, "false"), {3, 4}, {4, 1}},
      {"oldest projection",
       "qfs_LdpMap 1.00 vec arr = kts_FloatVecArr " + axes() + "diag arr = kbs_FloatArr " +
           doubled + " complementary = false",
       {3, 4},
       {6, 36}},
      {"quantised basis",
       "qfs_LdpMap 1.02 vec arr = " +
           arrOf({"kts_CompactVec 1.00 size = 2 bits = 8 bwd factor = 0.00390625 data arr = "
                  "kbs_ShortArr size = 1 ( 256 )"}) +
           "diag arr = kbs_FloatArr " + none + " complementary = false vec = " + vec({}),
       {3, 4},
       {0, 4}},
      {"experts in a row",
       mixture("spheric = false additive = false", "NULL", "0"),
       {3, 1},
       {2.25f, 0.75f, 0.75f, 0.25f}},
      {"experts, fixed map and bypass",
       mixture("spheric = false additive = true", plus({4, 8}), "2"),
       {3, 1},
       {4, 3}},
      {"spheric", mixture("spheric = true additive = true", "NULL", "0"), {3, 4}, {0.6f, 0.8f}},
      {"no weight", mixture("spheric = false additive = true", "NULL", "0"), {-3, 1}, {0, 0}},
      {"blend",
       "qfs_BiMap 1.00 scalar map = " + along({0.125f, 0}) + "map Q = " + plus({8, 0}) +
           "map R = " + identity + "weight pre map = " + plus({1, 0}) +
           "main pre map = " + plus({0, 5}),
       {1, 1},
       {3, 6}},
      {"split",
       "qfs_SplitMap 1.00 offs 1 = 0 size 1 = 2 offs 2 = 1 size 2 = 2 map 1 = " + identity +
           "map 2 = " + plus({0, 10}),
       {1, 2, 3},
       {1, 2, 2, 13}},
      {"blocks",
       "qfs_LocalMapArr 1.00 size arr = kbs_IntArr size = 2 ( 1, 2 ) map arr = " +
           arrOf({"NULL", identity}),
       {1, 2, 3},
       {2, 3}},
      {"slice to the end", "qfs_SubVecMap 1.00 offset = 1 size = -1", {1, 2, 3}, {2, 3}},
      {"polar", "qfs_PolarMap 1.00 to polar = true", {-3, 4}, {-angle, 5}},
      {"polar, reflected", "qfs_PolarMap 1.00 to polar = true", {3, -4}, {3.14159f - angle, 5}},
      {"polar with a zero", "qfs_PolarMap 1.00 to polar = true", {0, 3, 4}, {0, angle, 5}},
      {"Cartesian", "qfs_PolarMap 1.00 to polar = false", {0, 3.14159f - angle, 5}, {0, 3, -4}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const kbs_ObjectRef map = objectFrom(c.text);
    kts_FloatVec x = vecOf(c.in);
    expectValues(map.as<kts_VectorMap>().map(x), c.out);
    // Input and output are one vector here, so a map that overwrites values it still has to read
    // would fail. Some cases also change the size, such as the split from 3 to 4.
    map.as<kts_VectorMap>().map(x, x);
    expectValues(x, c.out);
  }
}

// Every input has two elements. The offset 2147483647 plus size 2 overflows 32 bits, so a bounds
// check on the plain sum would let it pass.
TEST(FeatureMaps, RefuseWhatDoesNotFit) {
  for (const std::string& text : std::vector<std::string>{
           ldp("size = 1 ( 2 )", "false", {}, "false"),
           "qfs_Projector 1.00 alt = kts_FloatMat kts_FloatVecArr version = 1.00 size = 1 ( " +
               vec({1, 2, 3}) + ")",
           "qfs_SubVecMap 1.00 offset = 3 size = -1",
           "qfs_SplitMap 1.00 offs 1 = 2147483647 size 1 = 2 offs 2 = 0 size 2 = 0 map 1 = NULL "
           "map 2 = NULL",
           "qfs_LocalMapArr 1.00 size arr = kbs_IntArr size = 1 ( 1 ) map arr = " +
               arrOf({identity}),
           "qfs_LocalMapArr 1.00 size arr = kbs_IntArr size = 2 ( 1, 1 ) map arr = " +
               arrOf({identity}),
       }) {
    // The object is built outside the fatal check, so it is the mapping that has to refuse and not
    // the reading.
    const kbs_ObjectRef map = objectFrom(text);
    EXPECT_FATAL(map.as<kts_VectorMap>().map(vecOf({3, 4}))) << text;
  }
}

// A cascade whose thresholds are all passed gives the last score less its threshold, 0.6 - 0.4 =
// 0.2, and a negative number otherwise. The point (0, 1) fails at the first stage, though its
// second score would pass. The table spreads projections from -1 to 1 around (tx, ty) over its
// cells: (1, 0) falls on column 2 of row 0, 64 / 256 = 0.25. The 9 is held at the last row, and
// NAN counts as column 0.
TEST(FeatureMaps, MapVectorsToNumbers) {
  const std::string cascade =
      "qfs_CascadeMap 1.00 map arr = " + arrOf({along({1, 0}), along({0, 1})}) +
      "thr arr = kbs_FloatArr size = 2 ( 0.2, 0.4 )";
  const std::string table =
      "qfs_Hist2DScalarMap 1.00 vx = " + vec({1, 0}) + "vy = " + vec({0, 1}) +
      "tx = 0 ty = 1 conf image = kim_ByteImage kim_ByteImage version = 1.01 compression type = "
      "kim_4x4_PATCH width = 3 height = 2 16 32 64 96 128 192";
  const struct {
    std::string text;
    Values in;
    float out;
  } cases[] = {
      {along({1, 2}), {3, 4}, 11}, {cascade, {0.8f, 0.6f}, 0.2f}, {cascade, {0.8f, 0.3f}, -0.85f},
      {cascade, {0, 1}, -1},       {table, {1, 0}, 0.25f},        {table, {0, 9}, 0.5f},
      {table, {NAN, 0}, 0.0625f},
  };
  for (const auto& c : cases)
    EXPECT_NEAR(objectFrom(c.text).as<kts_ScalarMap>().map(vecOf(c.in)), c.out, 1e-6) << c.text;

  // The nearest cell counts: (1.6, 0.6) lies in the last one, and the tie (0.5, 0.5) in the first.
  EXPECT_EQ(objectFrom(table).as<kts_ScalarMap>().map(vecOf({0.6f, 1.2f})), 192 / 256.0f);
  EXPECT_EQ(objectFrom(table).as<kts_ScalarMap>().map(vecOf({-0.5f, 1})), 16 / 256.0f);
}

// The average normer gives (s - mean + 1) / 2: for 0.6 and 1 the mean is 0.8, hence 0.4 and 0.6.
// The quartile one does the same with the best 0.8 of four scores, and leaves three as they are.
// The others divide by the mean magnitude, the root mean square or the deviation, without
// shifting. The 36 equal scores must stay, although rounding may leave them a tiny deviation. The
// window normer rescales scores from 2 up to, but not including, 4 to the range 0 to 1, normalises
// these alone and scales them back.
TEST(SimNormers, ShiftAndScaleScores) {
  const std::string average = "qfs_AvgSimNormer 1.00 ";
  const struct {
    std::string text;
    Values in, out;
  } cases[] = {
      {"qfs_DummySimNormer 1.00", {3}, {3}},
      {average, {0.6f, 1}, {0.4f, 0.6f}},
      {"qfs_MaxQSimNormer 1.00", {0, 0.2f, 0.8f, 0.4f}, {0.1f, 0.2f, 0.5f, 0.3f}},
      {"qfs_MaxQSimNormer 1.00", {1, 2, 3}, {1, 2, 3}},
      {"qfs_L1SimNormer 1.00 factor = 1", {-1, 3}, {-0.5f, 1.5f}},
      {"qfs_L1SimNormer 1.00 factor = 1", {0, 0}, {0, 0}},
      {"qfs_L2SimNormer 1.00 factor = 1", {1, 7}, {0.2f, 1.4f}},
      {"qfs_StdDevSimNormer 1.00 factor = 1", {2, 6}, {1, 3}},
      {"qfs_StdDevSimNormer 1.00 factor = 1", {2, 2}, {2, 2}},
      {"qfs_StdDevSimNormer 1.00 factor = 1", Values(36, 0.99f), Values(36, 0.99f)},
      {"qfs_SimNormerArr 1.00 arr = " + arrOf({average, "qfs_L1SimNormer 1.00 factor = 5"}),
       {0.6f, 1},
       {4, 6}},
      {"qfs_WindowSimNormer 1.00 min sim = 2 max sim = 4 sim normer = " + average,
       {4, 2, 1, 3},
       {4, 2.75f, 1, 3.25f}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const kbs_ObjectRef normer = objectFrom(c.text);
    kts_FloatVec scores = vecOf(c.in), none;
    normer.as<qfs_SimNormer>().normalize(scores);
    expectValues(scores, c.out);
    // An empty list has no mean and must stay empty.
    normer.as<qfs_SimNormer>().normalize(none);
    EXPECT_EQ(none.size(), 0);
  }
}

TEST(ScoreRelators, MapAndNormaliseSimilarities) {
  kvc_FloatCue a, b;
  a.vec = vecOf({1, 1});
  b.vec = vecOf({0.5f, 0.25f});
  qfs_ScalarMapRelator relator;
  EXPECT_EQ(relator.relate(a, b), 0.75f);
  // The map sees the products of the elements, (0.5, 0.25), and gives -0.5. The score is (1 - 0.5)
  // / 2 = 0.25.
  relator.scalarMap = objectFrom(along({0, -2}));
  EXPECT_EQ(relator.relate(a, b), 0.25f);

  kbs_ObjectArr cues;
  cues.appendEmpty().setClone(a);
  cues.appendEmpty().setClone(b);
  qfs_RelatorSimNormerArrRelator many;
  kbs_FloatArr scores;
  many.relateArr(a, cues, scores);
  expectValues(scores, {a.similarity(a), a.similarity(b)});
  // The clone is taken after the scalar map was set. The scores are then -0.5 and 0.25 with mean
  // -0.125, which the normer turns into 0.3125 and 0.6875.
  many.relator.setClone(relator);
  many.simNormer = objectFrom("qfs_AvgSimNormer 1.00");
  // The scores of the first call are still in the array and must be replaced, not added to.
  many.relateArr(a, cues, scores);
  expectValues(scores, {0.3125f, 0.6875f});
}

TEST(ImageProjector, SeesTheSamePatchWhereverTheFaceLies) {
  // A bright square whose corners are the landmarks.
  kim_ByteImage image(64, 64);
  image.fill(10);
  for (int32_t y = 30; y < 46; ++y) std::fill_n(image.row(y) + 20, 16, 200);
  qfs_ImageProjector projector;
  projector.width = projector.height = 8;
  // Four patch pixels span the 16 image pixels of the square. Its corner at 1.5 lies between two
  // pixels, so no sample falls on an edge.
  projector.graph = makeGraph({{0, 1.5f, 1.5f}, {1, 5.5f, 1.5f}, {2, 1.5f, 5.5f}});
  for (const bool bends : {true, false}) {
    projector.normalizeLandmarks = bends;
    kts_FloatVec pixels;
    projector.project(image, makeGraph({{0, 20, 30}, {1, 36, 30}, {2, 20, 46}}), pixels);
    ASSERT_EQ(pixels.size(), 64);
    for (int32_t i = 0; i < 64; ++i) {
      const bool inside = i % 8 >= 2 && i % 8 < 6 && i / 8 >= 2 && i / 8 < 6;
      // 16 pixels lie inside and 48 outside. The values 3 and -1 have mean zero, and their squares
      // sum to 16 * 9 + 48 = 192, so the vector has length one.
      EXPECT_NEAR(pixels[i], (inside ? 3 : -1) / std::sqrt(192.0), 2e-3) << i;
    }
  }
}

}  // namespace
