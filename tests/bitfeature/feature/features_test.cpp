// Every feature with random data, against its definition spelled out bit by bit.
#include <gtest/gtest.h>

#include <bit>
#include <functional>

#include "bitfeature/bit_models.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"
#include "support/vector_levels.h"

namespace {

using Words = std::vector<uint32_t>;
using Window = const uint32_t*;

struct Model {
  std::string text;  // as the class writes it
  std::function<float(Window)> expected;
};

int bit(uint32_t word, int row) { return row < 32 && (word >> row & 1); }

int bitsIn(uint32_t word, int firstRow, int rows) {
  int count = 0;
  for (int row = firstRow; row < firstRow + rows; ++row) count += bit(word, row);
  return count;
}

int weighed(uint32_t positions, const uint32_t* planes, int planeCount) {
  int total = 0;
  for (int p = 0; p < planeCount; ++p) total = 2 * total + std::popcount(positions & planes[p]);
  return total;
}

int lookedUp(uint32_t positions, const int16_t* tables, int nibbles) {
  int total = 0;
  for (int k = 0; k < nibbles; ++k) total += tables[16 * k + (positions >> 4 * k & 15)];
  return total;
}

uint32_t matchingTiles(Window window, const uint32_t* data) {
  uint32_t tiles = 0;
  for (int pair = 0; pair < 4; ++pair, window += 2, data += 3) {
    uint32_t sums = data[2];
    for (int k = 0; k < 8; ++k)
      sums +=
          uint32_t(bitsIn(window[0] ^ data[0], 4 * k, 4) + bitsIn(window[1] ^ data[1], 4 * k, 4))
          << 4 * k;
    for (int k = 0; k < 8; ++k) tiles |= uint32_t(!bit(sums, 4 * k + 3)) << (4 * k + pair);
  }
  return tiles;
}

struct Block {
  int width, height, windowHeight;

  int mismatches(Window window, const uint32_t* patterns, int row) const {
    int count = 0;
    for (int cell = 0; cell < width * height && row + height <= windowHeight; ++cell)
      count += bit(window[cell / height], row + cell % height) != bit(patterns[cell], row);
    return count;
  }
  uint32_t opposite(Window window, const uint32_t* patterns) const {
    uint32_t rows = 0;
    for (int row = 0; row < 32; ++row)
      rows |= uint32_t(mismatches(window, patterns, row) == 4) << row;
    return rows;
  }
  uint32_t flags(Window window, const uint32_t* patterns, const uint32_t* offsets) const {
    uint32_t rows = 0;
    int carries[4] = {};
    for (int row = 0; row < 32; ++row) {
      const int sum = mismatches(window, patterns, row) + carries[row % 4] +
                      int(offsets[row % 4] >> row / 4 * 4 & 15);
      if (width == 2) carries[row % 4] = sum / 16;
      rows |= uint32_t(width == 2 ? sum % 16 >= 8 : sum >= 16) << row;
    }
    return rows;
  }
  uint32_t matches(Window window, const uint32_t* patterns, const uint32_t* offsets) const {
    return ~flags(window, patterns, offsets) & (width == 2 ? 0x1fffffff : 0xffffffff);
  }
};

// Makes one model of each class for a patch size. `shortArray` names an array, counted within each
// model, that gets one value too few.
class Models {
 public:
  Models(int width, int height, int shortArray = -1)
      : width_(width), height_(height), shortArray_(shortArray), random_(uint32_t(width)) {
    addTiled();
    addPooled();
    addDense();
    addWeightedDense();
    addCompact();
    addPrototypes();
  }
  std::vector<Model> all;

 private:
  // The score of the step or group that starts at `window`.
  using Step = std::function<int(Window window, const uint32_t* data, const int16_t* table)>;
  struct Layout {
    int steps, columnsPerStep, wordsPerStep, entriesPerStep = 0;
  };

  template <class T>
  std::string field(const std::string& label, std::vector<T> values, int array) const {
    if (array == shortArray_) values.pop_back();
    return label + arrayText(values) + "\n";
  }
  std::string head(const std::string& name, bool longLabels) const {
    return "qbf_" + name + (name == "I04Tld2x4Ftr" ? " 1.01" : " 1.00") +
           "\npatch width =  " + (longLabels ? "   " : "") + std::to_string(width_) +
           "\npatch height = " + (longLabels ? "   " : "") + std::to_string(height_) + "\n";
  }
  // At even widths no nibble is above 7, which keeps the sums of 2 x 4 blocks from carrying.
  Words words(int count) {
    Words values = randomWords(random_, count);
    for (uint32_t& value : values) value &= width_ % 2 == 0 ? 0x77777777 : 0xffffffff;
    return values;
  }
  std::vector<int16_t> shorts(int count) {
    const Words values = randomWords(random_, count);
    return {values.begin(), values.end()};
  }

  void add(const std::string& head, Layout layout, const Step& step,
           const char* dataLabel = "data arr =        ") {
    const Words data = words(layout.steps * layout.wordsPerStep);
    const std::vector<int16_t> table = shorts(layout.steps * layout.entriesPerStep);
    std::string text = head + field(dataLabel, data, 0);
    if (head.starts_with("qbf_I04")) text += field("table =           ", table, 1);
    all.push_back({text + "activity factor = 0.3\n", [=](Window window) {
                     int total = 0;
                     for (int s = 0; s < layout.steps; ++s)
                       total += step(window + s * layout.columnsPerStep,
                                     data.data() + s * layout.wordsPerStep,
                                     table.data() + s * layout.entriesPerStep);
                     return float(total) * 0.3f;
                   }});
  }

  void addTiled() {
    const int columns = width_ / 4 * 4, groups = width_ / 8;
    add(head("L00Tld1x1Ftr", true), {columns, 1, 1},
        [](Window w, auto data, auto) { return std::popcount(*w ^ data[0]); });
    add(head("L01Tld1x1Ftr", true), {columns, 1, 2},
        [](Window w, auto data, auto) { return std::popcount((*w ^ data[0]) & data[1]); });
    add(head("L01Tld2x4Ftr", true), {groups, 8, 13},
        [](Window w, auto data, auto) { return weighed(matchingTiles(w, data + 1), data, 1); });
    add(head("L04Tld2x4Ftr", true), {groups, 8, 16},
        [](Window w, auto data, auto) { return weighed(matchingTiles(w, data), data + 12, 4); });
    add(head("I04Tld2x4Ftr", true), {groups, 8, 12, 128},
        [](Window w, auto data, auto table) { return lookedUp(matchingTiles(w, data), table, 8); });
  }

  void addPooled() {
    using Pool = bool (*)(int upperRow, int lowerRow);
    const std::pair<const char*, Pool> pools[] = {
        {"L01Raa2x2Ftr", [](int upper, int lower) { return upper + lower == 4; }},
        {"L01Rao2x2Ftr", [](int upper, int lower) { return upper == 2 || lower == 2; }},
        {"L01Roo2x2Ftr", [](int upper, int lower) { return upper + lower > 0; }},
        {"L01Sum2x2Ftr", [](int upper, int lower) { return upper + lower >= 2; }}};
    for (const auto& pool : pools)
      add(head(pool.first, true), {width_ / 4, 4, 2}, [=](Window w, auto data, auto) {
        int total = 0;
        for (int cell = 0; cell < 32; ++cell) {
          const auto inRow = [&](int row) {
            return bit(w[cell % 2 * 2], row) + bit(w[cell % 2 * 2 + 1], row);
          };
          total += bit(data[1], cell) &&
                   pool.second(inRow(cell & ~1), inRow(cell | 1)) != bit(data[0], cell);
        }
        return total;
      });
  }

  void addPlanes(const std::string& head, Block block, int planes, int layers = 1) {
    const int cells = block.width * block.height, stepWords = cells + 4 + planes;
    const int steps = std::max(width_ - block.width + 1, 0);
    add(head, {layers, 0, steps * stepWords}, [=](Window w, auto data, auto) {
      int total = 0;
      for (int s = 0; s < steps; ++s, data += stepWords)
        total += weighed(block.matches(w + s, data, data + cells), data + cells + 4, planes);
      return total;
    });
  }

  void addDense() {
    const Block square = {2, 2, height_}, tall = {2, 4, height_};
    const int steps = width_ - 1, nibbles = height_ / 4;
    add(
        head("I04Dns2x2Ftr", true), {steps, 1, 4, 16 * nibbles},
        [=](Window w, auto data, auto table) {
          return lookedUp(square.opposite(w, data), table, nibbles);
        },
        "ptn arr =         ");
    add(head("L01Dns2x4Ftr", true), {steps, 1, 13}, [=](Window w, auto data, auto) {
      return weighed(tall.matches(w, data, data + 9), data + 8, 1);
    });
    add(head("I04Dns2x4Ftr", true), {steps, 1, 12, 16 * nibbles},
        [=](Window w, auto data, auto table) {
          return lookedUp(tall.matches(w, data, data + 8), table, nibbles);
        });
    addPlanes(head("L04Dns2x4Ftr", false), tall, 4);
    addPlanes(head("L04Dns3x3Ftr", false), {3, 3, height_}, 4);
    addPlanes(head("L06Dns3x3Ftr", false), {3, 3, height_}, 6);
    addPlanes(head("L06Dns4x4Ftr", false), {4, 4, height_}, 6);
    addPlanes(head("L06DnsNx4x4Ftr", false) + "layers =          3\n", {4, 4, height_}, 6, 3);

    const Words data = words(8 * steps);
    all.push_back({head("L04Dns2x2Ftr", true) + field("data arr = ", data, 0) +
                       "w shift =  -1.7\nactivity factor = 0.3\n",
                   [=](Window w) {
                     int count = 0, weight = 0;
                     for (int s = 0; s < steps; ++s) {
                       const uint32_t rows = square.opposite(w + s, data.data() + 8 * s);
                       count += std::popcount(rows);
                       weight += weighed(rows, data.data() + 8 * s + 4, 4);
                     }
                     return float(count) * -1.7f + float(weight) * 0.3f;
                   }});
  }

  void addWeightedDense() {
    for (const int side : {3, 4}) {
      const Block block = {side, side, height_};
      const int steps = width_ - side + 1, rows = side == 3 ? 30 : 29;
      const Words patterns = words(side * side * steps), offsets = randomWords(random_, 4 * steps);
      const std::vector<int16_t> factors = shorts(rows * steps);
      all.push_back(
          {head(side == 3 ? "W16Dns3x3Ftr" : "W16Dns4x4Ftr", false) +
               field("ptn arr =         ", patterns, 0) + field("thr arr =         ", offsets, 1) +
               field("ffc arr =         ", factors, 2) + "activity factor = 0.3\nsum offs = 77\n",
           [=](Window w) {
             int sum = -77;
             for (int s = 0; s < steps; ++s) {
               const uint32_t flags =
                   block.flags(w + s, patterns.data() + side * side * s, offsets.data() + 4 * s);
               for (int row = 0; row < rows; ++row)
                 sum += bit(flags, row) * factors[size_t(rows * s + row)];
             }
             return float(sum) * 0.3f;
           }});
    }
  }

  void addCompact() {
    const int width = width_, xOffset = width - 2;
    const std::string offsets =
        "x off =           " + std::to_string(xOffset) + "\ny off =           35\n";
    const auto compacted = [=](Window w, int side, int firstStep, int steps) {
      uint32_t blocks = 0;
      for (int step = 0; step < steps; ++step)
        for (int k = 0; k < 32 / side; ++k) {
          int count = 0;
          for (int c = 0; c < side; ++c)
            count +=
                bitsIn(w[(xOffset + (firstStep + step) * side + c) % width], 3 + side * k, side);
          if (count >= (side == 4 ? 8 : 19 - k % 2)) blocks |= 1u << (side * k + side - 1) >> step;
        }
      return blocks;
    };
    for (const int planes : {1, 4})
      add(head(planes == 1 ? "L01Cpt4x4Ftr" : "L04Cpt4x4Ftr", true) + offsets,
          {1, 0, width / 16 * (1 + planes)}, [=](Window w, auto data, auto) {
            int total = 0;
            for (int word = 0; word < width / 16; ++word, data += 1 + planes)
              total += weighed(compacted(w, 4, 4 * word, 4) ^ data[0], data + 1, planes);
            return total;
          });
    add(head("L04Cpt6x6Ftr", true) + offsets, {1, 0, 5}, [=](Window w, auto data, auto) {
      return weighed(compacted(w, 6, 0, width / 6) ^ data[0], data + 1, 4);
    });
  }

  void addPrototypes() {
    const int width = width_;
    const int16_t half = int16_t(16 * width), quarter = int16_t(8 * width);
    const Words data = randomWords(random_, 6 * width);
    const Words patterns(data.begin(), data.begin() + 3 * width);
    const std::vector<int16_t> votes = {half, 300, -1, 20, half, -7, 99};
    all.push_back({head("CoverFeature", true) + field("ptn arr =         ", patterns, 0) +
                       "tfc arr =         " + arrayText(votes) + "\nactivity factor = 0.3\n",
                   [=](Window w) {
                     int sum = 0;
                     for (int p = 0; p < 3; ++p) {
                       int distance = 0;
                       for (int c = 0; c < width; ++c)
                         distance += std::popcount(w[c] ^ patterns.data()[p * width + c]);
                       sum += (distance <= votes.data()[2 * p] ? 1 : -1) * votes.data()[2 * p + 1];
                     }
                     return float(sum) * 0.3f;
                   }});

    const std::vector<float> factors = {0.1f, -0.7f, 3.3f};
    all.push_back({head("FullFeature", false) + field("mp arr =       ", data, 0) +
                       field("thr arr =      ", std::vector<int16_t>(3, quarter), 1) +
                       "ffc arr =      " + arrayText(factors) + "\n",
                   [=](Window w) {
                     float total = 0;
                     const uint32_t* pair = data.data();
                     for (const float factor : factors) {
                       int distance = 0;
                       for (int c = 0; c < width; ++c, pair += 2)
                         distance += std::popcount((w[c] ^ pair[1]) & pair[0]);
                       total += distance <= quarter ? factor : -factor;
                     }
                     return total;
                   }});
    if (shortArray_ < 0) addLoose("Loose1x8Feature", 8), addLoose("Loose2x4Feature", 4);
  }

  void addLoose(const char* name, int rows) {
    std::vector<int16_t> slices = shorts(3 * 20 + 2);
    for (size_t i = 4; i < slices.size(); i += 3) slices[i] &= 0x7ff;
    slices[0] |= 255;
    all.push_back(
        {head(name, true) + field("data =            ", slices, 0) + "activity factor = 0.3\n",
         [=](Window w) {
           int sum = 0;
           for (const int16_t* slice = slices.data(); slice < slices.data() + 60; slice += 3) {
             int distance = 0;
             for (int i = 0; i < 8; ++i)
               distance += bit(w[(slice[0] & 255) + i / rows], (slice[0] >> 8 & 31) + i % rows) !=
                           bit(uint32_t(slice[1]), i);
             sum += distance <= uint16_t(slice[1]) >> 8 ? slice[2] : -slice[2];
           }
           return float(sum) * 0.3f;
         }});
  }

  int width_, height_, shortArray_;
  std::mt19937 random_;
};

std::string nameOf(const Model& model) { return model.text.substr(0, model.text.find(' ')); }

TEST(BitFeatures, ScoreAsDefinedAloneAndSideBySide) {
  constexpr int32_t windows = 37;
  std::mt19937 random(1);
  const Words row = randomWords(random, windows + qbf_MAX_COLUMNS + qbf_MAX_LANES);
  std::vector<int32_t> backwards;
  for (int32_t x = windows - 1; x >= 0; --x) backwards.push_back(x);

  for (const auto& [width, height] : {std::pair(24, 24), {33, 32}, {45, 19}, {5, 3}, {2, 32}}) {
    for (const Model& model : Models(width, height).all) {
      SCOPED_TRACE(nameOf(model) + " of width " + std::to_string(width));
      const kbs_ObjectRef copy(objectFrom(model.text).as<kbs_Object>());
      const auto& feature = copy.as<qbf_Feature>();
      std::vector<float> expected;
      for (int32_t x = 0; x < windows; ++x) expected.push_back(model.expected(row.data() + x));

      atEveryVectorLevel([&] {
        std::vector<float> scores;
        for (int32_t x = 0; x < windows; ++x) scores.push_back(feature.activity(row.data() + x));
        ASSERT_EQ(scores, expected);
        feature.activities({row.data(), windows}, scores.data());
        ASSERT_EQ(scores, expected);
        qbf_WindowBuffer buffer;
        feature.activities(buffer.gather({row.data(), windows}, backwards, feature.columnsRead()),
                           scores.data());
        ASSERT_EQ(scores, std::vector<float>(expected.rbegin(), expected.rend()));
      });
    }
  }
}

TEST(BitFeatures, WriteWhatTheyRead) {
  const Models models(16, 9);
  EXPECT_EQ(models.all.size(), 27u);
  for (const Model& model : models.all)
    expectForm(model.text, objectFrom(model.text).as<kbs_Object>());
}

TEST(BitFeatures, AnArrayThatIsOneValueShortIsFatal) {
  const Models whole(16, 9);
  for (int array = 0; array < 3; ++array) {
    const Models damaged(16, 9, array);
    for (size_t i = 0; i < damaged.all.size(); ++i) {
      if (damaged.all[i].text == whole.all[i].text) continue;
      SCOPED_TRACE(nameOf(damaged.all[i]));
      EXPECT_FATAL(objectFrom(damaged.all[i].text));
    }
  }
}

TEST(BitFeatures, SizesThatLeadOutsideAWindowAreFatal) {
  const std::string rest = " data arr = " + arrayText(Words(300)) + " activity factor = 1";
  for (const char* start : {
           "qbf_L00Tld1x1Ftr 1.00 patch width = 257 patch height = 8",
           "qbf_L00Tld1x1Ftr 1.00 patch width = -1 patch height = 8",
           "qbf_L04Dns3x3Ftr 1.00 patch width = 3 patch height = 33",
           "qbf_L04Dns3x3Ftr 1.00 patch width = 3 patch height = 1",
           "qbf_L06DnsNx4x4Ftr 1.00 patch width = 7 patch height = 8 layers = 1073741824",
           "qbf_L01Cpt4x4Ftr 1.00 patch width = 16 patch height = 8 x off = 16 y off = 0",
           "qbf_L04Cpt6x6Ftr 1.00 patch width = 6 patch height = 8 x off = -1 y off = 0",
       })
    EXPECT_FATAL(objectFrom(start + rest)) << start;
}

TEST(BitFeatures, TheOlderTileFormKeepsPatternsAndOffsetsApart) {
  const auto older = [](const Words& patterns) {
    return "qbf_I04Tld2x4Ftr 1.00 patch width = 4 patch height = 4 ptn arr = " +
           arrayText(patterns) + " thr arr = " + arrayText(Words{8, 9}) +
           " table = kbs_ShortArr size = 0 ( ) activity factor = 1";
  };
  EXPECT_NE(written(objectFrom(older({1, 2, 3, 4, 5}))).find("( 1, 2, 8, 3, 4, 9, 0 )"),
            std::string::npos);
  EXPECT_FATAL(objectFrom(older({1, 2, 3})));
}

}  // namespace
