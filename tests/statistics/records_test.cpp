/*
 * Writes and reads the records of the analyses and the linear estimators, and compares estimators
 * by value. The checks pin the exact text, down to blanks and tabs, because the reader refuses
 * other spacing.
 */
#include <gtest/gtest.h>

#include "statistics/analysis_records.h"
#include "statistics/linear_estimator.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "support/stream_forms.h"

namespace {

TEST(AnalysisRecords, StreamForms) {
  kst_ICA ica;
  const std::string text =
      "kst_ICA 1.00\n"
      "number of basis retained = -1\n"
      "number of ICA =            -1\n"
      "method =                   1\n"
      "maximum number of iterations per try = 500\n"
      "maximum number of tries =  5\n"
      "epsilon =\t\t\t\t\t0.0001\n";
  EXPECT_EQ(written(ica), text);
  expectForm(text, ica);
  std::string blanks = text;
  // Five blanks for the five tabs look alike to a person but must not be accepted.
  blanks.replace(blanks.find("\t\t\t\t\t"), 5, "     ");
  EXPECT_FATAL(readFrom(blanks, ica));

  kst_LDA lda;
  lda.sizeArr.append(3);
  lda.sbMat = makeMat({{1, 2}, {3, 4}});
  lda.eigenVectorMat = makeMat({{0.5f}});
  kst_LDA back;
  readFrom(written(lda), back);
  EXPECT_EQ(written(back), written(lda));
  back.clear();
  // A cleared record must write the same text as a new one.
  EXPECT_EQ(written(back), written(kst_LDA()));
}

TEST(LinearEstimator, EqualityIsThatOfTheValues) {
  kst_FloatLinEstResult a;
  a.inOffset = makeVec({1, 2});
  a.outOffset = makeVec({3});
  a.matrix = makeMat({{1, 2}});
  kst_FloatLinEstResult b = a;
  // A difference of a millionth passes as equal and one of a thousandth does not, so the
  // comparison has a tolerance.
  b.inOffset[0] = 1.000001f;
  EXPECT_TRUE(a == b);
  b.inOffset[0] = 1.001f;
  EXPECT_FALSE(a == b);
  b = a;
  // The first row is the same, so the difference lies in the number of rows.
  b.matrix = makeMat({{1, 2}, {1, 2}});
  EXPECT_FALSE(a == b);
  EXPECT_FALSE(a == kst_LinearEstimator());
  readFrom(written(a), b);
  EXPECT_TRUE(a == b);
}

TEST(LinearEstimator, StreamForm) {
  kst_LinearEstimator estimator;
  expectForm("kst_LinearEstimator kst_LinearEstimator version = 1.00 \n", estimator);
  EXPECT_FATAL(readFrom("kst_LinearEstimator kst_LinearEstimator version =1.00 \n", estimator));
}

}  // namespace
