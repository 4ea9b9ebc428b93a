// The shipped landmark model on real photographs.
#include <gtest/gtest.h>

#include "stagedfeature/landmark/local_detector.h"
#include "support/face_record.h"
#include "support/stream_forms.h"
#include "support/vector_levels.h"

namespace {

TEST(FindEyes, GetsTheSameVerdictsInLanesAsWindowByWindow) {
  const std::string model = readFile(modelPath("find_eyes.txt"));
  qlf_LocalDetector detector;
  // Skips whatever stands before the detector's class name, where the reading has to begin.
  readFrom(model.substr(model.find("qlf_LocalDetector")), detector);
  const qlf_Feature& eye = qlf_featureAt(detector.featureArr, 0);
  qlf_RectLanes cascade;
  cascade.assign(eye);
  ASSERT_TRUE(cascade.usable());

  qlf_WindowJudge windows;
  windows.image.assignSection(greyPhotograph("astronaut.pgm"), {175, 80, 225, 121});
  windows.prepare(20, 20);
  atEveryVectorLevel([&] {
    // Both spans, 30 and 18, are multiples of 3, so either stride reaches the last window. At (30,
    // 21) it ends at (50, 41), which is 225 - 175 and 121 - 80.
    for (const int32_t stride : {1, 3}) {
      qlf_GridVerdicts grid;
      grid.judge(cascade, windows.windowAt(0, 3), {0, 30}, {3, 21}, stride);
      int32_t passed = 0;
      for (int32_t y = 3; y <= 21; y += stride)
        for (int32_t x = 0; x <= 30; x += stride) {
          const qlf_Opinion &fast = grid.at(x, y), &plain = windows.judge(eye, x, y);
          // The stage and the confidence must agree as well, also for rejected windows.
          ASSERT_EQ(std::tuple(fast.status, fast.stage, fast.confidence),
                    std::tuple(plain.status, plain.stage, plain.confidence));
          passed += plain.status == qsf_Verdict::passed;
        }
      // Without a passed window the comparison would cover rejections only.
      EXPECT_GT(passed, 0);
    }
  });
}

}  // namespace
