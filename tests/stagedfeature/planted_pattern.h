// A pattern of 4 x 4 cells without any symmetry, and hand-made models that answer to it.
#pragma once

#include <initializer_list>
#include <string>

#include "graph/spatial_graph.h"
#include "image/preprocess/warp.h"
#include "support/model_text.h"
#include "support/pictures.h"
#include "support/stream_forms.h"

namespace planted {

constexpr int32_t signs = 0x2d17;  // bit 4 * row + column: the cell is bright
constexpr int32_t side = 16;       // of the pattern at scale 1, and of the features' patch

inline void plant(kim_ByteImage& picture, int32_t left, int32_t top, int32_t cell = side / 4,
                  int32_t bits = signs) {
  for (int32_t y = 0; y < 4 * cell; ++y)
    for (int32_t x = 0; x < 4 * cell; ++x)
      picture(left + x, top + y) = (bits >> (y / cell * 4 + x / cell) & 1) ? 200 : 56;
}

inline kim_ByteImage warped(const kim_ByteImage& picture, const kts_Float2DAlt& map,
                            int32_t newSide) {
  kim_ByteImage result;
  kim_warp(result, picture, map, newSide, newSide, 0, true);
  return result;
}

// The nodes get the ids 0, 1 and so on.
inline kgp_SpatialGraph graphOf(std::initializer_list<kts_Float2DVec> points) {
  kgp_SpatialGraph graph;
  for (const kts_Float2DVec& point : points) {
    kgp_SpatialNode& node = *graph.appendNode();
    node.id = graph.nodeCount() - 1;
    node.position = kts_Float3DVec(point);
  }
  return graph;
}

inline kgp_SpatialGraph mapped(kgp_SpatialGraph graph, const kts_Float2DAlt& map) {
  graph.transform2D(map, kgp_ALL_NODES).principalMat = kts_Float3DMat::diagonal(1);
  return graph;
}

inline float largestDistance(const kgp_SpatialGraph& a, const kgp_SpatialGraph& b) {
  double largest = a.nodeCount() == b.nodeCount() ? 0 : INFINITY;
  for (int32_t i = 0; i < std::min(a.nodeCount(), b.nodeCount()); ++i) {
    const double distance = kts_Float2DVec(a.node(i).position - b.node(i).position).norm();
    if (!(distance <= largest)) largest = distance;
  }
  return float(largest);
}

inline std::string specsText(const std::string& family, int32_t pan = 0) {
  return family + "_Specs 1.00 tilt = 0 pan = " + std::to_string(pan) +
         " roll = 0 tilt dev = 0 pan dev = 0 roll dev = 15 trans dev = 0.5 scale dev = 0" +
         (family == "qcf" ? " color format = qcf_YUV0\n" : "\n");
}

// The activity is 100 from that argument on, and -1 below it.
inline std::string stepTables(int32_t threshold) {
  std::string thresholds = std::to_string(threshold);
  for (int32_t i = 1; i < 15; ++i) thresholds += "," + std::to_string(threshold);
  return "thr arr = (" + thresholds + ")\nact arr = (-1,0,0,0,0,0,0,0,0,0,0,0,0,0,0,100)\n" +
         "act shift = 16\n";
}

inline const std::string oneStage =
    "rej thr arr = kbs_FloatArr size = 1 ( 0 ) fpr arr = kbs_FloatArr size = 0 ( ) specs = ";

// These pass a window that correlates with the pattern by 0.75, with confidence 100.
inline std::string quadBody(const std::string& specs, int32_t bits, const std::string& colour) {
  return " 1.00 patch width = 16 patch height = 16 min variance = 20\n"
         "stage size arr = kbs_ShortArr size = 1 ( 1 )\n" +
         oneStage + specs +
         "active stages = 1\nx = 0 y = 0 w = 4 h = 4 sig = " + std::to_string(bits) + colour +
         " arg weight = 100 arg offset = 0\n" + stepTables(75);
}
inline std::string greyQuad(int32_t bits = signs) {
  return "qlf_CompactQuadFeature" + quadBody(specsText("qlf"), bits, "");
}
inline std::string colourQuad(int32_t channel, int32_t pan = 0) {
  return "qcf_QuadFeature" +
         quadBody(specsText("qcf", pan), signs, " color = " + std::to_string(channel));
}

// Passes stripes whose phase goes on by (kx, ky) 256ths of a turn from one cell of 2 x 2 to the
// next.
inline std::string greyWave(int32_t kx, int32_t ky) {
  return "qlf_CompactWaveFeature 1.00 patch width = 16 patch height = 16 min variance = 20\n"
         "cols = 8 stage size arr = kbs_ShortArr size = 1 ( 1 )\n"
         "acc thr arr = kbs_FloatArr size = 0 ( )\n" +
         oneStage + specsText("qlf") +
         "active stages = 1\nx = 0 y = 0 w = 2 h = 2 kx = " + std::to_string(kx) +
         " ky = " + std::to_string(ky) +
         " gauss start = 0 gauss step = 0 arg weight = 200 arg offset = 0\n" + stepTables(60);
}

// Makes patches of that size in which the nodes 0 and 1 lie level, 32 pixels apart.
inline std::string trafoText(int32_t patchSide) {
  return "qlf_PatchImageTrafo 1.00 ref graph = " + written(graphOf({{0, 0}, {1, 0}})) +
         " depth fit = false full warp = false width = " + std::to_string(patchSide) +
         " height = " + std::to_string(patchSide) + " ref distance = 32 offset = ( 0, 0 )\n";
}

}  // namespace planted
