// A perceptron with exactly one hidden layer, kept as one array of weights: the quick form of a
// trained knn_MlpNet. It gives the same outputs and cannot be trained.
#pragma once

#include "kernel/basic/lane_rows.h"
#include "neuralnet/net.h"

class knn_MlpNet;

class knn_FastMlpNet : public kbs_ObjectImpl<knn_FastMlpNet, knn_Net> {
 public:
  void fields(kbs_FieldIo& io);
  ksm_InStream& read(ksm_InStream& in) override;       // also takes a knn_MlpNet of two layers
  kbs_Object& copy(const kbs_Object& other) override;  // the same
  knn_FastMlpNet& assignMlp(const knn_MlpNet& other);
  void clear() override { *this = knn_FastMlpNet(); }

  int32_t inputSize() const override { return inputSize_; }
  int32_t hiddenSize() const { return hiddenSize_; }
  int32_t outputSize() const override { return outputSize_; }
  // Node by node, first the hidden ones: the weights of its inputs, then its threshold.
  const kbs_FloatArr& weightArr() const { return weightArr_; }

  void draw(kgr_Graphics& target, int32_t x, int32_t y) const override;
  void drawScaled(kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                  int32_t height) const override;

  const kbs_FloatArr& evaluate(const kbs_FloatArr& input) override;

 private:
  // A layer laid out for evaluation.
  struct Layer {
    kbs_LaneRows weights;
    kbs_FloatArr thresholds;
    kbs_FloatArr outputs;  // the latest

    const float* assign(const float* from, int32_t inputSize, int32_t nodeCount);
    void evaluate(const kbs_FloatArr& input);
  };

  void prepare();

  int32_t inputSize_ = 0;
  int32_t hiddenSize_ = 0;
  int32_t outputSize_ = 0;
  kbs_FloatArr weightArr_;
  Layer hidden_;
  Layer output_;
};
