/*
 * Evaluates a network with one hidden layer from matrices. weightArr_ is the flat form that
 * streams carry; prepare unpacks it into hidden_ and output_, so it must run after each change of
 * the sizes or weights. read and copy turn a knn_MlpNet into this form through assignMlp. evaluate
 * passes the input through both layers and returns a reference to outputs that the next evaluation
 * overwrites.
 */
#include "neuralnet/fast_mlp_net.h"

#include "kernel/runtime/object_class.h"
#include "neuralnet/mlp_net.h"
#include "neuralnet/sigmoid.h"

KBS_CLASS(knn_FastMlpNet, knn_Net);

void knn_FastMlpNet::fields(kbs_FieldIo& io) {
  io.valueVersion(100);
  io("in nodes =     ", inputSize_);
  io("hidden nodes = ", hiddenSize_);
  io("out nodes =    ", outputSize_);
  io("weight arr =   ", weightArr_);
  if (io.reading()) prepare();
}

void knn_FastMlpNet::prepare() {
  krt_require(inputSize_ >= 0 && hiddenSize_ >= 0 && outputSize_ >= 0);
  // Each node takes its input weights and a threshold: 2 inputs, 3 hidden nodes and 1 output need
  // 3 * 3 + 1 * 4 = 13 values. In 32 bits, large sizes from a stream could wrap and pass the
  // check.
  const uint64_t hidden = uint64_t(hiddenSize_) * (uint64_t(inputSize_) + 1);
  const uint64_t output = uint64_t(outputSize_) * (uint64_t(hiddenSize_) + 1);
  krt_require(hidden + output <= uint64_t(weightArr_.size()));
  // The inner call runs first and returns where the output layer's weights begin.
  output_.assign(hidden_.assign(weightArr_.data(), inputSize_, hiddenSize_), hiddenSize_,
                 outputSize_);
}

// Returns where the weights of the next layer begin.
const float* knn_FastMlpNet::Layer::assign(const float* from, int32_t inputSize,
                                           int32_t nodeCount) {
  weights.setSize(nodeCount, inputSize);
  thresholds.setSize(nodeCount);
  outputs.setSize(nodeCount);
  for (int32_t i = 0; i < nodeCount; ++i) {
    weights.setRow(i, from);
    thresholds[i] = from[inputSize];
    from += int64_t(inputSize) + 1;
  }
  return from;
}

void knn_FastMlpNet::Layer::evaluate(const kbs_FloatArr& input) {
  weights.multiply(input.data(), outputs.data());
  for (int32_t i = 0; i < outputs.size(); ++i) outputs[i] = knn_sigmoid(outputs[i] - thresholds[i]);
}

ksm_InStream& knn_FastMlpNet::read(ksm_InStream& in) {
  // The class id is only peeked at, so whichever read follows still finds it in the stream.
  const kbs_ClassId written = kbs_ClassId::peek(in);
  if (written.isKindOf(knn_MlpNet::descriptor())) {
    knn_MlpNet net;
    net.read(in);
    assignMlp(net);
    return in;
  }
  krt_require(written.isKindOf(descriptor()));
  return kbs_ObjectImpl::read(in);
}

kbs_Object& knn_FastMlpNet::copy(const kbs_Object& other) {
  if (const auto* net = kbs_maybe<knn_MlpNet>(&other)) return assignMlp(*net);
  return kbs_ObjectImpl::copy(other);
}

knn_FastMlpNet& knn_FastMlpNet::assignMlp(const knn_MlpNet& other) {
  krt_require(other.layerCount() == 2);
  // The layers of a network that never saw an input may have no nodes yet.
  knn_MlpNet source = other;
  inputSize_ = source.layer(0).inputSize();
  hiddenSize_ = source.layer(0).nodeCount();
  outputSize_ = source.outputSize();
  weightArr_.setSize(0);
  int32_t size = inputSize_;
  for (int32_t i = 0; i < 2; ++i) {
    source.layer(i).prepare();
    for (const knn_MlpNode& node : source.layer(i).nodes()) {
      // A node may hold more weights than the layer has inputs; just the first ones are kept,
      // since prepare counts on a fixed stride.
      krt_require(node.weightArr.size() >= size);
      for (int32_t k = 0; k < size; ++k) weightArr_.append(node.weightArr[k]);
      weightArr_.append(node.threshold);
    }
    size = hiddenSize_;
  }
  prepare();
  return *this;
}

const kbs_FloatArr& knn_FastMlpNet::evaluate(const kbs_FloatArr& input) {
  krt_require(input.size() >= inputSize_);
  hidden_.evaluate(input);
  output_.evaluate(hidden_.outputs);
  return output_.outputs;
}
