/*
 * Trains copies of a seed network round after round and answers with their weighted vote. Each
 * round learns and is judged on sampleWeights_, which then shift towards the samples it got wrong.
 * A copy and its vote stand at the same index of classifiers_ and classifierWeights_, which
 * firstOutput relies on. The votes are scaled at the end, so that its limit of 0.5 means half of
 * them.
 */
#include "neuralnet/boosted_classifier.h"

#include <cmath>

#include "kernel/runtime/object_class.h"
#include "neuralnet/ada_boost_param.h"
#include "neuralnet/training_samples.h"

KBS_CLASS(knn_BoostedClassifier, knn_Net);

void knn_BoostedClassifier::fields(kbs_FieldIo& io) { io.version(100); }

int32_t knn_BoostedClassifier::inputSize() const {
  return classifiers_.size() > 0 ? classifiers_.elementAs<knn_Net>(0).inputSize() : 0;
}

float knn_BoostedClassifier::firstOutput(const kbs_FloatArr& input) {
  float sum = 0;
  for (int32_t i = 0; i < classifiers_.size(); ++i)
    if (classifiers_.elementAs<knn_Net>(i).firstOutput(input) > 0.5f) sum += classifierWeights_[i];
  return sum;
}

float knn_BoostedClassifier::train(const kbs_Object& inputs, const kbs_FloatArr& labels,
                                   const kbs_Object& param) {
  // With 2 yes among 10 samples, each yes weighs 0.5 / 2 = 0.25 and each no 0.5 / 8 = 0.0625, so
  // either side sums to 0.5.
  const int32_t positive = labels.countGreater(0.5f);
  kbs_FloatArr weights(labels.size());
  for (int32_t i = 0; i < labels.size(); ++i)
    weights[i] = float(0.5 / (labels[i] > 0.5f ? positive : labels.size() - positive));
  return trainWeighted(inputs, labels, weights, param);
}

static void scaleToSumOne(kbs_FloatArr& weights) {
  const float sum = weights.sum();
  if (sum == 0) return;
  for (float& weight : weights) weight *= 1 / sum;
}

// The vote of a network that errs on that part of the samples: log((1 - error) / error) / 2. One
// without errors gets a large vote, not an infinite one.
static float voteFor(float error) {
  // An error of 0.2 gives log(4) / 2, about 0.69; an error of 0 is raised to 1e-12 and gives about
  // 13.8.
  const double bounded = std::min(std::max(double(error), 1e-12), 1 - 1e-12);
  return float(0.5 * std::log((1 - bounded) / bounded));
}

float knn_BoostedClassifier::trainWeighted(const kbs_Object& inputs, const kbs_FloatArr& labels,
                                           const kbs_FloatArr& weights, const kbs_Object& param) {
  const auto& boostParam = kbs_as<knn_AdaBoostParam>(param);
  krt_require(labels.size() == weights.size());
  classifiers_.clear();
  classifierWeights_.clear();
  sampleWeights_ = weights;
  for (int32_t round = 0; round < boostParam.maxClassifiers; ++round) {
    const krt_TmplPtr<kbs_Object> clone = boostParam.seedNetwork.as<knn_Net>().clone();
    knn_Net& net = kbs_as<knn_Net>(*clone);
    net.trainWeighted(inputs, labels, sampleWeights_, boostParam.seedLearnParam.as<kbs_Object>());
    const float error = knn_weightedError(net, inputs, labels, sampleWeights_, 0.5f);
    const float vote = voteFor(error);
    // A NaN vote would pass the comparison with minWeight, so NaN is tested on its own.
    if (std::isnan(error) || boostParam.minWeight > vote) break;
    classifiers_.appendEmpty().object = clone;
    classifierWeights_.append(vote);

    // A vote of 0.69 doubles the weights of wrong samples and halves those of right ones, so
    // shares of 0.2 and 0.8 both become 0.4 before scaling.
    const float wrongFactor = float(std::exp(double(vote)));
    const float rightFactor = float(std::exp(-double(vote)));
    for (int32_t i = 0; i < labels.size(); ++i) {
      const bool yes = net.firstOutput(knn_sampleVector(inputs, i)) > 0.5f;
      sampleWeights_[i] *= yes != (labels[i] > 0.5f) ? wrongFactor : rightFactor;
    }
    scaleToSumOne(sampleWeights_);
  }
  scaleToSumOne(classifierWeights_);
  // The caller's weights count here, not the shifted ones.
  return knn_weightedError(*this, inputs, labels, weights, 0.5f);
}
