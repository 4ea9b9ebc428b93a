#include "neuralnet/fast_mlp_net.h"

#include "kernel/basic/dot_product.h"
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
  const uint64_t hidden = uint64_t(hiddenSize_) * (uint64_t(inputSize_) + 1);
  const uint64_t output = uint64_t(outputSize_) * (uint64_t(hiddenSize_) + 1);
  krt_require(hidden + output <= uint64_t(weightArr_.size()));
  hiddenOutputs_.setSize(hiddenSize_);
  outputs_.setSize(outputSize_);
}

ksm_InStream& knn_FastMlpNet::read(ksm_InStream& in) {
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
      krt_require(node.weightArr.size() >= size);
      for (int32_t k = 0; k < size; ++k) weightArr_.append(node.weightArr[k]);
      weightArr_.append(node.threshold);
    }
    size = hiddenSize_;
  }
  prepare();
  return *this;
}

// Returns where the weights of the next layer begin.
static const float* evaluateLayer(const kbs_FloatArr& input, int32_t inputSize,
                                  const float* weights, kbs_FloatArr& outputs) {
  const int64_t stride = int64_t(inputSize) + 1;
  kbs_dotProducts(outputs.size(), outputs.data(), [&](int32_t i) {
    return kbs_FloatPair{input.data(), weights + i * stride, inputSize};
  });
  for (float& output : outputs) {
    output = knn_sigmoid(output - weights[inputSize]);
    weights += stride;
  }
  return weights;
}

const kbs_FloatArr& knn_FastMlpNet::evaluate(const kbs_FloatArr& input) {
  krt_require(input.size() >= inputSize_);
  const float* next = evaluateLayer(input, inputSize_, weightArr_.data(), hiddenOutputs_);
  evaluateLayer(hiddenOutputs_, hiddenSize_, next, outputs_);
  return outputs_;
}
