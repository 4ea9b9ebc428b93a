#include <gtest/gtest.h>

#include <cmath>

#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_list.h"
#include "neuralnet/activity_scheme.h"
#include "neuralnet/ada_boost_param.h"
#include "neuralnet/boosted_classifier.h"
#include "neuralnet/fast_mlp_net.h"
#include "neuralnet/learn_param.h"
#include "neuralnet/mlp_net.h"
#include "neuralnet/training_samples.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"
#include "support/make_vec.h"
#include "support/stream_forms.h"

namespace {

knn_MlpLearnParam learnParam(float learn, float decay = 0, float momentum = 0) {
  knn_MlpLearnParam param;
  param.learnFactor = learn;
  param.decayFactor = decay;
  param.momentumFactor = momentum;
  return param;
}

TEST(MlpTraining, StepsOfANode) {
  const kts_FloatVec input = makeVec({1, 2});
  struct Case {
    knn_MlpLearnParam param;
    float weight, threshold;  // after a step from weights (0.5, 0) and threshold 0.5
  };
  // The output is 0.5, the gradient 0.5 * 0.5 * (1 - 0.5) * learn factor.
  const Case cases[] = {{learnParam(0.5f), 0.5625f, 0.4375f},
                        {learnParam(0, 0.1f), 0.45f, 0.45f},
                        {learnParam(0.5f, 0.1f), 0.5125f, 0.3875f}};
  for (const auto& [param, weight, threshold] : cases) {
    knn_MlpNode node;
    node.weightArr = makeVec({0.5f, 0});
    node.threshold = 0.5f;
    EXPECT_EQ(node.trainSample(input, 1, param), 0.5f);
    EXPECT_FLOAT_EQ(node.weightArr[0], weight);
    EXPECT_FLOAT_EQ(node.threshold, threshold);
  }

  // The step is the float nearest to the gradient, which two roundings would miss.
  knn_MlpNode exact;
  exact.setInputSize(1);
  exact.threshold = -0.5f;
  exact.trainSample(makeVec({1}), 0, learnParam(0.7f));
  EXPECT_EQ(exact.weightArr[0], -0.102396153f);

  // With momentum, a step repeats a part of the gradient before it.
  knn_MlpNode node, plain;
  node.setInputSize(2);
  node.trainSample(input, 1, learnParam(0.5f, 0, 0.9f));
  EXPECT_EQ(node.weightArr[1], 0.125f);
  plain = node;
  node.trainSample(input, 1, learnParam(0.5f, 0, 0.9f));
  plain.trainSample(input, 1, learnParam(0.5f));
  EXPECT_FLOAT_EQ(node.weightArr[1], plain.weightArr[1] + 0.9f * 0.125f);
  EXPECT_FLOAT_EQ(node.threshold, plain.threshold - 0.9f * 0.0625f);
}

// The changes of one training step are the slopes of the squared error, measured by small changes
// of the weights.
TEST(MlpTraining, FollowsTheGradient) {
  knn_MlpNet net;
  net.setInputSize(3);
  for (const int32_t size : {4, 3, 2}) net.addLayer().setNodeCount(size);
  const kts_FloatVec input = makeVec({0.4f, -0.7f, 0.9f});
  const kts_FloatVec target = makeVec({1, 0});
  net.evaluate(input);
  const auto error = [&] {
    const kbs_FloatArr& output = net.evaluate(input);
    return 0.5 * (std::pow(target[0] - output[0], 2.0) + std::pow(target[1] - output[1], 2.0));
  };
  knn_MlpNet trained = net;
  trained.trainSample(input, target, learnParam(1));
  for (int32_t l = 0; l < 3; ++l)
    for (int32_t j = 0; j < net.layer(l).nodeCount(); ++j) {
      knn_MlpNode& node = net.layer(l).node(j);
      const knn_MlpNode& after = trained.layer(l).node(j);
      const auto check = [&](float& value, float newValue) {
        const float kept = value;
        value = kept + 0.01f;
        const double above = error();
        value = kept - 0.01f;
        const double slope = (above - error()) / 0.02;
        value = kept;
        EXPECT_NEAR(newValue - kept, -slope, 0.004 + 0.1 * std::fabs(slope)) << l << " " << j;
      };
      for (int32_t i = 0; i < node.inputSize(); ++i) check(node.weightArr[i], after.weightArr[i]);
      check(node.threshold, after.threshold);
    }
}

TEST(MlpTraining, LearnsExclusiveOr) {
  kts_FloatVecArr inputs(4);
  kbs_FloatArr labels(4);
  kbs_FloatArrArr targets;
  targets.setSize(4);
  for (int32_t i = 0; i < 4; ++i) {
    inputs[i] = makeVec({float(i & 1), float(i >> 1)});
    labels[i] = float(i == 1 || i == 2);
    targets[i].append(labels[i]);
  }
  const auto freshNet = [] {
    knn_MlpNet net;
    net.setInputSize(2);
    net.addLayer().setNodeCount(4);
    net.addLayer().setNodeCount(1);
    return net;
  };
  knn_MlpNet net = freshNet();
  const auto squaredError = [&] {
    float sum = 0;
    for (int32_t i = 0; i < 4; ++i) sum += std::pow(net.firstOutput(inputs[i]) - labels[i], 2.0f);
    return sum / 4;
  };
  const float before = squaredError();
  float after = before;
  for (int run = 0; run < 20; ++run) after = net.train(inputs, labels, learnParam(2, 0, 0.5f));
  EXPECT_GT(before, 0.2f);
  EXPECT_LT(after, 0.01f);
  EXPECT_LT(squaredError(), 0.01f);
  for (int32_t i = 0; i < 4; ++i) EXPECT_EQ(net.firstOutput(inputs[i]) > 0.5f, labels[i] > 0.5f);

  float outputs[4];
  for (int32_t i = 0; i < 4; ++i) outputs[i] = net.firstOutput(inputs[i]);
  expectBits("neuralnet trained outputs", outputs, 4);

  // Vectors of one target are the same task.
  knn_MlpNet byLabel = freshNet(), byTarget = freshNet();
  EXPECT_EQ(byLabel.train(inputs, labels, learnParam(1)),
            byTarget.train(inputs, targets, learnParam(1)));
  EXPECT_EQ(written(byLabel), written(byTarget));

  knn_MlpNet open;  // the first target tells the size of its output
  open.addLayer();
  open.trainSample(inputs[0], targets[0], learnParam(1));
  EXPECT_EQ(open.outputSize(), 1);

  EXPECT_FATAL(net.train(inputs, labels, knn_TrainParam()));
  EXPECT_FATAL(net.trainWeighted(inputs, labels, kbs_FloatArr(5), learnParam(1)));
  EXPECT_FATAL(knn_MlpNet().trainSample(inputs[0], 1, learnParam(1)));
  EXPECT_FATAL(knn_MlpNet().trainSample(inputs[0], targets[0], learnParam(1)));
}

TEST(MlpTraining, EndsOnAnErrorThatIsNoNumber) {
  kts_FloatVecArr inputs(1);
  inputs[0] = makeVec({1});
  kbs_FloatArr labels(1);
  labels[0] = NAN;
  knn_MlpNode node;
  node.setInputSize(1);
  EXPECT_TRUE(std::isnan(node.train(inputs, labels, learnParam(1))));
}

TEST(TrainingSamples, FromEveryKindOfSet) {
  kts_FloatVecArr vectors(2);
  vectors[1] = makeVec({7});
  kbs_FloatArrArr arrays;
  arrays.setSize(2);
  arrays[1] = vectors[1];
  kbs_ObjectArr objects;
  objects.setSize(2);
  objects[1].setClone(vectors[1]);
  kbs_ObjectList list(objects);
  for (const kbs_Object* samples :
       std::initializer_list<const kbs_Object*>{&vectors, &arrays, &objects, &list}) {
    EXPECT_EQ(knn_sampleVector(*samples, 1)[0], 7);
    EXPECT_FATAL(knn_sampleVector(*samples, 2));
  }
  EXPECT_FATAL(knn_sampleVector(kbs_IntArr(3), 0));
}

// Cuts the line of numbers in two at the best place: the weakest of learners.
class Stump : public knn_Net {
 public:
  krt_TmplPtr<kbs_Object> clone() const override { return krt_new<Stump>(*this); }
  int32_t inputSize() const override { return 1; }
  int32_t outputSize() const override { return 1; }
  float firstOutput(const kbs_FloatArr& input) override {
    return (input[0] > place_) == upperIsYes_ ? 1.0f : 0.0f;
  }
  float trainWeighted(const kbs_Object& inputs, const kbs_FloatArr& labels,
                      const kbs_FloatArr& weights, const kbs_Object&) override {
    Stump best;
    float least = 1;
    for (place_ = -1; place_ < 1; place_ += 0.05f)
      for (const bool upper : {false, true}) {
        upperIsYes_ = upper;
        const float error = knn_weightedError(*this, inputs, labels, weights, 0.5f);
        if (error < least) best = *this, least = error;
      }
    *this = best;
    return least;
  }

 private:
  float place_ = 0;
  bool upperIsYes_ = true;
};

// Numbers near zero: no single cut tells them from the others, a vote of cuts does.
class Boosting : public testing::Test {
 protected:
  Boosting() {
    std::mt19937 random(4);
    std::uniform_real_distribution<float> place(-1, 1);
    inputs.setSize(200);
    for (kts_FloatVec& input : inputs) {
      input = makeVec({place(random)});
      labels.append(std::fabs(input[0]) < 0.35f ? 1.0f : 0.0f);
    }
    param.maxClassifiers = 20;
    param.seedNetwork.setClone(Stump());
    param.seedLearnParam.setClone(learnParam(0.5f));
  }

  kts_FloatVecArr inputs;
  kbs_FloatArr labels;
  knn_AdaBoostParam param;
};

TEST_F(Boosting, AVoteIsBetterThanItsNetworks) {
  Stump alone;
  EXPECT_GT(alone.train(inputs, labels, param), 0.2f);
  knn_BoostedClassifier classifier;
  EXPECT_LT(classifier.train(inputs, labels, param), 0.03f);
  EXPECT_EQ(classifier.classifiers().size(), 20);
  EXPECT_EQ(classifier.inputSize(), 1);
  EXPECT_NEAR(classifier.classifierWeights().sum(), 1, 1e-5);
  EXPECT_NEAR(classifier.sampleWeights().sum(), 1, 1e-5);

  const krt_TmplPtr<kbs_Object> clone = classifier.clone();
  EXPECT_EQ(kbs_as<knn_Net>(*clone).firstOutput(makeVec({0})), 0);
  expectForm("knn_BoostedClassifier 1.01\nknn_BoostedClassifier version = 1.00\n", classifier);
}

TEST_F(Boosting, GivesWeightToErrorsAndAVoteToGoodNetworks) {
  knn_BoostedClassifier classifier;
  const auto network = [&](int32_t i) -> knn_Net& {
    return kbs_as<knn_Net>(*classifier.classifiers().elementPtr(i));
  };
  // What a network got wrong weighs as much as all the rest for the next one.
  param.maxClassifiers = 1;
  classifier.train(inputs, labels, param);
  EXPECT_NEAR(knn_weightedError(network(0), inputs, labels, classifier.sampleWeights(), 0.5f), 0.5,
              1e-4);

  param.maxClassifiers = 3;
  classifier.train(inputs, labels, param);
  EXPECT_EQ(classifier.classifiers().size(), 3);
  const kbs_FloatArr& votes = classifier.classifierWeights();
  EXPECT_GT(std::fabs(votes[0] - votes[1]), 0.01f);
  for (const float x : {-0.9f, 0.0f, 0.9f}) {
    float yes = 0;
    for (int32_t i = 0; i < 3; ++i) yes += votes[i] * network(i).firstOutput(makeVec({x}));
    EXPECT_FLOAT_EQ(classifier.firstOutput(makeVec({x})), yes);
  }
}

TEST_F(Boosting, Limits) {
  knn_BoostedClassifier classifier;
  for (const int32_t rounds : {0, -5}) {
    param.maxClassifiers = rounds;
    EXPECT_NEAR(classifier.train(inputs, labels, param), 0.5, 1e-5);  // all that should be yes
    EXPECT_EQ(classifier.classifiers().size(), 0);
  }
  param.maxClassifiers = INT32_MAX;  // from a file: must not be allocated at once
  param.minWeight = 100;
  EXPECT_NEAR(classifier.train(inputs, labels, param), 0.5, 1e-5);

  // A network without errors ends in a finite vote.
  param.maxClassifiers = 3;
  param.minWeight = 0;
  knn_MlpNode node;
  node.setInputSize(1);
  param.seedNetwork.setClone(node);
  for (int32_t i = 0; i < labels.size(); ++i) {
    labels[i] = float(i % 2);
    inputs[i] = makeVec({labels[i] * 20 - 10});
  }
  EXPECT_EQ(classifier.train(inputs, labels, param), 0);
  EXPECT_EQ(classifier.classifiers().size(), 3);
  EXPECT_NEAR(classifier.firstOutput(makeVec({10})), 1, 1e-5);
  EXPECT_NEAR(classifier.classifierWeights().sum(), 1, 1e-5);

  EXPECT_FATAL(classifier.train(inputs, labels, learnParam(1)));
  param.seedNetwork.setClone(knn_FastMlpNet());
  EXPECT_FATAL(classifier.train(inputs, labels, param));
  param.seedNetwork.clear();
  EXPECT_FATAL(classifier.train(inputs, labels, param));
}

TEST(TrainingRecords, StreamFormsAndEquality) {
  knn_MlpLearnParam learn;
  expectForm(
      "knn_MlpLearnParam knn_LearnParam version = 1.00\n"
      "knn_MlpLearnParam version = 1.00\n"
      "learn factor =     0.5\n"
      "decay factor =    0.25\n"
      "momentum factor = 0.125\n",
      learn);
  EXPECT_TRUE(learn == learnParam(0.5f, 0.25f, 0.125f));
  EXPECT_FALSE(learn == learnParam(0.5f, 0.25f, 0.12f));

  knn_TrainParam train;
  readFrom(
      "knn_TrainParam knn_TrainParam version = 1.00\nno improve epochs = 5 max epochs = 6 "
      "min error = 0.5",
      train);
  EXPECT_EQ(written(train),
            "knn_TrainParam knn_TrainParam version = 1.01\n"
            "no improve epochs = 5\n"
            "max epochs =        6\n"
            "min error =         0.5\n"
            "test fraction =     0.25\n"
            "shuffle =           true\n");
  EXPECT_FALSE(train == knn_TrainParam());

  knn_ActivityScheme scheme;
  expectForm(
      "knn_ActivityScheme knn_ActivityScheme version = 1.00\n"
      "pos distance =    1\n"
      "neg distance =    2\n"
      "pattern type =    3\n"
      "positions =        4\n"
      "border distance = 5\n",
      scheme);
  knn_ActivityScheme other = scheme;
  EXPECT_TRUE(scheme == other);
  other.positions = 5;
  EXPECT_FALSE(scheme == other);

  knn_AdaBoostParam boost;
  expectForm(
      "knn_AdaBoostParam knn_AdaBoostParam version = 1.00\n"
      "max classifiers =  5\n"
      "min weight =       0.5\n"
      "seed network =     kbs_ObjectRef to NULL \n"
      "seed learn param = kbs_ObjectRef to knn_TrainParam knn_TrainParam version = 1.01\n"
      "no improve epochs = 5\n"
      "max epochs =        6\n"
      "min error =         0.5\n"
      "test fraction =     0.25\n"
      "shuffle =           true\n"
      "\n",
      boost);
  EXPECT_TRUE(boost == knn_AdaBoostParam());
}

}  // namespace
