/*
 * Checks how two preprocessing filters write and read their settings as text, and how they compare
 * and copy.
 */
#include "../pixels.h"
#include "image/preprocess/boundary_extractor.h"
#include "image/preprocess/sep_2d_convolution.h"
#include "kernel/basic/string.h"
#include "support/expect_fatal.h"

namespace {

TEST(FilterSettings, HaveTheirTextForms) {
  const kbs_String extractorText =
      "kim_BoundaryExtractor kim_BoundaryExtractor version = 1.00 \nmax arc error = 2\n";
  const kbs_String convolutionText =
      "kim_Sep2DConvolution 1.00\n"
      "x kernel = kts_FloatVec size = 2 ( 0.5, 0.25 )\n"
      "y kernel = kts_FloatVec size = 0 (  )\n";
  kbs_String text;
  kim_BoundaryExtractor().writeToString(text);
  EXPECT_STREQ(text.c_str(), extractorText.c_str());
  kim_Sep2DConvolution convolution;
  convolution.readFromString(convolutionText);
  EXPECT_EQ(convolution.xKernel.size(), 2);
  // The string is replaced, not extended: it still held the extractor's text, yet must now equal
  // the convolution's alone.
  convolution.writeToString(text);
  EXPECT_STREQ(text.c_str(), convolutionText.c_str());
  convolution.clear();
  EXPECT_EQ(convolution.xKernel.size(), 0);
}

TEST(FilterSettings, CompareByKind) {
  kim_BoundaryExtractor other;
  other.maxArcError = 5;
  // Equality looks at the kind of filter and not at its settings: 5 here against the default 2
  // still counts as equal.
  EXPECT_TRUE(other == kim_BoundaryExtractor());
  EXPECT_FATAL((void)(kim_Sep2DConvolution() == kim_Sep2DConvolution()));
  // Copying from another kind of filter is fatal.
  EXPECT_FATAL(other.copy(kim_Sep2DConvolution()));
}

}  // namespace
