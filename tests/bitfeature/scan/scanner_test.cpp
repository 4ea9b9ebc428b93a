#include "bitfeature/scan/scanner.h"

#include <gtest/gtest.h>

#include "bitfeature/bit_models.h"
#include "bitfeature/scan/pre_filter.h"
#include "detector/greedy_suppression.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"
#include "support/vector_levels.h"

namespace {

bool plainBit(const kim_ByteImage& image, int32_t x, int32_t y, const qbf_BitParam& param) {
  const auto inside = [&](int32_t column, int32_t row) {
    return column >= 0 && row >= 0 && column < image.width() && row < image.height();
  };
  const auto mean = [&](int32_t radius) {
    double sum = 0;
    for (int32_t row = y - radius; row <= y + radius; ++row)
      for (int32_t column = x - radius; column <= x + radius; ++column)
        if (inside(column, row)) sum += image(column, row);
    return sum / ((2 * radius + 1) * (2 * radius + 1));
  };
  return inside(x, y) && mean(param.innerRadius) > mean(param.outerRadius);
}

TEST(BitScanner, ColumnWordsHoldTheCentreSurroundBitsOfThirtyTwoRows) {
  const struct {
    qbf_BitParam param;
    float scale;
    int32_t borderWidth, borderHeight, stride;
  } cases[] = {{{1, 0}, 1, 0, 0, 1},
               {{3, 1}, 1.3f, 6, 8, 3},
               {{2, 0}, 2.2f, 1, 31, 5},
               {{1, 0}, 0.9f, 0, 1, 7}};
  const kim_ByteImage picture = noisePicture(45, 70);
  for (const auto& test : cases) {
    kim_ScalePyramid pyramid;
    pyramid.start(picture);
    pyramid.setScale(test.scale);
    kim_ByteImage scaled;
    pyramid.resample(scaled);
    qbf_Scanner scanner;
    scanner.patchWidth = scanner.patchHeight = 0;
    scanner.minScale = test.scale;
    scanner.borderWidth = test.borderWidth;
    scanner.borderHeight = test.borderHeight;
    atEveryVectorLevel([&] {
      scanner.init(picture, test.param);
      ASSERT_EQ(scanner.bitHeight(), scaled.height() + 2 * test.borderHeight);
      do {
        const kts_Int2DVec at =
            scanner.position() - kts_Int2DVec(test.borderWidth, test.borderHeight);
        uint32_t expected = 0;
        for (int32_t row = 0; row < 32; ++row)
          expected |= uint32_t(plainBit(scaled, at.x, at.y + row, test.param)) << row;
        ASSERT_EQ(*scanner.columnWords(), expected) << at.x << ", " << at.y;
      } while (scanner.nextPosition(test.stride));
    });
  }
}

TEST(BitScanner, LargeBoxesDoNotOverflow) {
  kim_ByteImage picture(120, 120);
  picture.fill(255);
  const qbf_BitParam param(50, 30);
  qbf_Scanner scanner;
  scanner.init(picture, param);
  ASSERT_TRUE(scanner.setPosition(0, 60));
  for (int32_t x = 0; x < 119; ++x) EXPECT_EQ(scanner.columnWords()[x] & 1, x < 50 || x > 68) << x;
}

TEST(BitScanner, APictureWithoutRoomForTheOuterBoxHasNoBits) {
  qbf_Scanner scanner;
  scanner.borderWidth = scanner.borderHeight = 20;
  scanner.init(flatPicture(61, 61), {29, 0});
  EXPECT_TRUE(scanner.hasBits());
  scanner.setBitParam({30, 0});
  EXPECT_FALSE(scanner.hasBits());
  EXPECT_FALSE(scanner.nextPosition(1));
  EXPECT_FALSE(scanner.setPosition(0, 0));
  scanner.minScale = 1e30f;
  scanner.init(flatPicture(61, 61), {});
  EXPECT_FALSE(scanner.hasBits());
}

TEST(BitScanner, ScalesGrowUpToTheLimit) {
  const struct {
    float minScale, maxScale;
    int32_t minWidth, scales;
  } cases[] = {{1, 6, -1, 15}, {1, -1, -1, 15}, {1, 1.21f, -1, 2}, {2, 1, -1, 1}, {1, 6, 50, 8}};
  for (const auto& test : cases) {
    qbf_Scanner scanner;
    scanner.minScale = test.minScale;
    scanner.maxScale = test.maxScale;
    scanner.minWidth = test.minWidth;
    scanner.init(flatPicture(100, 100), {});
    int32_t scales = 1;
    while (scanner.nextScale()) ++scales;
    EXPECT_EQ(scales, test.scales);
  }
  qbf_Scanner scanner;
  scanner.init(flatPicture(100, 100), {});
  EXPECT_FALSE(scanner.setScale(4.01f));
  EXPECT_TRUE(scanner.setScale(4));
  EXPECT_FATAL(scanner.setScale(3));
}

TEST(BitScanner, WalksAndPlacesWithinTheRegion) {
  qbf_Scanner scanner;
  scanner.init(noisePicture(41, 41), {});
  EXPECT_TRUE(scanner.setPosition(16, 15));
  EXPECT_FALSE(scanner.setPosition(17, 15));
  EXPECT_FALSE(scanner.setPosition(0, 16));
  EXPECT_FALSE(scanner.setPosition(-1, 0));
  EXPECT_EQ(scanner.indexOf({2.5f, 3.5f}), 4 * 40 + 2);

  scanner.setRegionAround(5 * 40, 3, 3);
  std::vector<int32_t> visited;
  do visited.push_back(scanner.indexAt(scanner.position()));
  while (scanner.nextPosition(1));
  EXPECT_EQ(visited, (std::vector<int32_t>{160, 161, 200, 201, 240, 241}));
  EXPECT_FATAL(scanner.setPosition(0, 5));

  scanner.setRegion({500, 500, 400, 600});
  EXPECT_FALSE(scanner.nextPosition(1));
  for (int32_t x = 0; x < qbf_MAX_COLUMNS; ++x) ASSERT_EQ(scanner.columnWords()[x], 0u);

  scanner.init(noisePicture(10, 41), {});
  EXPECT_FALSE(scanner.setPosition(0, 0));
}

TEST(BitScanner, SuppressionKeepsTheStrongerOfOverlappingWindows) {
  const struct {
    float threshold;
    std::vector<int32_t> kept;
  } cases[] = {{1, {0, 2, 20, 60}}, {0.25f, {60, 2, 20}}, {0, {60, 2}}};
  qbf_Scanner scanner;
  scanner.init(flatPicture(100, 30), {});
  for (const auto& test : cases) {
    kbs_IntArr indices;
    kbs_FloatArr activities;
    indices.append(0).append(2).append(20).append(60);
    activities.append(1).append(3).append(2).append(4);
    scanner.suppressOverlaps(test.threshold, indices, activities);
    EXPECT_EQ(std::vector<int32_t>(indices.begin(), indices.end()), test.kept);
  }
}

// Windows of 24 x 12 stand side by side in one row, each with a weaker one that shares a corner
// pixel with it.
TEST(BitScanner, SuppressionOfALongListMissesNoOverlap) {
  constexpr int32_t pairs = qde_LONG_WINDOW_LIST, pitch = 47;
  qbf_Scanner scanner;
  scanner.patchHeight = 12;
  scanner.init(flatPicture(pairs * pitch, 30), {});
  for (const auto& [threshold, kept] : {std::pair{0.0f, pairs}, {0.01f, 2 * pairs}, {-0.5f, 1}}) {
    kbs_IntArr indices;
    kbs_FloatArr activities;
    for (int32_t i = 0; i < pairs; ++i) {
      indices.append(scanner.indexAt({i * pitch, 0})).append(scanner.indexAt({i * pitch + 23, 11}));
      activities.append(2).append(1);
    }
    EXPECT_EQ(scanner.suppressOverlaps(threshold, indices, activities), kept) << threshold;
  }
}

TEST(BitScanner, ImpossibleSettingsAreFatal) {
  using Change = void (*)(qbf_Scanner&, qbf_BitParam&);
  for (const Change change : std::initializer_list<Change>{
           [](auto&scanner, auto&) { scanner.borderHeight = 32; },
           [](auto&scanner, auto&) { scanner.borderWidth = -1; },
           [](auto&scanner, auto&) { scanner.minScale = 0; },
           [](auto&scanner, auto&) { scanner.minScale = 1e-4f; },
           [](auto&scanner, auto&) { scanner.scaleStep = 1; },
           [](auto&, auto&param) { param.innerRadius = 1; },
           [](auto&, auto&param) { param.outerRadius = -2; },
       }) {
    qbf_Scanner scanner;
    qbf_BitParam param;
    change(scanner, param);
    EXPECT_FATAL((scanner.init(flatPicture(61, 61), param), scanner.nextScale()));
  }
}

TEST(BitScanner, StreamForms) {
  const std::string first =
      "patch width =   20\npatch height =  21\nmin scale =     2\nmax scale =     -1\n"
      "scale step =    1.5\n";
  const std::string borders = "border width =  3\nborder height = 4\n";
  qbf_Scanner scanner;
  expectForm("qbf_Scanner 1.03\n" + first + borders +
                 "pre filter = true\nmin width =  30\nmin height = 31\n",
             scanner);
  readFrom("qbf_Scanner 1.00\n" + first, scanner);
  readFrom("qbf_Scanner 1.02\n" + first + borders + "pre filter = false", scanner);
  EXPECT_FALSE(scanner.preFilter);
  EXPECT_EQ(scanner.minHeight, 31);

  qbf_BitParam param;
  expectForm("qbf_BitParam 1.01\nouter radius = 5\ninner radius = 2\n", param);
  readFrom("qbf_BitParam 1.00 radius = 7", param);
  readFrom("qbf_BitParam 0.99", param);
  EXPECT_TRUE(param.sameRadii({7, 2}));
}

TEST(PreFilter, FiltersEachDirectionThatHasFivePixels) {
  const auto filtered = [](auto pixel, int32_t at, int32_t length) {
    if (length < 5) return int32_t(pixel(at));
    at = std::clamp(at, 2, length - 3);
    const int32_t sum =
        6 * pixel(at) + 2 * (pixel(at - 1) + pixel(at + 1)) - pixel(at - 2) - pixel(at + 2);
    return std::clamp(sum >> 3, 0, 255);
  };
  for (const kts_Int2DVec size : {kts_Int2DVec(2070, 11), {5, 5}, {4, 9}, {9, 4}, {1, 1}}) {
    const kim_ByteImage picture = noisePicture(size.x, size.y);
    kim_ByteImage out(size.x, size.y);
    qbf_preFilter(picture.data(), size.x, size.y, size.x, out.data());
    for (int32_t y = 0; y < size.y; ++y)
      for (int32_t x = 0; x < size.x; ++x) {
        const auto across = [&](int32_t row) {
          return filtered([&](int32_t column) { return picture(column, row); }, x, size.x);
        };
        ASSERT_EQ(out(x, y), filtered(across, y, size.y));
      }
  }
}

}  // namespace
