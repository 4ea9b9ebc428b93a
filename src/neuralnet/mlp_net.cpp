/*
 * Chains layers so that the outputs of one are the inputs of the next. A new layer takes its input
 * size from the layer before it, so that one's node count must be set first. Binary streams give
 * the number of layers ahead, while text ends them with a keyword. copy also unpacks a
 * knn_FastMlpNet, and evaluate fits a network without an input size to the input it gets.
 */
#include "neuralnet/mlp_net.h"

#include <cstdio>

#include "kernel/runtime/object_class.h"
#include "neuralnet/fast_mlp_net.h"

KBS_CLASS(knn_MlpNet, knn_Net);

void knn_MlpNet::fields(kbs_FieldIo& io) {
  io.bareVersion(101);
  io("innodes = ", inputSize_);
  krt_require(inputSize_ >= 0);
  io.reading() ? readLayers(io.in()) : writeLayers(io.out());
}

// In text a prenatal layer has a short form of its own: "layer 0: prenatal 5 nodes".
void knn_MlpNet::writeLayers(ksm_OutStream& out) const {
  if (!out.isText()) out.writeI32(layerCount());
  for (int32_t i = 0; i < layerCount(); ++i) {
    char text[64];
    std::snprintf(text, sizeof text, "layer %i: ", i);
    if (out.isText()) out.writeText(text);
    // Binary streams have no short form: knn_MlpLayer writes a count of 0 nodes there.
    if (out.isText() && layers_[i].nodes().size() == 0) {
      std::snprintf(text, sizeof text, "prenatal %i nodes ", layers_[i].nodeCount());
      out.writeText(text);
    } else {
      layers_[i].write(out);
    }
    if (out.isText()) out.writeText("\n");
  }
  if (out.isText()) out.writeText("end_of_list\n");
}

void knn_MlpNet::readLayers(ksm_InStream& in) {
  layers_.clear();
  if (!in.isText()) {
    constexpr uint64_t emptyLayer = 22;  // bytes
    const int32_t count = in.readCount(emptyLayer);
    for (int32_t i = 0; i < count; ++i) layers_.append().read(in);
    return;
  }
  while (!in.acceptKeyword("end_of_list")) {
    char label[32];
    std::snprintf(label, sizeof label, "layer %i:", layerCount());
    in.expectKeyword(label);
    // The short form leaves out the input size, which addLayer has already derived: with 5 nodes
    // in the layer before, it is 5.
    knn_MlpLayer& layer = addLayer();
    if (in.acceptKeyword("prenatal")) {
      int32_t nodeCount;
      in.readI32(nodeCount);
      in.expectKeyword("nodes");
      layer.setNodeCount(nodeCount);
    } else {
      layer.read(in);
    }
  }
}

kbs_Object& knn_MlpNet::copy(const kbs_Object& other) {
  if (const auto* fast = kbs_maybe<knn_FastMlpNet>(&other)) return assignFast(*fast);
  return kbs_ObjectImpl::copy(other);
}

void knn_MlpNet::clear() {
  layers_.clear();
  inputSize_ = 0;
}

int32_t knn_MlpNet::outputSize() const {
  return layerCount() > 0 ? layers_[layerCount() - 1].nodeCount() : 0;
}

void knn_MlpNet::setInputSize(int32_t size) {
  if (inputSize_ == size) return;
  inputSize_ = size;
  // Only the first layer sees the network's input; a new size drops its nodes and their weights.
  if (layerCount() > 0) layers_[0].setInputSize(size);
}

knn_MlpLayer& knn_MlpNet::addLayer() {
  const int32_t size = layerCount() > 0 ? outputSize() : inputSize_;
  knn_MlpLayer& layer = layers_.append();
  layer.setInputSize(size);
  return layer;
}

knn_MlpNet& knn_MlpNet::assignFast(const knn_FastMlpNet& other) {
  clear();
  setInputSize(other.inputSize());
  const float* from = other.weightArr().data();
  for (const int32_t nodeCount : {other.hiddenSize(), other.outputSize()}) {
    knn_MlpLayer& layer = addLayer();
    layer.setNodeCount(nodeCount);
    layer.build();
    for (int32_t j = 0; j < nodeCount; ++j) {
      knn_MlpNode& node = layer.node(j);
      // With 2 inputs a node takes 3 values: two weights, then the threshold.
      std::copy_n(from, layer.inputSize(), node.weightArr.begin());
      from += layer.inputSize();
      node.threshold = *from++;
    }
  }
  return *this;
}

const kbs_FloatArr& knn_MlpNet::evaluate(const kbs_FloatArr& input) {
  if (inputSize_ == 0) setInputSize(input.size());
  // Without layers the input itself comes back; otherwise the result refers to the last layer's
  // outputs, which its next evaluation overwrites.
  const kbs_FloatArr* output = &input;
  for (int32_t i = 0; i < layerCount(); ++i) output = &layers_[i].evaluate(*output);
  return *output;
}
