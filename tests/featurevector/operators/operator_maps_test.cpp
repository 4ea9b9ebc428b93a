/*
 * Checks the vector maps that exist as twins under the prefixes qop_ and qqc_. Each case is a text
 * that is read into an object, applied to a new vector and then in place, with results compared as
 * text. Where the twins differ, as with a slice beyond the end, the case names its prefix. Further
 * tests cover refusals, quantised bases and the type names that the twins keep.
 */
#include <gtest/gtest.h>

#include "featurevector/operators/element_maps.h"
#include "featurevector/operators/list_maps.h"
#include "featurevector/operators/projection_map.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "support/model_text.h"
#include "support/stream_forms.h"
#include "tensor/compact_mat.h"

namespace {

// The rows are not at right angles, so projecting onto them and back changes vectors within the
// plane. Into the sub space, (3, 4, 5) gives the plain dot products 3 and 7. The other direction
// takes 3 * (1, 0, 0) + 7 * (1, 1, 0) = (10, 7, 0) off the input and then adds the adjustment (1,
// 1, 1), which leaves (-6, -2, 6).
const std::string plane =
    "kts_FloatMat kts_FloatVecArr version = 1.00 size = 2 ("
    " kts_FloatVec size = 3 ( 1, 0, 0 ), kts_FloatVec size = 3 ( 1, 1, 0 ) )";
const std::string noAdjustment = " adj vec = kts_FloatVec size = 0 ( )";

// A name without a prefix stands for both twins.
std::vector<std::string> twinsOf(const std::string& text) {
  if (text[0] == 'q') return {text};
  return {"qop_" + text, "qqc_" + text};
}

// Pair averages with a negative offset use half the size: of five elements 1 pairs with 3 and 2
// with 4, and the 9 is left out. Phases are averaged on the circle: 2 and -3, which is 3.283, give
// 2.6416. An empty chain returns its input, while an empty parallel list returns nothing. The
// length of (0, 1e-31) is too small to divide by, so that vector stays.
TEST(OperatorMaps, GiveTheSameInPlace) {
  const struct {
    std::string text;
    std::initializer_list<float> in, out;
  } cases[] = {
      {"IdentityVecMap ", {1, 2}, {1, 2}},
      {"ScaleVecMap 1.00 factor = -2", {1, 2}, {-2, -4}},
      {"AddVecMap 1.00 vec = kts_FloatVec size = 2 ( 3, 5 )", {1, 2}, {4, 7}},
      {"AddVecMap 1.00 vec = kts_FloatVec size = 2 ( 3, 5 )", {}, {3, 5}},
      {"L2NormVecMap 1.00", {3, 4}, {0.6f, 0.8f}},
      {"L2NormVecMap 1.00", {0, 1e-31f}, {0, 1e-31f}},
      {"SubVecMap 1.00 offs = 1 size = 2", {1, 2, 3, 4}, {2, 3}},
      {"SubVecMap 1.00 offs = 1 size = -1", {1, 2, 3}, {2, 3}},
      {"SubVecMap 1.00 offs = 2 size = -1", {1, 2}, {}},
      {"qqc_SubVecMap 1.00 offs = 1 size = 10", {1, 2, 3}, {2, 3}},
      {"qqc_SubVecMap 1.00 offs = 5 size = -1", {1, 2, 3}, {}},
      {"qqc_SubVecMap 1.00 offs = -4 size = 2", {1, 2, 3}, {1, 2}},
      {"PairAvgVecMap 1.00 offs = -1", {1, 2, 3, 4, 9}, {2, 3}},
      {"PairAvgVecMap 1.00 offs = -1", {1}, {}},
      {"PairAvgVecMap 1.00 offs = 3", {1, 2, 3, 4}, {2.5f}},
      {"PairAvgVecMap 1.00 offs = 2", {1, 2, 3, 4, 5, 6, 7, 8}, {2, 3, 6, 7}},
      {"PairAvgVecMap 1.01 offs = 1 phs avg = true",
       {3, -3, 2, -3, 1, 2},
       {-3.1415927f, 2.6415927f, 1.5f}},
      {"qop_SquVecMap 1.00", {2, 3}, {1, 2, 4, 6, 3, 9}},
      {"qop_CubVecMap 1.00", {2, 3}, {1, 2, 4, 8, 12, 6, 18, 3, 9, 27}},
      {"qop_CubVecMap 1.00", {}, {1}},
      {"VecMapArrChnVecMap 1.00 end_of_list", {2, 3}, {2, 3}},
      {"VecMapArrChnVecMap 1.00 qop_ScaleVecMap 1.00 factor = 2 qop_SquVecMap 1.00"
       " qqc_SubVecMap 1.00 offs = 1 size = -1 end_of_list",
       {3},
       {6, 36}},
      {"VecMapPrlArrVecMap 1.00 end_of_list", {2, 3}, {}},
      {"VecMapPrlArrVecMap 1.00 vec map arr = kbs_ObjectArr size = 2"
       " qop_IdentityVecMap qop_SquVecMap 1.00",
       {2, 3},
       {2, 3, 1, 2, 4, 6, 3, 9}},
      {"PrjVecMap 1.01 sub space = " + plane + " into sub space = true" + noAdjustment,
       {3, 4, 5},
       {3, 7}},
      {"PrjVecMap 1.00 sub space = " + plane +
           " into sub space = false adj vec = kts_FloatVec size = 3 ( 1, 1, 1 ) sub space dim = -1",
       {3, 4, 5},
       {-6, -2, 6}},
  };
  for (const auto& each : cases) {
    for (const std::string& text : twinsOf(each.text)) {
      const kbs_ObjectRef ref = objectFrom(text);
      const auto& map = ref.as<kts_VectorMap>();
      kts_FloatVec vec = makeVec(each.in);
      EXPECT_EQ(textOf(map.map(vec)), textOf(makeVec(each.out))) << text;
      map.map(vec, vec);
      EXPECT_EQ(textOf(vec), textOf(makeVec(each.out))) << text;
    }
  }
}

// The number is the length of the input, whose values don't matter. The cubic map would need about
// 4.5 billion products for 3000 elements, more than 32 bits can count.
TEST(OperatorMaps, RefuseWhatDoesNotFit) {
  const std::pair<std::string, int32_t> cases[] = {
      {"qop_SubVecMap 1.00 offs = 2 size = 3", 4},
      {"qop_SubVecMap 1.00 offs = -1 size = 1", 4},
      {"qop_SubVecMap 1.00 offs = 2147483647 size = 2", 4},
      {"qop_PairAvgVecMap 1.00 offs = 0", 4},
      {"qop_PairAvgVecMap 1.00 offs = 2", 6},
      {"qop_CubVecMap 1.00", 3000},
      {"qop_VecMapArrChnVecMap 1.00 NULL end_of_list", 1},
      {"qop_VecMapPrlArrVecMap 1.00 kbs_IntObj 3 end_of_list", 1},
      {"qop_PrjVecMap 1.01 sub space = NULL into sub space = true" + noAdjustment, 3},
      {"qop_PrjVecMap 1.01 sub space = " + plane + " into sub space = true" + noAdjustment, 2},
      {"qop_PrjVecMap 1.01 sub space = " + plane + " into sub space = false" + noAdjustment, 4},
      {"qop_PrjVecMap 1.00 sub space = " + plane + " into sub space = true" + noAdjustment +
           " sub space dim = 3",
       3},
  };
  // Reading and mapping both happen inside the check, so either may refuse.
  for (const auto& each : cases)
    EXPECT_FATAL(objectFrom(each.first).as<kts_VectorMap>().map(kts_FloatVec(each.second)))
        << each.first;
}

TEST(OperatorMaps, ProjectOntoQuantisedRows) {
  qop_PrjVecMap projection;
  // The second round changes the sub space of a map already in use; a basis kept from the first
  // would give 8, not 12.
  for (float length : {2.0f, 3.0f}) {
    kts_CompactMat basis;
    basis.height = 1;
    basis.vecArr.appendEmpty().setClone(kts_CompactVec(makeVec({length, 0, -length}), 12));
    projection.subSpace.setClone(basis);
    const kts_FloatVec components = projection.map(makeVec({5, 9, 1}));
    ASSERT_EQ(components.size(), 1);
    // The row isn't brought to unit length: 5 * length - 1 * length. The tolerance allows for 12
    // bits.
    EXPECT_NEAR(components[0], 4 * length, 0.02);
  }
}

TEST(OperatorMaps, TwinsKeepTheirOwnIdentity) {
  kbs_ObjectArr maps;
  maps.appendEmpty().setClone(qop_SquVecMap());
  qop_VecMapArrChnVecMap chain;
  chain.copy(maps);
  EXPECT_EQ(written(chain),
            "qop_VecMapArrChnVecMap 1.00\nvec map arr = kbs_ObjectArr size = 1\n"
            "kbs_ObjectRef to qop_SquVecMap 1.00\n\n\n");
  // A chain takes maps of its own family only, whether they come as an array or as the other
  // chain.
  EXPECT_FATAL(qqc_VecMapArrChnVecMap().copy(maps));
  EXPECT_FATAL(qqc_VecMapArrChnVecMap().copy(chain));
  EXPECT_EQ(written(qqc_IdentityVecMap()), "qqc_IdentityVecMap ");
}

}  // namespace
