// A row of perceptrons on the same input. A layer may know its size only ("prenatal"): the first
// evaluation makes the nodes then, with the same random weights everywhere.
#pragma once

#include "neuralnet/mlp_node.h"

class knn_MlpLayer : public kbs_ObjectImpl<knn_MlpLayer, knn_Layer> {
 public:
  void fields(kbs_FieldIo& io);
  void clear() override;  // the sizes stay

  int32_t inputSize() const override { return inputSize_; }
  int32_t nodeCount() const override { return nodeCount_; }
  void setInputSize(int32_t size);  // another size drops the nodes
  void setNodeCount(int32_t count);

  void build();    // makes missing nodes, with weights of 0
  void prepare();  // makes missing nodes, with random weights
  const krt_TmplArr<knn_MlpNode>& nodes() const { return nodes_; }
  knn_MlpNode& node(int32_t i) { return nodes_[i]; }

  void draw(kgr_Graphics& target, int32_t x, int32_t y) const override;
  void drawScaled(kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                  int32_t height) const override;

  const kbs_FloatArr& evaluate(const kbs_FloatArr& input) override;
  const kbs_FloatArr& outputs() const { return outputs_; }  // of the latest evaluation
  // Corrects the nodes, which must have been evaluated on that input, by an error for each. Returns
  // the errors of the inputs.
  const kbs_FloatArr& backPropagate(const kbs_FloatArr& input, const kbs_FloatArr& errors,
                                    const knn_MlpLearnParam& param);

 private:
  void textFields(kbs_FieldIo& io);
  void binaryFields(kbs_FieldIo& io);

  int32_t inputSize_ = 0;
  int32_t nodeCount_ = 0;
  krt_TmplArr<knn_MlpNode> nodes_;  // nodeCount_ of them or none
  kbs_FloatArr outputs_;
  kbs_FloatArr backErrors_;
};
