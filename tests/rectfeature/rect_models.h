// Hand-made models of rectangle features as texts, and the pattern that they answer to.
#pragma once

#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "support/model_text.h"
#include "support/pictures.h"

namespace rect_models {

// The line break separates the array from the name of the next field.
inline std::string floats(const std::vector<float>& values) {
  return arrayText("kbs_FloatArr", values) + "\n";
}
inline std::string ints(const std::vector<float>& values) {
  return arrayText("kbs_IntArr", values) + "\n";
}

inline std::string header(const std::string& className, const char* version) {
  return className + " " + className + " version = " + version + "\n";
}

inline std::string patchSize(int width, int height) {
  return "patch width = " + std::to_string(width) + " patch height = " + std::to_string(height) +
         "\n";
}

// Each pair takes eight numbers in rects, x0, y0, x1, y1 of one rectangle and then of the other,
// and one number in weights. A default Pairs has none, which gives a feature without any pairs.
struct Pairs {
  std::vector<float> rects;
  std::vector<float> weights;
  int width = 24;
  int height = 24;

  std::string fields() const {
    return patchSize(width, height) + "rct arr = " + ints(rects) + "ffc arr = " + floats(weights) +
           "raw ffc arr = " + floats({});
  }
};

inline std::string dbfSet(const Pairs& pairs) {
  return header("krf_DbfSet", "1.00") + pairs.fields();
}
// Takes one upper and one lower bound for each pair, in the order of the pairs.
inline std::string centipede(const Pairs& pairs, const std::vector<float>& upper,
                             const std::vector<float>& lower) {
  return header("krf_DbfCentipede", "1.00") + pairs.fields() + "uth arr = " + floats(upper) +
         "lth arr = " + floats(lower);
}

// The distances are those between the reference points in picture pixels. With eyes 10 apart in
// the patch, 10 to 40 means scales from 1 to 4, and windows 24 to 96 pixels wide.
inline std::string scanParam(float smallest = 10, float largest = 40, float factor = 1.1f) {
  return header("krf_ScanParam", "1.00") +
         "ref grid base = 0.1 min ref distance = " + std::to_string(smallest) +
         " max ref distance = " + std::to_string(largest) +
         " scale step factor = " + std::to_string(factor) + "\n";
}

// Two eyes, 10 pixels apart in a patch of 24.
inline std::string eyesAndPatch(const std::string& param = scanParam()) {
  return "ref cluster = kge_Cluster2D 1.00 size = 2 ( 7, 7 ) ( 17, 7 )\nref id arr = " +
         ints({0, 1}) + patchSize(24, 24) + "preferred scan param = " + param;
}

// Needs one threshold for each stage. The patch text must bring the reference points, the patch
// size and the scan parameters, in this order.
inline std::string cascade(const std::vector<std::string>& stages,
                           const std::vector<float>& thresholds,
                           const std::string& patch = eyesAndPatch()) {
  return header("krf_CascadeFeature", "1.02") + "feature arr = " + collectionText(stages) +
         "thr arr = " + floats(thresholds) + patch + "slp arr = " + floats({});
}

inline std::string localCascade(const std::vector<std::string>& stages,
                                const std::vector<float>& thresholds, int side) {
  return header("krf_LocalCascadeFeature", "1.00") + "feature arr = " + collectionText(stages) +
         "thr arr = " + floats(thresholds) + patchSize(side, side);
}

// Takes one angle in radians for each feature.
inline std::string slantDetector(const std::vector<std::string>& features,
                                 const std::vector<float>& angles) {
  return header("krf_SlantDetector", "1.00") + "feature arr = " + collectionText(features) +
         "thr arr = " + floats({}) + "angle arr = " + floats(angles) +
         "tag arr = \"tag\" end_of_list\n" + eyesAndPatch();
}

// The corners are in patch coordinates and mark the lines between pixels, so a block from 3 to 10
// is 7 pixels wide.
struct Block {
  float x0, y0, x1, y1;
  uint8_t grey;
};

// Nothing in it is symmetric: a bright and a dark eye above a bright mouth.
inline constexpr uint8_t background = 128;  // of a flat picture
inline constexpr Block pattern[] = {{3, 3, 10, 10, 240}, {14, 3, 21, 10, 16}, {6, 15, 18, 20, 240}};

// One pair for each side of the block: the strip inside it against the strip outside.
inline Pairs edgesOf(const Block& block, int side = 24) {
  // A block needs 2 pixels of room on each side, or the outer strips leave the patch. The sign of
  // the weight makes a matching edge count as +0.25 for bright and dark blocks alike, so that a
  // full match sums to 1.
  const auto [x0, y0, x1, y1, grey] = block;
  const float weight = grey > background ? 0.25f : -0.25f;
  // clang-format off
  return {{x0, y0, x0 + 2, y1,  x0 - 2, y0, x0, y1,    x1 - 2, y0, x1, y1,  x1, y0, x1 + 2, y1,
           x0, y0, x1, y0 + 2,  x0, y0 - 2, x1, y0,    x0, y1 - 2, x1, y1,  x0, y1, x1, y1 + 2},
          {weight, weight, weight, weight}, side, side};
  // clang-format on
}

// Accepts a window only when all twelve edges of the pattern are in their places.
inline std::string patternCascade(const std::string& patch = eyesAndPatch()) {
  // The matching edges of the first block add up to 0.25, 0.5, 0.75 and 1, each a little above its
  // lower bound, while the upper bound of 9 is out of reach. The thresholds of 0.9 in the other
  // stages fail as soon as one edge is missing.
  return cascade({centipede(edgesOf(pattern[0]), {9, 9, 9, 9}, {0.2f, 0.4f, 0.7f, 0.9f}),
                  dbfSet(edgesOf(pattern[1])), dbfSet(edgesOf(pattern[2]))},
                 {0.4f, 0.9f, 0.9f}, patch);
}

struct Planted {
  float x, y;  // the window's corner
  float scale = 1;
  float degrees = 0;  // about the window's centre, clockwise
  bool mirrored = false;
};

// Goes through the picture and maps each pixel back into the patch, so enlarged or turned blocks
// get no holes. Pixels outside the blocks stay as they are, which lets several patterns share a
// picture.
inline void plant(kim_ByteImage& picture, const Planted& at) {
  const double angle = at.degrees * M_PI / 180;
  for (int32_t y = 0; y < picture.height(); ++y) {
    for (int32_t x = 0; x < picture.width(); ++x) {
      // The half pixel fits the rectangles of an integral image, which start after their corner.
      // For a window at 20, the block from 3 to 10 fills the columns 24 to 30.
      const double dx = (x - 0.5 - at.x) / at.scale - 12;
      const double dy = (y - 0.5 - at.y) / at.scale - 12;
      double u = 12 + dx * std::cos(angle) + dy * std::sin(angle);
      const double v = 12 - dx * std::sin(angle) + dy * std::cos(angle);
      // Reflects about 11.5, so the block from 3 to 10 comes to lie from 13 to 20.
      if (at.mirrored) u = 23 - u;
      for (const Block& block : pattern)
        if (u > block.x0 && u < block.x1 && v > block.y0 && v < block.y1)
          picture(x, y) = block.grey;
    }
  }
}

}  // namespace rect_models
