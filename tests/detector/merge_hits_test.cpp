/*
 * Checks how a group of overlapping hits becomes one face: a mean weighted by activity, taken over
 * the hits that agree with the strongest. The helper passes windows of 20 by 10 through grouping
 * and merging together.
 */
#include "detector/merge_hits.h"

#include "support/expect_fatal.h"

namespace {

constexpr qde_MergeParam tolerant = {0.3f, 30, 1, 0.5f};

qde_DetInfoArr merged(const qde_MergeParam& param, std::initializer_list<qde_DetInfo> list,
                      int32_t minHits = 1) {
  qde_DetInfoArr hits, out;
  for (const qde_DetInfo& hit : list) hits.append(hit);
  qde_mergeHits(param, 20, 10, hits, minHits, out);
  return out;
}

TEST(MergeHits, WeighsByActivityAndAveragesRollsAcross180Degrees) {
  // The weights are 0.75 and 0.25. The centres 20 and 24 give 21, the scales 2 and 1 average as
  // logarithms to 2^0.75, and -157 counts as 203 degrees, so the roll is 182, that is -178.
  const qde_DetInfo face = merged(
      tolerant, {{{0, 0, 2}, 15000, 8, 0, 175, 2, 1}, {{14, 5, 1}, 5000, 0, 40, -157, 1, 3}})[0];
  const float scale = std::pow(2.0f, 0.75f);
  EXPECT_NEAR(face.uls.z, scale, 1e-5);
  EXPECT_NEAR(face.uls.x, 21 - 10 * scale, 1e-4);
  EXPECT_NEAR(face.uls.y, 10 - 5 * scale, 1e-4);
  EXPECT_NEAR(face.tilt, 6, 1e-4);
  EXPECT_NEAR(face.pan, 10, 1e-4);
  EXPECT_NEAR(face.roll, -178, 1e-4);
  EXPECT_NEAR(face.act, std::tanh(1), 1e-6);
  EXPECT_EQ(std::pair(face.gdx, face.hit), std::pair(1, 4));
}

TEST(MergeHits, LeavesOutliersOutOfTheMeanButCountsThemForTheGroup) {
  const qde_DetInfo strongest({0, 0, 1}, 9, 0, 0, 0, 0, 1);
  // Each differs in one respect only: the roll, the scale about the same centre, or the position.
  const qde_DetInfo outliers[] = {{{0, 0, 1}, 1, 0, 0, 31, 0, 1},
                                  {{-20, -10, 3}, 1, 0, 0, 0, 0, 1},
                                  {{11, 0, 1}, 1, 0, 0, 0, 0, 1}};
  for (const qde_DetInfo& outlier : outliers) {
    // The strongest comes last, so the order of input must not decide which hit leads.
    const qde_DetInfoArr out = merged(tolerant, {outlier, strongest}, 2);
    ASSERT_EQ(out.size(), 1);
    EXPECT_EQ(out[0].hit, 1);
    EXPECT_EQ(merged(tolerant, {outlier, strongest}, 3).size(), 0);
  }
}

TEST(MergeHits, CentresAGroupWithoutWeightOnTheOrigin) {
  const qde_DetInfo face = merged(tolerant, {{{50, 50, 3}, 0, 5, 5, 40, 0, 1}})[0];
  EXPECT_EQ(std::tie(face.uls.x, face.uls.y, face.uls.z, face.pan, face.roll),
            std::tuple(-10, -5, 1, 0, 40));
  EXPECT_FATAL(qde_mergeDetections(tolerant, 20, 10, {}, kbs_IntArr(2), 1, 2));
}

}  // namespace
