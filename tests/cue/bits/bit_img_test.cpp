/*
 * Checks bit images and the relators that track blocks of them by redoing the work pixel by pixel.
 * bitImage turns a yes-or-no rule into packed words, noise feeds it repeatable random pixels, and
 * the other helpers cut, search or rearrange what these two made. Binarizing, cutting and
 * searching are compared with plain loops. The relators are given pictures whose parts were moved
 * by known amounts, so that the share of blocks moving together can be counted by hand.
 */
#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "cue/bits/bit_img_cue.h"
#include "cue/bits/bit_img_relator.h"
#include "image/byte_image.h"
#include "support/expect_fatal.h"
#include "support/vector_levels.h"

namespace {

// Pixel x is bit x % 32 of its word, counted from the lowest; % binds tighter than >>, and >>
// tighter than &.
bool bitAt(const qfh_BitImgCue& cue, int32_t x, int32_t y) {
  return cue.image(x / 32, y) >> x % 32 & 1;
}

// Rows are rounded up to whole words, so a width of 40 takes two. The bits are only ORed in, which
// relies on setSize leaving the words at zero. The rule is called row by row from the left, so one
// that draws random numbers repeats its picture for a given seed.
template <class IsSet>
qfh_BitImgCue bitImage(int32_t width, int32_t height, const IsSet& isSet) {
  qfh_BitImgCue cue;
  cue.width = width;
  cue.image.setSize((width + 31) / 32, height);
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x) cue.image(x / 32, y) |= int32_t(isSet(x, y)) << x % 32;
  return cue;
}

qfh_BitImgCue noise(int32_t width, int32_t height, uint32_t seed, uint32_t oneIn = 2) {
  std::mt19937 random(seed);
  return bitImage(width, height, [&](int32_t, int32_t) { return random() % oneIn == 0; });
}

TEST(BitImgCue, SetsThePixelsThatAreBrighterThanTheirSurroundings) {
  std::mt19937 random(1);
  kim_ByteImage grey(40, 10);
  // Just four grey levels, 0, 85, 170 and 255, so that pixels equal to the mean of their
  // surroundings occur and show that equality leaves a bit unset.
  std::generate_n(grey.data(), grey.size(), [&] { return uint8_t(random() % 4 * 85); });
  // Starts full of noise and with as many words per row as the 40 pixels need, so bits that
  // binarize failed to clear would show up.
  qfh_BitImgCue cue = noise(64, 10, 1);
  for (const int32_t radius : {0, 1, 3, 9, 10, 39, 5000}) {
    const qfh_BitImgCue expected = bitImage(40, 10, [&](int32_t x, int32_t y) {
      int64_t sum = 0;
      for (int32_t j = 0; j < 10; ++j)
        for (int32_t i = 0; i < 40; ++i)
          if (std::abs(i - x) <= radius && std::abs(j - y) <= radius) sum += grey(i, j);
      // Pixels outside the image add nothing to the sum but still count in the area: with radius 1
      // a corner sums 4 pixels and is weighed against 9. The product needs 64 bits, since 255 *
      // 10001 * 10001 is about 2.55e10.
      return int64_t(grey(x, y)) * (2 * radius + 1) * (2 * radius + 1) > sum;
    });
    cue.binarize(grey, radius);
    EXPECT_EQ(cue.width, 40);
    EXPECT_TRUE(cue.image.equal(expected.image)) << radius;
  }
  qfh_BitImgCue widest;
  widest.binarize(grey, INT32_MAX);
  // This compares with the cue of the last round, radius 5000. At that size the area outweighs any
  // possible sum, so every pixel above 0 is set, and a still larger radius must give the same
  // although 2 * radius + 1 no longer fits an int32_t.
  EXPECT_TRUE(widest.image.equal(cue.image));
  EXPECT_FATAL(cue.binarize(grey, -1));
}

TEST(BitImgCue, CutsBlocksAnywhereInside) {
  const qfh_BitImgCue cue = noise(96, 40, 2);
  uint32_t block[32];
  // 80 and 64 are the last columns where blocks of 16 and 32 fit into 96 pixels, as rows 24 and 8
  // are for a height of 40. From 17 and 31 on, a block of 16 straddles two words.
  for (const int32_t x : {0, 1, 16, 17, 31, 64, 80}) {
    cue.extractBlock16(x, 24, block);
    for (int32_t i = 0; i < 256; ++i)
      ASSERT_EQ(bool(block[i / 32] >> i % 32 & 1), bitAt(cue, x + i % 16, 24 + i / 16)) << x;
    if (x > 64) continue;
    cue.extractBlock32(x, 8, block);
    for (int32_t i = 0; i < 1024; ++i)
      ASSERT_EQ(bool(block[i / 32] >> i % 32 & 1), bitAt(cue, x + i % 32, 8 + i / 32)) << x;
    // 5 has two bits set, so the block is now at distance 2 from the place it was cut from.
    block[31] ^= 5;
    EXPECT_EQ(cue.blockDistance32(x, 8, block), 2u);
  }
  EXPECT_FATAL(cue.extractBlock32(65, 0, block));
  EXPECT_FATAL(cue.extractBlock32(0, 9, block));
  EXPECT_FATAL(cue.extractBlock16(81, 0, block));
  EXPECT_FATAL(cue.extractBlock16(0, -1, block));
}

// The starting values stand for "nothing found". Comparing whole objects therefore also shows that
// a search without any place leaves the caller's x and y alone.
struct Found {
  uint32_t distance = 0xFFFFFFFF;
  int32_t x = -7, y = -7;
  bool operator==(const Found&) const = default;
};

// A negative start is moved to 0 first and the window's full width and height are counted from
// there. The upper bounds are exclusive: with 128 stored columns and a side of 32 the last x tried
// is 95. The strict comparison keeps the first of equal places in row order.
Found plainSearch(const qfh_BitImgCue& cue, qfh_SearchWindow window, const uint32_t* block,
                  int32_t side) {
  const int32_t left = std::max(window.x, 0), top = std::max(window.y, 0);
  Found best;
  for (int32_t y = top; y < std::min(top + window.height, cue.image.height() - side); ++y) {
    for (int32_t x = left; x < std::min(left + window.width, cue.image.width() * 32 - side); ++x) {
      uint32_t candidate[32];
      side == 32 ? cue.extractBlock32(x, y, candidate) : cue.extractBlock16(x, y, candidate);
      uint32_t distance = 0;
      for (int32_t i = 0; i < side * side / 32; ++i)
        distance += uint32_t(std::popcount(candidate[i] ^ block[i]));
      if (distance < best.distance) best = {distance, x, y};
    }
  }
  return best;
}

TEST(BitImgCue, FindsTheFirstOfTheBestPlaces) {
  std::mt19937 random(3);
  // In the sparse and in the empty image many places are equally good.
  for (const uint32_t oneIn : {2u, 300u, 1u << 30}) {
    const qfh_BitImgCue cue = noise(100, 200, 4, oneIn);
    for (int round = 0; round < 30; ++round) {
      const auto below = [&](uint32_t limit) { return int32_t(random() % limit); };
      // Starts from -5 and extents from -1 give windows that hang over the edges or are empty.
      // Braced initializers are evaluated from left to right, so the random numbers go to the same
      // fields on every run.
      const qfh_SearchWindow window = {below(110) - 5, below(round % 2 ? 200 : 30) - 5,
                                       below(45) - 1, below(190) - 1};
      uint32_t block[32];
      // Every third round uses a uniform block, all ones if the round is odd and all zeros if it
      // is even; on the nearly empty images that produces long runs of equal distances.
      for (uint32_t& word : block) word = round % 3 ? uint32_t(random()) : round % 2 ? ~0u : 0;
      const Found expected32 = plainSearch(cue, window, block, 32);
      const Found expected16 = plainSearch(cue, window, block, 16);
      atEveryVectorLevel([&] {
        const auto [x, y, width, height] = window;
        Found found;
        found.distance = cue.searchBlock32(x, y, width, height, block, &found.x, &found.y);
        EXPECT_EQ(found, expected32);
        found = {};
        found.distance = cue.searchBlock16(x, y, width, height, block, &found.x, &found.y);
        EXPECT_EQ(found, expected16);
      });
    }
  }
}

TEST(BlockSearch, BreaksTiesAsAsked) {
  const qfh_BitImgCue cue = bitImage(
      96, 96, [](int32_t x, int32_t y) { return (x == 50 && y == 3) || (x == 3 && y == 50); });
  // A single set bit in the top left corner. At (50, 3) and (3, 50) it falls on a lone pixel and
  // the other pixel is outside the block, so both places have distance 0.
  const uint32_t block[32] = {1};
  const auto winner = [&](qfh_TieRule ties) {
    return qfh_searchBlock<32>(cue.rows(), {0, 0, 65, 65}, block, ties).place;
  };
  EXPECT_EQ(winner(qfh_TOPMOST_WINS), kts_Int2DVec(50, 3));
  EXPECT_EQ(winner(qfh_LEFTMOST_WINS), kts_Int2DVec(3, 50));
}

// Groups are neighbours in the grid whose displacements differ by less than maxDev, and a group of
// n adds n - 2, if positive, to the number divided by all blocks. In the chain, 0, 1, 2 stay
// together but 2 to 4 is a step of 2 and splits it; the groups 3, 2 and 1 give 1 / 6. The arms
// form a U of 7 zeros, hence 5 / 9.
TEST(DisplacementGroups, CountAllButTwoBlocksOfEachGroup) {
  const struct {
    const char* name;
    std::vector<int32_t> shifts;
    int32_t cols, maxDev;
    float score;
  } cases[] = {
      {"all alike", {5, 5, 5, 5}, 2, 1, 0.5f},
      {"no deviation allowed", {5, 5, 5, 5}, 2, 0, 0},
      {"two groups", {0, 0, 0, 9, 0, 0, 0}, 7, 1, 2.0f / 7},
      {"a chain of small steps", {0, 1, 2, 4, 5, 9}, 6, 2, 1.0f / 6},
      {"the end of a row has no neighbour", {9, 0, 0, 0, 5, 7}, 3, 1, 0},
      {"two arms that meet", {0, 9, 0, 0, 9, 0, 0, 0, 0}, 3, 1, 5.0f / 9},
      {"no blocks", {}, 1, 1, 0},
  };
  qfh_DisplacementGroups groups;
  for (const auto& c : cases) {
    groups.displacements.setSize(0);
    for (const int32_t shift : c.shifts) groups.displacements.append({3, shift});
    EXPECT_EQ(groups.score(c.cols, c.maxDev), c.score) << c.name;
  }
}

// The left half moves as far as the rigid relator looks, the right half a little the other way.
qfh_BitImgCue torn(const qfh_BitImgCue& cue) {
  const int32_t width = cue.width, height = cue.image.height();
  return bitImage(width, height, [&](int32_t x, int32_t y) {
    return x < width / 2 ? bitAt(cue, x + 32, (y + height - 32) % height)
                         : bitAt(cue, x - 3, (y + 2) % height);
  });
}

TEST(BitImgRigid32Relator, ScoresBlocksThatMoveTogether) {
  const qfh_BitImgCue a = noise(192, 128, 5), b = torn(a);
  qfh_BitImgRigid32Relator relator;
  relator.xb = relator.yb = relator.maxDev = 1;
  relator.cols = 4;
  relator.rows = 2;
  // The grid has 4 * 2 = 8 blocks. Unmoved they form one group, (8 - 2) / 8 = 0.75; torn they form
  // two groups of four, (2 + 2) / 8 = 0.5.
  EXPECT_EQ(relator.relate(a, a), 0.75f);
  EXPECT_EQ(relator.relate(a, b), 0.5f);
  EXPECT_EQ(relator.relate(a, noise(192, 128, 6)), 0);

  // Only a's grid is there, a block further up and left: three of its blocks lie in the grid again.
  const qfh_BitImgCue other = noise(192, 128, 7);
  const qfh_BitImgCue moved = bitImage(192, 128, [&](int32_t x, int32_t y) {
    return x < 128 && y < 64 ? bitAt(a, x + 32, y + 32) : bitAt(other, x, y);
  });
  relator.symmetric = true;
  // From a to moved all eight blocks are found, 6 / 8. In the other direction three of the eight
  // match, which leaves 3 - 2 = 1 of 8. The symmetric score is the mean of both.
  EXPECT_EQ(relator.relate(a, moved), (6.0f / 8 + 1.0f / 8) / 2);

  EXPECT_FATAL(relator.relate(a, noise(192, 129, 6)));
  // The image is 6 by 4 blocks. A start of 2 or a fifth column would bring the grid to the last
  // column and leave no room for a search that reaches 32 pixels further.
  for (int32_t* setting : {&relator.xb, &relator.yb, &relator.cols, &relator.rows})
    for (const int32_t value : {0, *setting + 1, INT32_MAX})
      EXPECT_FATAL((*setting = value, relator.relate(a, a)));
}

TEST(BitImgRelator, TakesItsBlocksWhereTheGraphOfTheCueLies) {
  // Two eyes and a grid of 3 x 2 patch nodes, at a tenth of the size that they have in the cue.
  kgp_SpatialGraph reference, eyes;
  const auto add = [](kgp_SpatialGraph& graph, int32_t id, uint32_t groups, float x, float y) {
    kgp_SpatialNode& node = *graph.appendNode();
    node.id = id;
    node.groupBitField = groups;
    node.position = {x, y, 0};
  };
  for (int32_t id = 0; id < 2; ++id) {
    add(reference, id, 1, float(id), 0);
    add(eyes, id, 1, 10 * float(id) + 100, 20);
  }
  // The eyes are 1 apart here and 10 apart in the cue, so the nodes land at x = 100, 140, 180 and
  // y = 20, 60. Bit 12 is what the relator picks them by.
  for (int32_t i = 0; i < 6; ++i) add(reference, -1, 1 << 12, float(i % 3 * 4), float(i / 3 * 4));
  qfh_BitImgCue a = noise(192, 128, 5);
  a.refGraph.setClone(eyes);

  qfh_BitImgRelator relator;
  relator.refGraph.setClone(reference);
  relator.searchWidth = 10;
  relator.maxDev = 1;
  relator.cols = 3;
  EXPECT_FATAL(relator.relate(torn(a), a));  // which has no graph
  for (const int32_t patchWidth : {16, 32}) {
    relator.patchWidth = patchWidth;
    EXPECT_EQ(relator.relate(a, torn(a)), 4.0f / 6);  // all blocks lie in the right half
    EXPECT_EQ(relator.relate(a, noise(192, 128, 7)), 0);
  }
  // Six nodes do not divide into rows of four.
  EXPECT_FATAL((relator.cols = 4, relator.relate(a, a)));
  EXPECT_FATAL((relator.cols = 0, relator.relate(a, a)));
  EXPECT_FATAL((relator.patchWidth = 24, relator.relate(a, a)));
  EXPECT_FATAL((relator.patchBit = 32, relator.relate(a, a)));
  // No node carries bit 5, so there are no blocks and the score is 0 rather than a fatal error.
  relator.patchBit = 5;
  EXPECT_EQ(relator.relate(a, a), 0);
}

}  // namespace
