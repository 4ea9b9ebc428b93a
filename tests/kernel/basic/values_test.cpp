/*
 * Holds the kernel's small value types, arrays, strings, times and generators to exact results,
 * edge cases included. The array tests build their inputs with the helpers at the top and compare
 * whole arrays. Input that must end on the fatal path goes through EXPECT_FATAL. The time test
 * sets TZ for the whole process and removes it again at its end.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <ctime>

#include "kernel/basic/colour.h"
#include "kernel/basic/command.h"
#include "kernel/basic/data_carrier.h"
#include "kernel/basic/dot_product.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/basic/random.h"
#include "kernel/basic/string.h"
#include "kernel/basic/time.h"
#include "kernel/basic/value_objs.h"
#include "kernel/basic/version.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "support/expect_fatal.h"

namespace {

// T is deduced from the braces; the Element default serves the empty list, from which nothing can
// be deduced.
template <class Array, class T = typename Array::Element>
Array arrayOf(std::initializer_list<T> values) {
  Array array;
  for (const T& value : values) array.append(value);
  return array;
}
kbs_IntArr ints(std::initializer_list<int32_t> values) { return arrayOf<kbs_IntArr>(values); }
kbs_FloatArr floats(std::initializer_list<float> values) { return arrayOf<kbs_FloatArr>(values); }

TEST(Values, TextFormsAndBinarySizes) {
  // Writes the value, reads it into a fresh object and writes that again. The two outputs are
  // compared, so the types need no equality operator here.
  const auto check = [](auto value, const char* text, int64_t binarySize) {
    for (const int32_t mode : {ksm_TEXT, ksm_BINARY}) {
      ksm_MemOutStream out(mode);
      value.write(out);
      if (mode == ksm_TEXT)
        EXPECT_EQ(std::string(reinterpret_cast<char*>(out.data()), size_t(out.size())), text);
      else
        EXPECT_EQ(out.size(), binarySize) << text;
      ksm_MemInStream in(out.data(), uint64_t(out.size()), mode);
      decltype(value) back{};
      back.read(in);
      ksm_MemOutStream again(mode);
      back.write(again);
      EXPECT_EQ(std::string(reinterpret_cast<char*>(again.data()), size_t(again.size())),
                std::string(reinterpret_cast<char*>(out.data()), size_t(out.size())));
    }
  };
  // Phases count 65536 steps to the turn: 49152 is 1.5PI, which the text gives as -0.5PI.
  check(kbs_Phase(49152), "-0.5PI ", 2);
  check(kbs_AbsPhase{2, kbs_Phase(16384)}, "2 exp( 0.5PI i ) ", 6);
  check(kbs_Complex(1, -2), "( 1 + i-2 )", 8);
  check(kbs_RGB{1, 200, 3}, "[r = 1, g = 200, b = 3]", 3);
  check(kbs_UV{1, 255}, "[u = 1, v = 255]", 2);
  check(kbs_Flags(0x80000000), "0X80000000", 4);
  // The value counts hundredths, so 7 is 0 before the point and 07 behind it.
  check(kbs_Version(7), "0.07 ", 4);
  check(kbs_String("a # b"), "\"a # b\"", 6);
}

TEST(Phase, OfAVector) {
  // Two equal infinities count as the diagonal, 8192, and a NaN on either side gives 0, as the
  // null vector does.
  const float infinite = HUGE_VALF;
  const struct {
    float x, y;
    uint16_t angle;
  } cases[] = {{1, 0, 0},
               {0, 1, 16384},
               {-1, 0, 32768},
               {0, -1, 49152},
               {1, 1, 8192},
               {1, -1, 57344},
               {-1, -1, 40960},
               {-1, 1, 24576},
               {0, 0, 0},
               {NAN, 1, 0},
               {1, NAN, 0},
               {infinite, infinite, 8192},
               {-infinite, 1, 32768}};
  for (const auto& c : cases) EXPECT_EQ(kbs_Phase(c.x, c.y).value, c.angle) << c.x << " " << c.y;
  for (int angle = 0; angle < 65536; angle += 97) {
    EXPECT_NEAR(kbs_Phase(uint16_t(angle)).sin(), std::sin(angle * M_PI / 32768), 2e-5);
    EXPECT_NEAR(kbs_Phase(uint16_t(angle)).cos(), std::cos(angle * M_PI / 32768), 2e-5);
  }
}

TEST(Version, ReadsTwoNumbersAroundThePoint) {
  const auto read = [](const std::string& text) {
    ksm_MemInStream in(text.data(), text.size(), ksm_TEXT);
    kbs_Version version;
    version.read(in);
    return version.value;
  };
  // The digits behind the point are a whole number, not a fraction: 2 * 100 + 5 is 205 for "2.05"
  // and "2.5" alike. No digits there count as 0, but the point itself is required.
  EXPECT_EQ(read("2.05 "), 205);
  EXPECT_EQ(read("2.5 "), 205);
  EXPECT_EQ(read("1."), 100);
  EXPECT_FATAL(read("1 "));
  EXPECT_FATAL(kbs_Version(100).check(kbs_Version(101)));
}

TEST(Arrays, SortWithTies) {
  kbs_FloatArr sorted;
  // The result lists source indices in sorted order: 1 lies at index 1, 2 at index 2 and 3 at
  // index 0.
  EXPECT_TRUE(sorted.sortIndexed(floats({3, 1, 2}), kbs_ASCENDING) == ints({1, 2, 0}));
  EXPECT_TRUE(sorted.sortIndexed(floats({3, 1, 2}), kbs_DESCENDING) == ints({0, 2, 1}));
  // Ties have a fixed order too, and it is not the stable one, which would be {0, 1}.
  EXPECT_TRUE(sorted.sortIndexed(floats({2, 2}), kbs_DESCENDING) == ints({1, 0}));
  EXPECT_TRUE(sorted.sortIndexed(floats({2, 2, 2}), kbs_ASCENDING) == ints({1, 2, 0}));
  EXPECT_TRUE(sorted.sortIndexed(floats({2, 1, 2, 1}), kbs_ASCENDING) == ints({1, 3, 2, 0}));
  EXPECT_TRUE(sorted.sortIndexed(floats({2, 1}), kbs_SortOrder(2)) == ints({0, 1}));
}

TEST(Arrays, Statistics) {
  // Nothing is interpolated: 0.5 * 4 picks sorted element 2, and for three values 0.5 * 3 is cut
  // to element 1.
  EXPECT_EQ(floats({1, 2, 3, 4}).quantile(0.5f), 3);
  EXPECT_EQ(floats({4, 1, 3}).quantile(0.5f), 3);
  // Beyond 0 and 1 the nearer end is used; NaN counts as the low end.
  for (const float q : {-1.0f, 0.0f, 1.0f, 2.0f, NAN, HUGE_VALF})
    EXPECT_EQ(floats({4, 1}).quantile(q), q >= 1 ? 4 : 1) << q;
  EXPECT_EQ(floats({}).quantile(0.5f) + floats({}).min() + floats({}).max() + floats({}).sum(), 0);
  EXPECT_TRUE(std::isnan(floats({}).mean()));
  EXPECT_EQ(floats({1, 5, 5}).maxIndex(), 1);
  // The tolerance grows with the values: a gap of 1 passes at 10000, one of 0.001 fails at 1.
  EXPECT_TRUE(floats({10000}).approxEqual(floats({10001})));
  EXPECT_FALSE(floats({1}).approxEqual(floats({1.001f})));
  EXPECT_EQ(ints({INT32_MAX, 1}).sum(), INT32_MIN);
}

TEST(Arrays, SearchAndSelect) {
  const kbs_IntArr up = ints({1, 3, 3, 5});
  // A value that is present gives the index of its last match, 2 for 3. An absent one gives the
  // place to insert it, up to the size, 4 for 6.
  const std::pair<int, int> positions[] = {{3, 2}, {4, 3}, {0, 0}, {6, 4}, {5, 3}};
  for (const auto& [value, position] : positions) EXPECT_EQ(kbs_searchSorted(value, up), position);
  // Descending arrays work as well, though no argument tells the direction.
  EXPECT_EQ(kbs_searchSorted(4, ints({5, 3, 3, 1})), 1);
  EXPECT_EQ(kbs_searchSorted(3, ints({5, 3, 3, 1})), 2);
  EXPECT_TRUE(ints({4, 1, 4, 7}).intersection(ints({7, 4})) == ints({4, 4, 7}));
  kbs_IntArr part;
  EXPECT_TRUE(part.subArray(ints({1, 2, 3, 4, 5}), 2, 10) == ints({3, 4, 5}));
  EXPECT_TRUE(part.subArray(part, 1, 1) == ints({4}));
  // A negative start moves to 0 without shortening the count.
  EXPECT_TRUE(part.subArray(up, -2, 1) == ints({1}));
  EXPECT_TRUE(part.subArray(up, 9, 1) == ints({}));
  part.setRange(5, 2);
  EXPECT_TRUE(part == ints({5, 4, 3, 2}));
  EXPECT_FATAL(part.select(up, ints({4})));
}

TEST(Arrays, ConvertOnCopy) {
  kbs_IntArr whole;
  // Fractions are cut toward zero; what does not fit, NaN included, becomes INT32_MIN.
  whole.copy(floats({-1.7f, 2.9f, 1e20f, NAN}));
  EXPECT_TRUE(whole == ints({-1, 2, INT32_MIN, INT32_MIN}));
  kbs_DoubleArr doubles;
  doubles.copy(arrayOf<kbs_ComplexArr>({kbs_Complex(3, 4)}));
  EXPECT_EQ(doubles[0], 5);
  kbs_Int64Obj number;
  number.copy(kbs_FloatObj(-2.9f));
  EXPECT_EQ(number.value, -2);
  EXPECT_FATAL(floats({}).copy(whole));
  EXPECT_FATAL(number.copy(kbs_BoolObj(true)));
}

TEST(TmplArr, KeepsRoomUnlessExact) {
  krt_TmplArr<int> array;
  // Room doubles when it runs out: the third element makes it 4, the fifth 8.
  for (const int capacity : {1, 2, 4, 4, 8}) {
    array.append(7);
    EXPECT_EQ(array.capacity(), capacity);
  }
  // The source is the array's own storage, which must grow from 8 to hold 10 while it is being
  // copied.
  array.append(array);
  EXPECT_EQ(array.size(), 10);
  array.setSize(-5);
  EXPECT_EQ(array.size(), 0);
  array.setExactSize(true);
  array = krt_TmplArr<int>(3);
  array.append(1);
  EXPECT_EQ(array.capacity(), 4);
  int lent[2] = {1, 2};
  // The third element does not fit into the lent memory, so the array moves to storage of its own,
  // and the later write leaves lent[0] alone.
  array.lend(lent, 2);
  array.append(3);
  array[0] = 9;
  EXPECT_EQ(array[1], 2);
  EXPECT_EQ(lent[0], 1);
}

TEST(String, Parts) {
  const krt_String text = "Left eye, Right eye";
  EXPECT_EQ(text.mid(5, 3), "eye");
  EXPECT_EQ(text.mid(50, 3), "");
  EXPECT_EQ(text.mid(10, INT32_MAX), "Right eye");
  krt_String swapped = text;
  // The placeholder keeps the two words apart. Without it the second step would also turn the
  // fresh "Right" back into "Left".
  swapped.replaceAll("Left", "####").replaceAll("Right", "Left").replaceAll("####", "Right");
  EXPECT_EQ(swapped, "Right eye, Left eye");
  EXPECT_EQ(krt_String("aba").replaceAll("a", "aa"), "aabaa");
  EXPECT_EQ(krt_String("aba").replaceAll("", "x"), "aba");
  EXPECT_EQ(krt_String().format("%s", std::string(3000, 'x').c_str()).length(), 3000);
}

TEST(Command, Tokens) {
  const std::pair<const char*, std::vector<const char*>> cases[] = {
      {"\t copy \"a b\" to x_1", {"copy", "\"a b\"", "to", "x_1", "", ""}},
      {"y 2.5e3 x=3 a==b", {"y", "2.5e3", "x", "=", "3", "a", "==", "b", ""}},
      {"f(x);g # h", {"f", "(", "x", ")", ";", "g", "", ""}},
      {"\"open", {"\"open", ""}},
  };
  for (const auto& [text, tokens] : cases) {
    kbs_Command command(text);
    // Peeking counts from 1 and consumes nothing, so nextToken still starts with the first token.
    EXPECT_EQ(command.peekToken(2), tokens[1]);
    for (const char* token : tokens) EXPECT_EQ(command.nextToken(), token) << text;
  }
}

TEST(Time, LocalDateAndBack) {
  ::setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
  // The last two lie 3600 seconds apart, yet both are 02:00:00.5 local time, first summer and then
  // winter time; the text has to tell them apart.
  for (const double seconds :
       {915620400.25, 1130630400.5, 1130634000.5}) {  // the hour that repeats
    kbs_Time back(0.0);
    back.parse(kbs_Time(seconds).toString().c_str());
    EXPECT_DOUBLE_EQ(back.seconds, seconds);
  }
  // Milliseconds are cut, not rounded: .1239 gives .123.
  EXPECT_EQ(kbs_Time(915620400.1239).toString(), "Wed Jan  6 12:00:00.123 +0h 1999\n");
  EXPECT_FATAL(kbs_Time(0.0).parse("Wed jan  6 12:00:00.123 +0h 1999"));
  ::unsetenv("TZ");
  ::tzset();
}

TEST(Random, MinimalStandardGenerator) {
  EXPECT_EQ(kbs_nextRandom(0), 16807u);
  // The last valid state is 2147483646, and larger ones act like it: times 16807, modulo
  // 2147483647, that is 2147483647 - 16807. A state of 0 acts like 1, since 0 would only repeat
  // itself.
  for (const uint32_t state : {2147483646u, 2147483647u, UINT32_MAX})
    EXPECT_EQ(kbs_nextRandom(state), 2147466840u);
  EXPECT_EQ(kbs_nextRandomUnit(0), 16807 / 2147483647.0);
  for (const double state : {1.0, -1.0, double(NAN)})
    EXPECT_EQ(kbs_nextRandomUnit(state), 0.9999921736307406);
}

TEST(DotProduct, RowsGiveTheBitsOfOneByOne) {
  std::vector<float> data(40 * 100);
  double state = 0.3;
  for (float& value : data) value = float((state = kbs_nextRandomUnit(state)) - 0.5);
  // The lengths lie below, at and just above multiples of 8, and 0 must give a sum of 0. With at
  // most 97 values from each start, the rows end before data[2000], where the common operand
  // begins.
  for (const int32_t n : {0, 7, 8, 9, 17, 97}) {
    const float* rows[19];
    float sums[19];
    for (int r = 0; r < 19; ++r) rows[r] = &data[size_t(100 * r)];
    kbs_dotProductRows(rows, 19, &data[2000], n, sums);
    for (int r = 0; r < 19; ++r) {
      volatile float sum = 0;  // the plain sequence, which no compiler may change
      for (int i = 0; i < n; ++i) sum = sum + rows[r][i] * data[size_t(2000 + i)];
      EXPECT_EQ(sums[r], sum);
      EXPECT_EQ(kbs_dotProductFloat(rows[r], &data[2000], n), sum);
    }
  }
}

}  // namespace
