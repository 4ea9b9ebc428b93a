// Model texts of bit features, and pictures with patterns that they answer to.
#pragma once

#include <algorithm>
#include <random>
#include <sstream>
#include <string>
#include <vector>

#include "bitfeature/scan/scanner.h"
#include "support/model_text.h"
#include "support/pictures.h"

// Words above INT32_MAX keep their bits but are written as negative numbers: 0XFFFFFFFF becomes
// -1.
inline std::string arrayText(const std::vector<uint32_t>& words) {
  return arrayText("kbs_IntArr", std::vector<int32_t>(words.begin(), words.end()));
}
inline std::string arrayText(const std::vector<int16_t>& values) {
  return arrayText("kbs_ShortArr", values);
}
inline std::string arrayText(const std::vector<float>& values) {
  return arrayText("kbs_FloatArr", values);
}

inline std::vector<uint32_t> randomWords(std::mt19937& random, int32_t count) {
  // A negative count is taken as zero and gives an empty array.
  std::vector<uint32_t> words(size_t(std::max(count, 0)));
  for (uint32_t& word : words) word = uint32_t(random());
  return words;
}

inline std::string patternFeatureText(const char* className, int32_t side,
                                      const std::vector<uint32_t>& data, float factor) {
  const std::string size = std::to_string(side);
  // The parentheses matter: className is a plain pointer and cannot be added to a literal, so the
  // right side has to become a std::string first.
  return className + (" 1.00 patch width = " + size) + " patch height = " + size +
         " data arr = " + arrayText(data) + " activity factor = " + std::to_string(factor) + "\n";
}

inline std::string cascadeText(const std::vector<std::string>& stages,
                               const std::vector<float>& thresholds) {
  // The stage texts and the thresholds are written as they come, one array after the other, so the
  // caller has to keep them in the same order.
  return "qbf_Cascade 1.00 feature arr = " + collectionText(stages) +
         "thr arr = " + arrayText(thresholds) + " info = \"\"\n";
}

inline std::string bitParamText(int32_t outer, int32_t inner) {
  return "qbf_BitParam 1.01 outer radius = " + std::to_string(outer) +
         " inner radius = " + std::to_string(inner) + "\n";
}

// Nodes with the ids 0, 1, ...
inline std::string graphText(const std::vector<kts_Float2DVec>& points) {
  std::ostringstream text;
  // The nodes lie in a plane, each with a third coordinate of 0, and no edges are written.
  text << "kgp_SpatialGraph 1.01 raw tag = \"\" spatial tag = \"\"\n"
          "principal mat = kts_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) )\nnodes:\n";
  for (size_t id = 0; id < points.size(); ++id)
    text << "id = " << id << " bf = 0X80000000 pos = ( " << points[id].x << ", " << points[id].y
         << ", 0 )\n";
  return text.str() + "end_of_nodes edges: end_of_edges\n";
}

struct ScanModel {
  std::string feature;
  std::string bitParam = bitParamText(4, 1);
  // Ten such steps double the scale, as 1.07177 to the tenth power is about 2.
  float scaleStep = 1.07177f;
  float overlap = 0.25f;
  int32_t stride = 1;
  int32_t level = 0;

  // The reference nodes are 12 pixels apart.
  std::string fields(const char* featureLabel) const {
    // The caller passes the label in front of the feature, so the same fields can also serve a
    // model that names this field differently.
    std::ostringstream text;
    text << "patch width = -1 patch height = -1 min def scale = 1 max def scale = -1 scale step = "
         << scaleStep << " overlap thr = " << overlap << " border width = 6 border height = 8\n"
         << "bit param = " << bitParam << ' ' << featureLabel << feature
         << " ref graph = " << graphText({{6, 8}, {18, 8}}) << "ref id 1 = 0 ref id 2 = 1\n"
         << "pre scan stride = " << stride << " pre scan level = " << level
         << " pre filter = false\n";
    return text.str();
  }
  std::string text() const { return "qbf_ScanDetector 1.04 " + fields("feature = "); }
};

// Six cells of 4 pixels. It has to stay below 32 for the shift that builds the column mask further
// down.
inline constexpr int32_t patternSide = 24;

// Six by six black and white cells; each seed gives another pattern.
inline void plantPattern(kim_ByteImage& picture, uint32_t seed, int32_t left, int32_t top,
                         int32_t scale = 1) {
  std::mt19937 random(seed);
  // One word for each row of cells, of which the lowest six bits are used.
  const std::vector<uint32_t> rows = randomWords(random, 6);
  // A cell is 4 * scale pixels wide and high. At scale 1 the pixel x = 9 lies in cell 9 / 4 = 2
  // and takes bit 2 of its row: 250 if it is set, 5 if not. The caller has to leave room for 24 *
  // scale pixels from left and top.
  for (int32_t y = 0; y < patternSide * scale; ++y)
    for (int32_t x = 0; x < patternSide * scale; ++x)
      picture(left + x, top + y) = rows[size_t(y / (4 * scale))] >> (x / (4 * scale)) & 1 ? 250 : 5;
}

// Scores 1 on that pattern, and less than 0 from a fifth of wrong bits on.
inline std::string patternDetectorText(uint32_t seed, const qbf_BitParam& param = {4, 1}) {
  // The pattern lies in the middle of 72 by 72 pixels, with 24 flat pixels on each side, so bit
  // features near its edge still find their surroundings inside the picture.
  kim_ByteImage picture = flatPicture(3 * patternSide, 3 * patternSide);
  plantPattern(picture, seed, patternSide, patternSide);
  qbf_Scanner scanner;
  // The data are taken from the scanner itself and not worked out by hand, so they fit whatever
  // bits it computes for this param. A picture scanned with another param would not match them.
  scanner.init(picture, param);
  scanner.setPosition(patternSide, patternSide);
  std::vector<uint32_t> data;
  // Each column gives two words, its bits and a mask of the 24 lowest bits, so the feature gets 48
  // words in all.
  for (int32_t x = 0; x < patternSide; ++x)
    data.insert(data.end(), {scanner.columnWords()[x], (1u << patternSide) - 1});
  return cascadeText({patternFeatureText("qbf_L01Tld1x1Ftr", patternSide, data, -0.0175f)}, {-2});
}
