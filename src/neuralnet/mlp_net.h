// The multilayer perceptron: layers in a row, each on the outputs of the one before.
#pragma once

#include "kernel/basic/node_list.h"
#include "neuralnet/mlp_layer.h"

class knn_FastMlpNet;

// Layer 0 takes the input and the last layer gives the output. Training works on what the latest
// evaluate left in the layers and nodes, so one object can serve just one evaluation or training
// step at a time.
class knn_MlpNet : public kbs_ObjectImpl<knn_MlpNet, knn_Net> {
 public:
  knn_MlpNet() = default;
  explicit knn_MlpNet(const knn_FastMlpNet& other) { assignFast(other); }
  knn_MlpNet& assignFast(const knn_FastMlpNet& other);

  void fields(kbs_FieldIo& io);
  kbs_Object& copy(const kbs_Object& other) override;  // also takes a fast one
  void clear() override;

  int32_t inputSize() const override { return inputSize_; }  // 0 until the first input tells it
  int32_t outputSize() const override;
  void setInputSize(int32_t size);
  int32_t layerCount() const { return layers_.size(); }
  knn_MlpLayer& layer(int32_t i) { return layers_[i]; }
  const knn_MlpLayer& layer(int32_t i) const { return layers_[i]; }
  knn_MlpLayer& addLayer();  // behind the last; its node count is still 0

  void draw(kgr_Graphics& target, int32_t x, int32_t y) const override;
  void drawScaled(kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                  int32_t height) const override;

  const kbs_FloatArr& evaluate(const kbs_FloatArr& input) override;

  using knn_Net::train;
  // Returns the output from before the correction. While the net has no output nodes, the last
  // layer first gets as many as the target has elements.
  const kbs_FloatArr& trainSample(const kbs_FloatArr& input, const kbs_FloatArr& target,
                                  const kbs_Object& param) override;
  // Needs exactly one output: unlike the form with a target vector, it does not set the node count
  // of the last layer.
  float trainSample(const kbs_FloatArr& input, float target, const kbs_Object& param) override;
  float trainWeighted(const kbs_Object& inputs, const kbs_FloatArrArr& targets,
                      const kbs_FloatArr& weights, const kbs_Object& param) override;
  float trainWeighted(const kbs_Object& inputs, const kbs_FloatArr& labels,
                      const kbs_FloatArr& weights, const kbs_Object& param) override;

 private:
  void writeLayers(ksm_OutStream& out) const;
  void readLayers(ksm_InStream& in);
  // Goes from the last layer to the first and changes the weights on the way. An evaluate of the
  // same input must come just before, since the nodes compute with their stored outputs.
  void backPropagate(const kbs_FloatArr& input, const kbs_FloatArr& errors,
                     const kbs_Object& param);

  int32_t inputSize_ = 0;
  kbs_NodeList<knn_MlpLayer> layers_;
};
