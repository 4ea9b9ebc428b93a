#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "kernel/basic/object_arr.h"
#include "kernel/basic/object_set.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "support/test_files.h"
#include "tensor/alt_type.h"
#include "tensor/float2d_alt.h"
#include "tensor/float_alt.h"
#include "tensor/normalizer.h"
#include "tensor/vector_map_arr.h"

namespace {

TEST(VectorMapArr, AppliesItsMapsInOrder) {
  kts_FloatAlt shift;
  shift.mat.initIdentity(2);
  shift.vec = makeVec({2, 4});
  kbs_ObjectArr maps;
  maps.appendEmpty().setClone(shift);
  maps.appendEmpty().setClone(kts_Normalizer());

  kts_VectorMapArr chain;
  EXPECT_EQ(textOf(chain.map(makeVec({1, 0}))), "kts_FloatVec size = 2 ( 1, 0 )");
  chain.copy(maps);
  EXPECT_TRUE(chain.map(makeVec({1, 0})).approxEqual(makeVec({0.6f, 0.8f})));
  kts_VectorMapArr back;
  back.readFromString(textOf(chain).c_str());
  EXPECT_TRUE(back.map(makeVec({1, 0})).approxEqual(makeVec({0.6f, 0.8f})));

  kbs_ObjectSet byId;  // reached by position, not by id
  byId.set(70, shift);
  chain.copy(byId);
  EXPECT_EQ(textOf(chain.map(makeVec({1, 0}))), "kts_FloatVec size = 2 ( 3, 4 )");
}

TEST(VectorMapArr, HoldsOnlyMaps) {
  kts_VectorMapArr chain;
  EXPECT_FATAL(chain.copy(makeVec({1})));
  kbs_ObjectArr others;
  others.appendEmpty().setClone(makeVec({1}));
  chain.copy(others);
  EXPECT_FATAL(chain.map(makeVec({1})));
  chain.mapArrRef.setClone(makeVec({1}));
  EXPECT_FATAL(chain.map(makeVec({1})));
}

TEST(VectorMapArr, EndsWhenItHoldsItselfThroughAFile) {
  const std::string name = testing::TempDir() + "chain_" + std::to_string(::getpid());
  writeFile(name,
            "kts_VectorMapArr 1.00 map arr ref = kbs_ObjectFList \"" + name + "\" end_of_list");
  kts_VectorMapArr chain;
  chain.readFromFile(name.c_str());
  EXPECT_FATAL(chain.map(makeVec({1})));
  std::filesystem::remove(name);
}

TEST(VectorMap, EqualityAsksOnlyForTheInterface) {
  const kts_VectorMapArr chain;
  const kts_VectorMap2DArr chain2D;
  EXPECT_TRUE(chain == static_cast<const kbs_Object&>(kts_Normalizer()));
  EXPECT_FALSE(chain == static_cast<const kbs_Object&>(chain2D));
  EXPECT_FALSE(chain2D == static_cast<const kbs_Object&>(kts_Float2DAlt()));
}

TEST(AltType, StandsAsItsWholeName) {
  ksm_MemOutStream out(ksm_TEXT);
  kts_writeAltType(out, kts_RIGID_L2);
  ksm_MemInStream in(out.data(), out.size(), ksm_TEXT);
  int32_t type = 0;
  kts_readAltType(in, type);
  EXPECT_EQ(type, 8);
  ksm_MemInStream cut(out.data(), out.size() - 1, ksm_TEXT);
  EXPECT_FATAL(kts_readAltType(cut, type));
  EXPECT_FATAL(kts_writeAltType(out, 0));
}

}  // namespace
