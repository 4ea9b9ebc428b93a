// Everything that gives an output for an input vector and learns from samples: networks of
// perceptrons, a single perceptron, a vote of networks. What a class does not offer is fatal.
#pragma once

#include "graphics/graphics.h"
#include "kernel/basic/float_arr.h"

class knn_Net : public kbs_ObjectImpl<knn_Net, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);

  virtual int32_t inputSize() const = 0;
  virtual int32_t outputSize() const = 0;

  // A picture of the weights: a band for each layer, a cell for each node, a bar for each weight.
  virtual void draw(kgr_Graphics& target, int32_t x, int32_t y) const;
  virtual void drawScaled(kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                          int32_t height) const;

  // The output belongs to the network and lasts until the next evaluation. An input shorter than
  // the network needs is fatal.
  virtual const kbs_FloatArr& evaluate(const kbs_FloatArr& input);
  virtual float firstOutput(const kbs_FloatArr& input);

  // Learn one sample; they return the output before that. The class of `param` depends on the
  // network: knn_MlpLearnParam for perceptrons, knn_AdaBoostParam for the boosted classifier.
  virtual const kbs_FloatArr& trainSample(const kbs_FloatArr& input, const kbs_FloatArr& target,
                                          const kbs_Object& param);
  virtual float trainSample(const kbs_FloatArr& input, float target, const kbs_Object& param);

  // Learn a set of samples (see knn_sampleVector), with the same weight for each or given ones;
  // they return the weighted error.
  virtual float train(const kbs_Object& inputs, const kbs_FloatArrArr& targets,
                      const kbs_Object& param);
  virtual float train(const kbs_Object& inputs, const kbs_FloatArr& labels,
                      const kbs_Object& param);
  virtual float trainWeighted(const kbs_Object& inputs, const kbs_FloatArrArr& targets,
                              const kbs_FloatArr& weights, const kbs_Object& param);
  virtual float trainWeighted(const kbs_Object& inputs, const kbs_FloatArr& labels,
                              const kbs_FloatArr& weights, const kbs_Object& param);
};

class knn_Node : public kbs_ObjectImpl<knn_Node, knn_Net> {
 public:
  ksm_OutStream& write(ksm_OutStream& out) const override;  // a node has no version line of a net
  ksm_InStream& read(ksm_InStream& in) override;

  virtual float activate(const kbs_FloatArr& input) = 0;
};

class knn_Layer : public kbs_ObjectImpl<knn_Layer, kbs_Object> {
 public:
  virtual int32_t inputSize() const = 0;
  virtual int32_t nodeCount() const = 0;
  virtual void draw(kgr_Graphics& target, int32_t x, int32_t y) const;
  virtual void drawScaled(kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                          int32_t height) const;
  virtual const kbs_FloatArr& evaluate(const kbs_FloatArr& input) = 0;
};

// Old streams name the function of a node or layer. There is only one left: the name is read and
// dropped.
void knn_readActivatorType(kbs_FieldIo& io);
