/*
 * Stores, initialises and evaluates a single perceptron. An activation adds up weights times
 * inputs, subtracts the threshold and returns the sigmoid of that. It also keeps the result in
 * lastOutput_, from which a later update computes its correction, so the two must come in pairs.
 */
#include "neuralnet/mlp_node.h"

#include <bit>

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"
#include "neuralnet/sigmoid.h"

KBS_CLASS(knn_MlpNode, knn_Node);

knn_MlpNode& knn_MlpNode::operator=(const knn_MlpNode& other) {
  weightArr = other.weightArr;
  threshold = other.threshold;
  return *this;
}

void knn_MlpNode::fields(kbs_FieldIo& io) {
  if (io.bareVersion(101) < 101) knn_readActivatorType(io);
  io("threshold =      ", threshold);
  io("weight arr =     ", weightArr);
}

void knn_MlpNode::setInputSize(int32_t size) {
  if (weightArr.size() == size) return;
  weightArr.setSize(size);
  weightArr.fill(0);
}

// A shift register of 16 bits, fed back from the bits of 0x8013, moves 16 times for each weight.
uint32_t knn_MlpNode::randomize(uint32_t state) {
  for (float& weight : weightArr) {
    // A register of 0 has no bit to feed back and would stay 0, so it starts from 1 instead.
    state &= 0xffff;
    if (state == 0) state = 1;
    for (int i = 0; i < 16; ++i)
      state = state >> 1 | uint32_t(std::popcount(state & 0x8013) & 1) << 15;
    // States 1 to 65535 give weights between -1 and 1, both excluded: 49152 gives 0.5.
    weight = float(int32_t(state) - 32768) * (1 / 32768.0f);
  }
  threshold = 0;
  // The remembered steps belong to the weights just replaced.
  previousThresholdStep_ = 0;
  previousSteps_.clear();
  return state;
}

float knn_MlpNode::activateSum(float weightedInput) {
  return lastOutput_ = knn_sigmoid(weightedInput - threshold);
}

float knn_MlpNode::activate(const kbs_FloatArr& input) {
  krt_require(input.size() >= weightArr.size());
  return activateSum(kbs_dotProductFloat(input.data(), weightArr.data(), weightArr.size()));
}
