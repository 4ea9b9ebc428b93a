/*
 * Keeps a row of nodes and computes their outputs together. The size setters drop nodes that no
 * longer fit, prepare makes them again on demand, and both stream forms allow for a layer without
 * any. evaluate calls prepare first, then fills outputs_, whose size must follow the nodes.
 */
#include "neuralnet/mlp_layer.h"

#include <cstdio>

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(knn_MlpLayer, knn_Layer);

void knn_MlpLayer::fields(kbs_FieldIo& io) {
  const int32_t version = io.inlineVersion(102);
  io.label(" innodes = ");
  io.value(inputSize_);
  io.label(" outnodes = ");
  io.value(nodeCount_);
  krt_require(inputSize_ >= 0 && nodeCount_ >= 0);
  // Version 101 has an activator type between the sizes and the nodes, which must be consumed for
  // the nodes to be found.
  if (version == 101) knn_readActivatorType(io);
  io.isText() ? textFields(io) : binaryFields(io);
  if (io.reading()) outputs_.setSize(nodes_.size());
}

void knn_MlpLayer::textFields(kbs_FieldIo& io) {
  if (io.reading()) {
    nodes_.clearArr();
    if (io.in().acceptKeyword("prenatal")) return;
    // A node takes at least a byte of text, so a count beyond the bytes left is refused before
    // memory is set aside for it.
    krt_require(nodeCount_ <= io.in().bytesLeft());
    nodes_.setSize(nodeCount_);
  } else {
    io.text(nodes_.size() == 0 ? " prenatal\n" : "\n");
  }
  for (int32_t i = 0; i < nodes_.size(); ++i) {
    char label[32];
    std::snprintf(label, sizeof label, "node %i: ", i);
    io(label, nodes_[i]);
  }
}

void knn_MlpLayer::binaryFields(kbs_FieldIo& io) {
  if (io.reading()) {
    constexpr uint64_t emptyNode = 24;  // bytes
    const int32_t count = io.in().readCount(emptyNode);
    krt_require(count == 0 || count == nodeCount_);
    nodes_.clearArr();
    nodes_.setSize(count);
  } else {
    io.out().writeI32(nodes_.size());
  }
  for (knn_MlpNode& node : nodes_) io.value(node);
}

void knn_MlpLayer::clear() {
  nodes_.clearArr();
  outputs_.clearArr();
}

void knn_MlpLayer::setInputSize(int32_t size) {
  krt_require(size >= 0);
  if (inputSize_ != size) clear();
  inputSize_ = size;
}

void knn_MlpLayer::setNodeCount(int32_t count) {
  krt_require(count >= 0);
  if (nodeCount_ != count) clear();
  nodeCount_ = count;
}

void knn_MlpLayer::build() {
  nodes_.setSize(nodeCount_);
  for (knn_MlpNode& node : nodes_) node.setInputSize(inputSize_);
  outputs_.setSize(nodeCount_);
}

void knn_MlpLayer::prepare() {
  if (nodes_.size() == nodeCount_) return;
  build();
  // The seed is fixed and each node passes its state on to the next, so equal sizes start from
  // equal weights.
  uint32_t state = 0x1234;
  for (knn_MlpNode& node : nodes_) state = node.randomize(state);
}

const kbs_FloatArr& knn_MlpLayer::evaluate(const kbs_FloatArr& input) {
  prepare();
  kbs_dotProducts(nodes_.size(), outputs_.data(), [&](int32_t i) {
    const kbs_FloatArr& weights = nodes_[i].weightArr;
    krt_require(input.size() >= weights.size());
    return kbs_FloatPair{input.data(), weights.data(), weights.size()};
  });
  // outputs_ holds the bare sums until here; each is replaced by its node's activation.
  for (int32_t i = 0; i < nodes_.size(); ++i) outputs_[i] = nodes_[i].activateSum(outputs_[i]);
  return outputs_;
}
