/*
 * Tests small networks that take the place of stored jets in a graph. Each node's network turns
 * the two magnitudes of a jet into a score, and a graph averages these scores or passes them to
 * one more network. Networks are built from text, and expected values come from running an equal
 * network directly, so the tests needn't know how a node computes its output.
 */
#include "cue/graph_image_relator.h"
#include "cue/trafo.h"
#include "gabor/graph_train_param.h"
#include "gabor/network_graph.h"
#include "gabor/on_demand_jet_image.h"
#include "geometry/cluster3d.h"
#include "image/byte_image.h"
#include "kernel/runtime/mem_in_stream.h"
#include "make_jets.h"
#include "neuralnet/mlp_net.h"
#include "support/expect_fatal.h"

namespace {

// A network of one node that weighs two magnitudes.
std::string netText(const std::string& weights) {
  return "kbs_ObjectRef to knn_MlpNet 1.01\n1.01\ninnodes = 2\n"
         "layer 0: knn_MlpLayer 1.02 innodes = 2 outnodes = 1\n"
         "node 0: knn_MlpNode 1.01\nthreshold = 0\nweight arr = kbs_FloatArr size = 2 ( " +
         weights + " )\nend_of_list\n";
}

// One level and two directions make two kernels, matching the two inputs of each network.
const std::string bankText =
    "kgc_GaborParam kgc_GaborParam version = 1.00\nlevels = 1 directions = 2 maximum = 1 "
    "factor = 1 sigma = 4 precision = 5\n";

kbs_ObjectRef netOf(const std::string& weights) {
  // The text has a name so that its bytes outlive the stream that reads them.
  const std::string text = netText(weights);
  ksm_MemInStream in(text.data(), text.size(), ksm_TEXT);
  kbs_ObjectRef net;
  net.read(in);
  return net;
}

float outputOf(const std::string& weights, float a, float b) {
  const kbs_ObjectRef net = netOf(weights);
  kbs_FloatArr input(2);
  input[0] = a;
  input[1] = b;
  return net.as<knn_Net>().firstOutput(input);
}

// Holds one jet and three networks. The weights in outputs must repeat those given to nets, in the
// same order, and the inputs 0.5 and 2 must repeat the jet's magnitudes.
struct Networks : testing::Test {
  Networks() {
    jet.bank = faceBank(1, 2);
    jet.setSize(2);
    jet.coeffArr[0] = {0.5f, kbs_Phase(1000)};
    jet.coeffArr[1] = {2, kbs_Phase(2000)};
    nets.readFromString(("kgc_AbsNetCueArr kgc_AbsNetCueArr version = 1.00\ngabor param = " +
                         bankText + "net arr = kbs_ObjectArr size = 3\n" + netText("1, 0") +
                         netText("0, 1") + netText("-1, 0.5"))
                            .c_str());
  }
  kgc_APhCue jet;
  kgc_AbsNetCueArr nets;
  const float outputs[3] = {outputOf("1, 0", 0.5f, 2), outputOf("0, 1", 0.5f, 2),
                            outputOf("-1, 0.5", 0.5f, 2)};
};

TEST_F(Networks, JudgeTheMagnitudesOfAJet) {
  kgc_AbsCue magnitudes;
  magnitudes.copy(jet);
  // Otherwise networks taken in the wrong order could go unnoticed.
  ASSERT_NE(outputs[0], outputs[1]);
  for (int32_t i = 0; i < 3; ++i) {
    EXPECT_EQ(nets.element(i).similarity(jet), outputs[i]);
    // Phases play no part, so the jet and its bare magnitudes must score the same.
    EXPECT_EQ(nets.element(i).similarity(magnitudes), outputs[i]);
  }
  // The whole array scores as the mean over its networks.
  EXPECT_NEAR(nets.similarity(jet), (outputs[0] + outputs[1] + outputs[2]) / 3, 1e-6);
  EXPECT_FATAL(nets.element(3));
  EXPECT_FATAL(nets.element(0).similarity(nets));
  // A cue without a network has nothing to judge with, and refuses.
  EXPECT_FATAL(kgc_AbsNetCue().similarity(jet));
}

TEST_F(Networks, MakeOneScoreOfAGraph) {
  kgc_NetIntegrator integrator;
  // The temporary reference keeps the network alive until the copy is done.
  integrator.copy(*netOf("3, -1").object);
  kbs_FloatArr sims(2);
  sims[0] = 0.25f;
  sims[1] = 0.5f;
  EXPECT_EQ(integrator.integrate(sims), outputOf("3, -1", 0.25f, 0.5f));
  integrator.clear();
  // After clear no network is left, which is fatal rather than a score of 0.
  EXPECT_FATAL(integrator.integrate(sims));
  EXPECT_FATAL(integrator.copy(jet));

  kgc_AbsNetGraph graph;
  // The graph takes its bank from its cues, so it can't answer before they are set.
  EXPECT_FATAL(graph.gaborParam());
  graph.cueCollectionRef.setClone(nets);
  EXPECT_STREQ(graph.newTrafo(kvc_SUB_PIXEL_TRAFO)->classId().name, "kgc_AbsPyrTrf");
}

// The nodes judge the jets at their places in a picture; another network has the last word.
TEST_F(Networks, ScoreAPicture) {
  kim_ByteImage picture;
  picture.setSize(64, 64);
  // The squares reach about 16.8 million, which fits int32_t, and the cast keeps the low 8 bits,
  // giving a picture with varied detail.
  for (int32_t i = 0; i < picture.size(); ++i) picture.data()[i] = uint8_t(i * i / 77);
  kgc_APhSpcCueImg image;
  image.setImage(picture, nets.bank());
  const auto cluster = krt_new<kge_Cluster3D>();
  const auto integrator = krt_new<kgc_NetIntegrator>();
  integrator->netRef = netOf("3, -2");
  kbs_FloatArr sims(3);
  for (int32_t i = 0; i < 3; ++i) {
    cluster->append(kts_Float3DVec(float(10 + 10 * i), 20, 5));
    // Node i lies at x = 10 + 10 * i, y = 20. The expected score uses the jet there, while the
    // third coordinate of the cluster plays no part in it.
    sims[i] = nets.element(i).similarity(image.cueAt(float(10 + 10 * i), 20));
  }
  kgc_AbsNetGraph graph;
  graph.cueCollectionRef.setClone(nets);
  graph.clusterRef.object = cluster;
  // Without an integrator the graph's score is the mean of its nodes.
  EXPECT_NEAR(kvc_GraphImageRelator().relate(graph, image), sims.mean(), 1e-6);
  graph.integratorRef.object = integrator;
  // Once set, the integrator replaces the mean. The sims must be in node order, as its weights
  // differ.
  EXPECT_EQ(kvc_GraphImageRelator().relate(graph, image), integrator->integrate(sims));
}

TEST(GraphTrainParam, ComparesItsValues) {
  kgc_TrainDataParam a, b;
  EXPECT_TRUE(a == b);
  a.scaleFactor = 0.5f;
  // One differing value is enough, and copy must carry it over for the two to be equal again.
  EXPECT_FALSE(a == b);
  b.copy(a);
  EXPECT_TRUE(a == b);
  a.gaborParam = faceBank();
  EXPECT_FALSE(a == b);

  kgc_NetGraphTrainParam c, d;
  c.rawNodeNet.setInputSize(5);
  EXPECT_TRUE(c == d);  // networks are not compared
  c.learnParam.learnFactor = 0.5f;
  EXPECT_FALSE(c == d);
}

}  // namespace
