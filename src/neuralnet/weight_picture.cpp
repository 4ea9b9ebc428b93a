// Pictures of trained weights: in the cell of a node a green bar for each weight and a red one for
// the threshold, up or down from the middle line.
#include <cmath>

#include "kernel/runtime/convert.h"
#include "neuralnet/fast_mlp_net.h"
#include "neuralnet/mlp_net.h"
#include "tensor/float_vec.h"

void knn_MlpNode::drawWeights(kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                              int32_t height, float weightScale, float thresholdScale) const {
  kgr_GraphicsPtr colours;
  colours.assign(target.clone());
  kts_FloatVec lengths;
  // Scaling works on a copy, so the trained weights stay as they are.
  lengths = weightArr;
  if (weightScale != 0)
    lengths *= weightScale;
  else
    lengths.normalize();

  colours->setColor(255, 255, 255);
  target.fillRect(x, y, width, height);
  target.fillRect(x + 1, y + 1, width - 2, height - 2);
  const int32_t middle = y + krt_toInt32(0.5f * float(height));
  target.drawLine(x, middle, x + width, middle);

  // One place more than there are weights, for the threshold. A width of 126 and five weights give
  // a pitch of 120 / 6 = 20 and bars 15 thick; they start at x + 4, x + 24 and so on, the
  // threshold at x + 104.
  const float pitch = float(width - 6) / float(lengths.size() + 1);
  const int32_t thickness = krt_toInt32(double(pitch) * 0.75);
  const auto drawBar = [&](int32_t i, float length) {
    const int32_t left = krt_toInt32(float(i) * pitch + float(x + 4));
    // y grows downwards, so positive lengths go up: in a cell of height 100 at y = 0, a length of
    // 0.2 ends at 30 and one of -0.2 at 70. The difference is taken in 64 bits because a huge
    // length could overflow 32; the next line then cuts it to the cell.
    const int64_t end = int64_t(middle) - krt_toInt32(float(height) * length);
    const int32_t top = int32_t(std::min<int64_t>(std::max<int64_t>(end, y), y + height));
    // With many weights the thickness may come out as 0; one line keeps the bar visible.
    for (int32_t k = 0; k < (thickness == 0 ? 1 : thickness); ++k)
      target.drawLine(left + k, top, left + k, middle);
  };
  colours->setColor(0, 255, 0);
  for (int32_t i = 0; i < lengths.size(); ++i) drawBar(i, lengths[i]);
  colours->setColor(255, 0, 0);
  drawBar(lengths.size(), threshold * (thresholdScale != 0 ? thresholdScale : 0.1f));
}

void knn_MlpNode::drawScaled(kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                             int32_t height) const {
  drawWeights(target, x, y, width, height, 0, 0);
}

void knn_MlpNode::draw(kgr_Graphics& target, int32_t x, int32_t y) const {
  drawScaled(target, x, y, 128, 128);
}

// The largest weight of the layer fills half a cell, so that its nodes can be compared.
void knn_MlpLayer::drawScaled(kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                              int32_t height) const {
  // Also keeps the division by nodeCount_ below from dividing by 0.
  if (nodeCount_ == 0) return;
  // A single node has nothing to be compared with and gets a fixed scale of 0.5 / 2 = 0.25 for
  // weights and threshold.
  float weight = nodes_.size() < 2 ? 2 : 0;
  float threshold = weight;
  if (nodes_.size() >= 2)
    for (const knn_MlpNode& node : nodes_) {
      // Starting from 0, this finds the largest magnitude. If it is 4, the scale is 0.125 and that
      // weight's bar is half a cell long.
      weight = std::max({weight, node.weightArr.max(), -node.weightArr.min()});
      threshold = std::max(threshold, std::fabs(node.threshold));
    }
  const int32_t cell = width / nodeCount_;
  // When all are 0 there is nothing to divide by; a scale of 0 makes drawWeights choose its own.
  for (int32_t i = 0; i < nodes_.size(); ++i)
    nodes_[i].drawWeights(target, x + i * cell, y, cell, height, weight == 0 ? 0 : 0.5f / weight,
                          threshold == 0 ? 0 : 0.5f / threshold);
}

void knn_MlpLayer::draw(kgr_Graphics& target, int32_t x, int32_t y) const {
  drawScaled(target, x, y, target.width() - x, target.height() - y);
}

void knn_MlpNet::drawScaled(kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                            int32_t height) const {
  if (layerCount() == 0) return;
  // Whole pixels: a height of 100 and three layers give bands of 33 and leave the last row empty.
  // The first layer is on top.
  const int32_t band = height / layerCount();
  for (int32_t i = 0; i < layerCount(); ++i)
    layers_[i].drawScaled(target, x, y + i * band, width, band);
}

void knn_MlpNet::draw(kgr_Graphics& target, int32_t x, int32_t y) const {
  drawScaled(target, x, y, target.width() - x, target.height() - y);
}

void knn_FastMlpNet::drawScaled(kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                                int32_t height) const {
  // Draws a temporary ordinary net converted from this one, so each call pays for a whole
  // conversion.
  knn_MlpNet(*this).drawScaled(target, x, y, width, height);
}

void knn_FastMlpNet::draw(kgr_Graphics& target, int32_t x, int32_t y) const {
  knn_MlpNet(*this).draw(target, x, y);
}
