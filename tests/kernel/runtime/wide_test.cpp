/*
 * Calls krt_wide with SSSE3 and AVX2 at every vector level the helper sets, and checks which of
 * them runs.
 */
#include "kernel/runtime/wide.h"

#include <gtest/gtest.h>

#include "support/vector_levels.h"

namespace {

TEST(Wide, TakesTheHighestNamedLevelThatIsAllowed) {
  // Indexed by the level allowed: between two named levels the lower one is taken.
  const krt_VectorLevel expected[] = {krt_BASE_LEVEL, krt_SSSE3, krt_SSSE3, krt_AVX2, krt_AVX2};
  atEveryVectorLevel([&] {
    const krt_VectorLevel taken =
        krt_wide<krt_SSSE3, krt_AVX2>([]<class L>(L) { return L::level; });
    EXPECT_EQ(taken, expected[krt_vectorLevel]);
  });
}

}  // namespace
