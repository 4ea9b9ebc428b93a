// The perceptron: the sigmoid of a weighted sum of the input, less a threshold.
#pragma once

#include "neuralnet/net.h"

class knn_MlpLearnParam;

class knn_MlpNode : public kbs_ObjectImpl<knn_MlpNode, knn_Node> {
 public:
  knn_MlpNode() = default;
  // A copy takes the weights and the threshold, not the state of a training.
  knn_MlpNode(const knn_MlpNode& other)
      : kbs_ObjectImpl(other), weightArr(other.weightArr), threshold(other.threshold) {}
  knn_MlpNode& operator=(const knn_MlpNode& other);

  void fields(kbs_FieldIo& io);

  int32_t inputSize() const override { return weightArr.size(); }
  int32_t outputSize() const override { return 1; }
  void setInputSize(int32_t size);  // another size sets all weights to 0
  // Draws the weights from a generator in that state; returns the state it leaves.
  uint32_t randomize(uint32_t state);

  void draw(kgr_Graphics& target, int32_t x, int32_t y) const override;
  void drawScaled(kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                  int32_t height) const override;
  // A scale of 0 stands for: weights as a vector of length 1, a tenth of the threshold.
  void drawWeights(kgr_Graphics& target, int32_t x, int32_t y, int32_t width, int32_t height,
                   float weightScale, float thresholdScale) const;

  float activate(const kbs_FloatArr& input) override;
  float activateSum(float weightedInput);  // for those who have added it up already
  float firstOutput(const kbs_FloatArr& input) override { return activate(input); }

  using knn_Net::trainSample;
  using knn_Net::trainWeighted;
  float trainSample(const kbs_FloatArr& input, float target, const kbs_Object& param) override;
  float trainWeighted(const kbs_Object& inputs, const kbs_FloatArr& labels,
                      const kbs_FloatArr& weights, const kbs_Object& param) override;
  // Corrects the weights by the error of the latest output. This node's share in the errors of its
  // inputs is added to backErrors.
  void update(const kbs_FloatArr& input, float error, const knn_MlpLearnParam& param,
              kbs_FloatArr& backErrors);

  kbs_FloatArr weightArr;
  float threshold = 0;

 private:
  void descend(const kbs_FloatArr& input, float step, const knn_MlpLearnParam& param);

  float lastOutput_ = 0;
  kbs_FloatArr previousSteps_;  // for the momentum; empty until there is one
  float previousThresholdStep_ = 0;
};
