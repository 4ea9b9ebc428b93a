/*
 * Checks packed vectors with fields of 2 to 16 bits, and the matrices built from them, against
 * slow reference arithmetic and fixed texts. storedValue decodes a field from the raw words
 * without the library's own unpacking. The dot product tests sum those decoded values in double
 * and demand the very same result at every vector level. Other cases cover rounding, sums beyond
 * 32 bits, input that must end on the fatal path and rows that start at an offset in the input.
 */
#include "tensor/compact_vec.h"

#include <gtest/gtest.h>

#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "support/vector_levels.h"
#include "tensor/compact_mat.h"
#include "tensor/float_alt.h"

namespace {

// Value i at the top of 16 bits, taken bit by bit.
int16_t storedValue(const kts_CompactVec& vec, int32_t i) {
  uint16_t value = 0;
  for (int32_t bit = 0; bit < vec.bits(); ++bit) {
    // A field may lie across two words: at 12 bits, value 1 takes bits 12 to 15 of word 0 and bits
    // 0 to 7 of word 1.
    const int32_t at = i * vec.bits() + bit;
    const uint16_t set = uint16_t(vec.dataArr()[at / 16]) >> (at % 16) & 1;
    // The field's highest bit lands on bit 15, so the cast to int16_t gives the right sign. At 8
    // bits a field of 127 becomes 127 * 256 = 32512.
    value = uint16_t(value | set << (16 - vec.bits() + bit));
  }
  return int16_t(value);
}

TEST(CompactVec, PacksTheFieldsFromTheLowestBit) {
  // The largest magnitude, 1, becomes 127, so -0.5 becomes -64 and 0.25 becomes 32. The first word
  // is then 0xC07F, which is -16257, and the factor is 1 / (127 * 256).
  const kts_CompactVec vec(makeVec({1, -0.5f, 0.25f}), 8);
  EXPECT_EQ(textOf(vec),
            "kts_CompactVec 1.00\nsize =       3\nbits =       8\nbwd factor = 3.07579e-05\n"
            "data arr =   kbs_ShortArr size = 2 ( -16257, 32 )\n");
  kts_CompactVec back;
  back.readFromString(textOf(vec).c_str());
  EXPECT_EQ(textOf(back), textOf(vec));
  // Eight fields of 4 bits fill two words exactly, yet a third is kept; an empty vector likewise
  // has one.
  EXPECT_EQ(kts_CompactVec(makeVec({1, 1, 1, 1, 1, 1, 1, 1}), 4).dataArr().size(), 3);
  EXPECT_EQ(kts_CompactVec(kts_FloatVec(), 8).dataArr().size(), 1);
}

TEST(CompactVec, KeepsValuesToHalfAStep) {
  std::mt19937 random(1);
  const kts_FloatVec x = randomVec(150, random);
  for (int32_t bits = 2; bits <= 16; ++bits) {
    // The largest magnitude maps to the highest positive field, which is 1 at 2 bits and 127 at 8
    // bits.
    const float step = std::max(x.max(), -x.min()) / float((1 << (bits - 1)) - 1);
    const kts_FloatVec back(kts_CompactVec(x, bits));
    ASSERT_EQ(back.size(), x.size());
    // The little above one half leaves room for float rounding.
    for (int32_t i = 0; i < x.size(); ++i) EXPECT_NEAR(back[i], x[i], step * 0.5001f) << bits;
  }
}

// Every pair of widths, at sizes around the groups and blocks of the fast paths.
TEST(CompactVec, DotProductsAreThePlainSums) {
  atEveryVectorLevel([] {
    std::mt19937 random(2);
    for (const int32_t n : {0, 1, 13, 16, 65, 255, 256, 257, 600}) {
      const kts_FloatVec x = randomVec(n, random), y = randomVec(n, random);
      for (int32_t bitsA = 2; bitsA <= 16; ++bitsA) {
        const kts_CompactVec a(x, bitsA);
        double floatSum = 0;
        // Each product is rounded to float before it is added in double. Exact equality below
        // holds only if the library rounds in the same places.
        for (int32_t i = 0; i < n; ++i) floatSum += float(storedValue(a, i)) * y[i];
        EXPECT_EQ(a.dot(y.data()), float(floatSum * a.bwdFactor())) << bitsA << " n " << n;
        for (int32_t bitsB = 2; bitsB <= 16; ++bitsB) {
          const kts_CompactVec b(y, bitsB);
          double sum = 0;
          // Products of two 16-bit values are whole numbers of at most 2^30, so the double sum is
          // exact and the order of adding can't change it.
          for (int32_t i = 0; i < n; ++i) sum += double(storedValue(a, i)) * storedValue(b, i);
          EXPECT_EQ(a.dot(b), float(sum * a.bwdFactor() * b.bwdFactor()))
              << bitsA << " by " << bitsB << " n " << n;
        }
      }
    }
  });
}

TEST(CompactVec, LongSumsDoNotOverflow) {
  atEveryVectorLevel([] {
    // At 16 bits each product is 32767 * 32767, so three of them already exceed a signed 32-bit
    // sum.
    kts_FloatVec ones(200000);
    ones.fill(1);
    for (const int32_t bits : {4, 8, 12, 16}) {
      const kts_CompactVec vec(ones, bits);
      EXPECT_FLOAT_EQ(vec.dot(vec), 200000) << bits;
    }
    // A file may hold the one value that quantising never gives.
    for (const auto& [bits, word] : {std::pair(8, "-32640"), {16, "-32768"}}) {
      // The word -32640 is 0x8080, two 8-bit fields of -128, while -32768 is a single 16-bit
      // field. Quantising stops at -127 and -32767.
      const int32_t words = 1000;
      std::string text = "kts_CompactVec 1.00 size = " + std::to_string(words * 16 / bits) +
                         " bits = " + std::to_string(bits) +
                         " bwd factor = 1 data arr = kbs_ShortArr size = 1000 ( " + word;
      for (int32_t i = 1; i < words; ++i) text += std::string(", ") + word;
      kts_CompactVec vec;
      vec.readFromString((text + " )").c_str());
      // Every stored value is -32768 and the factor is 1, so each product is 2^30 and just two of
      // them overflow a signed 32-bit sum. The expected total is exact in float.
      EXPECT_EQ(vec.dot(vec), float(vec.size()) * 32768 * 32768) << bits;
    }
  });
}

TEST(CompactVec, RefusesWhatDoesNotFit) {
  const kts_FloatVec x = makeVec({1, 2});
  EXPECT_FATAL(kts_CompactVec(x, 1));
  EXPECT_FATAL(kts_CompactVec(x, 17));
  EXPECT_FATAL(kts_CompactVec(x, 8).dot(kts_CompactVec(makeVec({1}), 8)));
  // EXPECT_FATAL runs its statement in a child process, so this vec stays empty for each text.
  kts_CompactVec vec;
  // In turn: 24 bits of fields in a single word, a width above 16, and a negative size.
  for (const char* text : {"kts_CompactVec 1.00 size = 3 bits = 8 bwd factor = 1 data arr = "
                           "kbs_ShortArr size = 1 ( 5 )",
                           "kts_CompactVec 1.00 size = 1 bits = 17 bwd factor = 1 data arr = "
                           "kbs_ShortArr size = 2 ( 5, 0 )",
                           "kts_CompactVec 1.00 size = -1 bits = 8 bwd factor = 1 data arr = "
                           "kbs_ShortArr size = 1 ( 5 )"})
    EXPECT_FATAL(vec.readFromString(text)) << text;
}

// Both rows have 127 as their largest value, so at 8 bits the step is 1 and they are stored
// exactly. Each offset is the input column where a row starts.
std::string matrixText(const char* offsets) {
  return std::string(
             "kts_CompactMat 1.00\nwidth = 3\nheight = 2\nvec arr = kbs_ObjectArr size = 2\n") +
         textOf(kts_CompactVec(makeVec({127, 2}), 8)) + textOf(kts_CompactVec(makeVec({127}), 8)) +
         "offs arr = kbs_IntArr size = 2 ( " + offsets + " )\n";
}

TEST(CompactMat, MapsWindowsOfTheInput) {
  kts_CompactAlt alt;
  alt.mat.readFromString(matrixText("1, 0").c_str());
  alt.vec = makeVec({10, 20});
  // Row 0 starts at column 1: 127 * 2 + 2 * 3 + 10 = 270. Row 1 starts at column 0: 127 * 1 + 20 =
  // 147.
  EXPECT_TRUE(alt.map(makeVec({1, 2, 3})).approxEqual(makeVec({270, 147})));
  EXPECT_FATAL(alt.map(makeVec({1, 2})));
  kts_FloatAlt dense;
  dense.copy(alt);
  EXPECT_TRUE(dense.mat.approxEqual(makeMat({{0, 127, 2}, {127, 0, 0}})));
  EXPECT_TRUE(dense.vec.approxEqual(alt.vec));
  kts_CompactAlt back;
  back.readFromString(textOf(alt).c_str());
  EXPECT_EQ(textOf(back), textOf(alt));
}

TEST(CompactMat, AWindowOutsideTheInputIsFatal) {
  // With a width of 3, row 0 would reach column 3, then start at column -1, and at last row 1
  // would start at column 3.
  for (const char* offsets : {"2, 0", "-1, 0", "1, 3"}) {
    kts_CompactMat mat;
    // Reading accepts these offsets, so it stays outside EXPECT_FATAL; map is what must refuse
    // them.
    mat.readFromString(matrixText(offsets).c_str());
    EXPECT_FATAL(mat.map(makeVec({1, 2, 3}))) << offsets;
  }
}

}  // namespace
