/*
 * Checks the layered network and its fast form with one hidden layer, from the sigmoid up to
 * evaluation, conversion and stream forms. Expected outputs come from a plain calculation in
 * double, from fixed numbers or from the other kind of network. Both kinds must give identical
 * floats at every vector level. Damaged streams and inputs of the wrong size must end fatally.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "neuralnet/fast_mlp_net.h"
#include "neuralnet/learn_param.h"
#include "neuralnet/mlp_net.h"
#include "neuralnet/sigmoid.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "support/stream_forms.h"
#include "support/vector_levels.h"

namespace {

// Vectors can be compared with == and are printed by a failing check.
std::vector<float> valuesOf(const kbs_FloatArr& array) { return {array.begin(), array.end()}; }

// Layers of random weights, thresholds too.
knn_MlpNet randomNet(std::initializer_list<int32_t> sizes, std::mt19937& random) {
  knn_MlpNet net;
  net.setInputSize(sizes.begin()[0]);
  // The first size is that of the input and each further one adds a layer: {13, 9, 11, 2} makes
  // three layers.
  for (size_t l = 1; l < sizes.size(); ++l) {
    knn_MlpLayer& layer = net.addLayer();
    layer.setNodeCount(sizes.begin()[l]);
    // Built before the weights are set, so the random ones replace whatever build has put into the
    // nodes.
    layer.build();
    for (int32_t i = 0; i < layer.nodeCount(); ++i) {
      layer.node(i).weightArr = randomVec(layer.inputSize(), random);
      layer.node(i).threshold = randomVec(1, random)[0];
    }
  }
  return net;
}

TEST(Sigmoid, FollowsTheLogisticAndStaysInsideItsBounds) {
  // The sigmoid is an approximation, so it may differ from the true logistic by 0.0031.
  for (float x = -10; x < 10; x += 0.01f)
    EXPECT_NEAR(knn_sigmoid(x), 1 / (1 + std::exp(-double(x))), 0.0031) << x;
  // 2147483648 is one more than a 32-bit int can hold, and infinity fits no integer. Both must
  // still end at the bound, as must their negatives below.
  for (const float x : {10.0f, 40000.0f, 2147483648.0f, INFINITY})
    EXPECT_EQ(knn_sigmoid(x), 0.99999f);
  for (const float x : {-10.5f, -40000.0f, -2147483648.0f, -INFINITY})
    EXPECT_EQ(knn_sigmoid(x), 1e-5f);
}

TEST(MlpNet, APrenatalNetworkDrawsTheSameWeightsEverywhere) {
  const std::string text =
      "knn_MlpNet 1.01\n"
      "1.01\n"
      "innodes = 2\n"
      "layer 0: prenatal 2 nodes \n"
      "end_of_list\n";
  knn_MlpNet net;
  expectForm(text, net);
  EXPECT_EQ(net.outputSize(), 2);
  const std::vector<float> outputs = valuesOf(net.evaluate(makeVec({1, 1})));
  // The text gives no weights, only a number of nodes. These fixed outputs hold only while the
  // drawing of weights yields the same sequence.
  EXPECT_NEAR(outputs[0], 0.256026, 1e-6);
  EXPECT_NEAR(outputs[1], 0.820948, 1e-6);
  const kbs_FloatArr& weights = net.layer(0).node(1).weightArr;
  EXPECT_EQ(valuesOf(weights), (std::vector<float>{0.730255126953125f, 0.796417236328125f}));

  knn_MlpNet back;  // now with its nodes
  // Evaluating has given the layer its nodes, so it is no longer written in the short prenatal
  // form.
  EXPECT_NE(written(net), text);
  readFrom(written(net, ksm_BINARY), back, ksm_BINARY);
  EXPECT_EQ(valuesOf(back.evaluate(makeVec({1, 1}))), outputs);
}

TEST(MlpNet, StreamForm) {
  const std::string text =
      "knn_MlpNet 1.01\n"
      "1.01\n"
      "innodes = 1\n"
      "layer 0: knn_MlpLayer 1.02  innodes = 1 outnodes = 1\n"
      "node 0: knn_MlpNode 1.01\n"
      "threshold =      0.5\n"
      "weight arr =     kbs_FloatArr size = 1 ( 2 )\n"
      "\n"
      "\n"
      "layer 1: prenatal 3 nodes \n"
      "end_of_list\n";
  knn_MlpNet net;
  expectForm(text, net);
  // The prenatal layer states no input size and takes it from the single output of layer 0.
  EXPECT_EQ(net.layer(1).inputSize(), 1);

  // Older forms carry a tag, and a function for layers and nodes.
  const std::string old =
      "knn_MlpNet 1.00 tag = \"eyes\"\n1.01\ninnodes = 1\n"
      "layer 0: knn_MlpLayer 1.01 innodes = 1 outnodes = 1 activator type = knn_Z_ACTIVATOR\n"
      "node 0: knn_MlpNode 1.00 activator type = knn_S_ACTIVATOR threshold = 0.5\n"
      "weight arr = kbs_FloatArr size = 1 ( 2 )\n"
      "layer 1: prenatal 3 nodes end_of_list";
  readFrom(old, net);
  // What only the older form has, the tag and the activators, is dropped when the network is
  // written again.
  EXPECT_EQ(written(net), text);

  const std::pair<const char*, const char*> damages[] = {
      {"1.00 tag", "1.02 tag"},         {"knn_Z", "knn_X"},
      {"layer 1", "layer 2"},           {"end_of_list", ""},
      {"outnodes = 1", "outnodes = 2"}, {"outnodes = 1", "outnodes = -1"},
      {"3 nodes", "-3 nodes"}};
  // Each damage changes the first match in a fresh copy of the old form. They cover an unknown
  // version and activator, a wrong layer number, a lost end, and node counts that are negative or
  // promise a node that does not come.
  for (const auto& [from, to] : damages) {
    std::string damaged = old;
    damaged.replace(damaged.find(from), std::string(from).size(), to);
    EXPECT_FATAL(readFrom(damaged, net)) << to;
  }
}

TEST(MlpNet, EvaluatesLayerByLayer) {
  std::mt19937 random(1);
  knn_MlpNet net = randomNet({13, 9, 11, 2}, random);
  const kts_FloatVec input = randomVec(13, random);
  std::vector<double> values(input.begin(), input.end());
  for (int32_t l = 0; l < 3; ++l) {
    std::vector<double> next;
    for (const knn_MlpNode& node : net.layer(l).nodes()) {
      // The threshold is subtracted from the weighted sum. The sum is kept in double and rounded
      // to float only for the sigmoid, so the network may differ by 1e-5.
      double sum = -node.threshold;
      for (size_t i = 0; i < values.size(); ++i) sum += values[i] * node.weightArr[int64_t(i)];
      next.push_back(knn_sigmoid(float(sum)));
    }
    values = next;
  }
  const kbs_FloatArr& output = net.evaluate(input);
  ASSERT_EQ(output.size(), 2);
  for (size_t i = 0; i < 2; ++i) EXPECT_NEAR(output[int64_t(i)], values[i], 1e-5);
  EXPECT_EQ(net.firstOutput(input), output[0]);
  // One node alone gives the bits that the layer gave.
  EXPECT_EQ(net.layer(0).node(8).firstOutput(input), net.layer(0).outputs()[8]);
  EXPECT_FATAL(net.evaluate(randomVec(12, random)));
}

TEST(MlpNet, TheFirstInputTellsTheSize) {
  knn_MlpNet net;
  // A network without layers hands its input back.
  EXPECT_EQ(valuesOf(net.evaluate(makeVec({3, 4}))), (std::vector<float>{3, 4}));
  EXPECT_FATAL(net.firstOutput(kbs_FloatArr()));
  net.clear();
  net.addLayer().setNodeCount(1);
  // An empty input leaves the size at 0, which still counts as unknown, so the next input may set
  // it to 5.
  net.evaluate(kbs_FloatArr());
  EXPECT_EQ(net.inputSize(), 0);
  net.evaluate(kbs_FloatArr(5));
  EXPECT_EQ(net.inputSize(), 5);
  EXPECT_EQ(net.layer(0).node(0).inputSize(), 5);
  net.layer(0).setNodeCount(0);
  EXPECT_FATAL(net.firstOutput(kbs_FloatArr(5)));  // no output is left of the node
}

TEST(FastMlpNet, GivesTheFloatsOfTheNetworkItCameFrom) {
  atEveryVectorLevel([] {
    std::mt19937 random(2);
    // Sizes such as 17, 35 and 70 are no multiples of 4 or 8, so wide loops have a remainder to
    // deal with. The last case has no inputs at all.
    for (const auto& [in, hidden, out] :
         {std::tuple{1, 1, 1}, {40, 17, 3}, {7, 70, 35}, {0, 2, 1}}) {
      knn_MlpNet net = randomNet({in, hidden, out}, random);
      knn_FastMlpNet fast;
      fast.copy(net);
      // Starts with three layers, so the copy has to remove one as well as fill the others.
      knn_MlpNet again = randomNet({3, 3, 3, 3}, random);
      again.copy(fast);
      EXPECT_EQ(again.layerCount(), 2);
      knn_FastMlpNet read;
      // The fast network also reads the form written by the layered one.
      readFrom(written(net, ksm_BINARY), read, ksm_BINARY);
      const kts_FloatVec input = randomVec(in, random);
      const std::vector<float> expected = valuesOf(net.evaluate(input));
      for (knn_Net* other : {static_cast<knn_Net*>(&fast), static_cast<knn_Net*>(&again),
                             static_cast<knn_Net*>(&read)})
        EXPECT_EQ(valuesOf(other->evaluate(input)), expected);
    }
    knn_MlpNet prenatal;  // is converted with the weights that it is going to draw
    prenatal.setInputSize(4);
    prenatal.addLayer().setNodeCount(3);
    prenatal.addLayer().setNodeCount(2);
    knn_FastMlpNet fast;
    // The copy comes before the first evaluation of prenatal, so both have to arrive at the same
    // weights independently of that order.
    fast.copy(prenatal);
    const kts_FloatVec input = randomVec(4, random);
    EXPECT_EQ(valuesOf(fast.evaluate(input)), valuesOf(prenatal.evaluate(input)));

    // A third layer does not fit the fast network, which has one hidden layer and one output
    // layer.
    prenatal.addLayer().setNodeCount(1);
    EXPECT_FATAL(fast.copy(prenatal));
    EXPECT_FATAL(fast.copy(knn_MlpNode()));
    EXPECT_FATAL(fast.evaluate(randomVec(3, random)));
    EXPECT_FATAL(fast.train(kbs_FloatArrArr(), kbs_FloatArr(), knn_MlpLearnParam()));
  });
}

TEST(FastMlpNet, StreamForm) {
  const std::string text =
      "knn_FastMlpNet 1.01\n"
      "knn_FastMlpNet version = 1.00 \n"
      "in nodes =     2\n"
      "hidden nodes = 1\n"
      "out nodes =    1\n"
      "weight arr =   kbs_FloatArr size = 5 ( 0.5, -0.5, 0, 2, 1 )\n";
  knn_FastMlpNet net;
  expectForm(text, net);
  // Each node's weights are followed by its threshold. The hidden sum is 0.5 - 0.5 - 0 = 0, which
  // gives 0.5; the output sum is 2 * 0.5 - 1 = 0, which gives 0.5 again.
  EXPECT_EQ(net.firstOutput(makeVec({1, 1})), 0.5f);
  // With 3 inputs (3 + 1) * 1 + (1 + 1) * 1 = 6 weights would be needed, but five are there. The
  // largest int overflows as soon as the threshold is added to it.
  for (const char* sizes : {"in nodes =     3", "in nodes =     -1", "in nodes =     2147483647"}) {
    std::string damaged = text;
    damaged.replace(damaged.find("in nodes"), 16, sizes);
    EXPECT_FATAL(readFrom(damaged, net)) << sizes;
  }
  EXPECT_FATAL(readFrom("knn_MlpNode 1.01\n", net));
}

TEST(FastMlpNet, WithoutHiddenNodesOnlyTheThresholdsCount) {
  knn_FastMlpNet net;
  readFrom(
      "knn_FastMlpNet 1.01 knn_FastMlpNet version = 1.00 in nodes = 1 hidden nodes = 0\n"
      "out nodes = 2 weight arr = kbs_FloatArr size = 2 ( 0, 0 )\n",
      net);
  // The two stored values are the thresholds of the output nodes. Both are 0, so each output is
  // the sigmoid of 0.
  EXPECT_EQ(valuesOf(net.evaluate(makeVec({1}))), (std::vector<float>{0.5f, 0.5f}));
}

}  // namespace
