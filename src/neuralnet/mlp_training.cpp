// Perceptrons learn by steepest descent of the squared error, a step for each sample. The error of
// an output, times the slope of the sigmoid there, says how the weights of its node have to change;
// added up over the nodes it gives the errors of their inputs, which are the outputs of the layer
// before.
#include <cfloat>

#include "neuralnet/learn_param.h"
#include "neuralnet/mlp_net.h"
#include "neuralnet/training_samples.h"

// With a latest output of 0.5 and an error of 0.4, delta is 0.5 * 0.2 = 0.1. A weight of 2 then
// passes 0.2 back to its input, and a learn factor of 0.5 makes the step 0.05.
void knn_MlpNode::update(const kbs_FloatArr& input, float error, const knn_MlpLearnParam& param,
                         kbs_FloatArr& backErrors) {
  krt_require(backErrors.size() >= weightArr.size());
  const float delta = float((1 - double(lastOutput_)) * (error * lastOutput_));
  // Must come before descend: the errors of the inputs are due to the weights that gave the
  // output, not to the corrected ones.
  for (int32_t i = 0; i < weightArr.size(); ++i) backErrors[i] += weightArr[i] * delta;
  descend(input, param.learnFactor * delta, param);
}

// Moves each weight by the step times its input, with decay and momentum.
void knn_MlpNode::descend(const kbs_FloatArr& input, float step, const knn_MlpLearnParam& param) {
  const int32_t n = weightArr.size();
  krt_require(input.size() >= n);
  const float decay = param.decayFactor;
  const float momentum = param.momentumFactor;
  // The first step with momentum, or one after a change of the input size, has no matching
  // predecessor and starts from zeros.
  if (momentum != 0 && previousSteps_.size() != n) {
    previousSteps_.setSize(n);
    previousSteps_.fill(0);
    previousThresholdStep_ = 0;
  }
  for (int32_t i = 0; i < n; ++i) {
    const float weightStep = input[i] * step;
    float change = weightStep;
    // Decay takes a share of the weight itself and does not depend on the learn factor: 0.01 takes
    // 0.02 from a weight of 2 at each sample.
    if (decay != 0) change -= decay * weightArr[i];
    // Stored is the plain step, without decay or momentum, so momentum reaches back one sample
    // only. Steps of 0.1 and then 0.2 with a momentum of 0.5 make the second change 0.2 + 0.05 =
    // 0.25.
    if (momentum != 0) change += momentum * std::exchange(previousSteps_[i], weightStep);
    weightArr[i] += change;
  }
  // The threshold is subtracted from the sum, so it acts as a weight on a constant input of -1 and
  // moves against the step. That is why decay is added here: after the subtraction below it draws
  // the threshold towards 0.
  float change = step;
  if (momentum != 0) change += momentum * std::exchange(previousThresholdStep_, step);
  if (decay != 0) change += decay * threshold;
  threshold -= change;
}

const kbs_FloatArr& knn_MlpLayer::backPropagate(const kbs_FloatArr& input,
                                                const kbs_FloatArr& errors,
                                                const knn_MlpLearnParam& param) {
  krt_require(errors.size() >= nodes_.size());
  // The nodes add their shares to this buffer, so it has to start from zeros for each sample. The
  // returned reference holds until the next call on this layer.
  backErrors_.setSize(inputSize_);
  backErrors_.fill(0);
  for (int32_t i = 0; i < nodes_.size(); ++i)
    nodes_[i].update(input, errors[i], param, backErrors_);
  return backErrors_;
}

// Each layer is corrected by the errors that the layer behind it returned. Changing weights on the
// way does no harm to the layers still to come, since their inputs are outputs stored by the last
// evaluation.
void knn_MlpNet::backPropagate(const kbs_FloatArr& input, const kbs_FloatArr& errors,
                               const kbs_Object& param) {
  const auto& learnParam = kbs_as<knn_MlpLearnParam>(param);
  const kbs_FloatArr* layerErrors = &errors;
  for (int32_t i = layerCount() - 1; i >= 0; --i)
    layerErrors = &layers_[i].backPropagate(i > 0 ? layers_[i - 1].outputs() : input, *layerErrors,
                                            learnParam);
}

float knn_MlpNode::trainSample(const kbs_FloatArr& input, float target, const kbs_Object& param) {
  const float output = activate(input);
  const auto& learnParam = kbs_as<knn_MlpLearnParam>(param);
  // Unlike in a layer, rounded only once.
  const double slope = (1 - double(output)) * ((target - output) * output);
  descend(input, float(learnParam.learnFactor * slope), learnParam);
  return output;
}

const kbs_FloatArr& knn_MlpNet::trainSample(const kbs_FloatArr& input, const kbs_FloatArr& target,
                                            const kbs_Object& param) {
  krt_require(layerCount() > 0);
  // A last layer without nodes takes its size from the first target: three elements make three
  // nodes. This has to precede evaluate, which computes the outputs.
  if (outputSize() == 0) layers_[layerCount() - 1].setNodeCount(target.size());
  const kbs_FloatArr& output = evaluate(input);
  // A longer target is accepted here and its surplus elements are ignored; trainWeighted demands
  // equal lengths.
  krt_require(target.size() >= output.size());
  kbs_FloatArr errors(output.size());
  for (int32_t i = 0; i < output.size(); ++i) errors[i] = target[i] - output[i];
  backPropagate(input, errors, param);
  return output;
}

float knn_MlpNet::trainSample(const kbs_FloatArr& input, float target, const kbs_Object& param) {
  krt_require(outputSize() == 1);
  const float output = firstOutput(input);
  kbs_FloatArr errors(1);
  errors[0] = target - output;
  backPropagate(input, errors, param);
  return output;
}

// Epochs over all samples, as long as each lowers the weighted error. trainSample(i, param) learns
// sample i and returns its squared error before that.
template <class TrainSample>
static float runEpochs(const kbs_FloatArr& weights, const kbs_Object& param,
                       const TrainSample& trainSample) {
  // A copy, because the learn factor is overwritten for each sample while the caller's parameters
  // stay as they are.
  knn_MlpLearnParam sampleParam = kbs_as<knn_MlpLearnParam>(param);
  // The number of samples cancels equal weights: four samples of weight 0.25 and a learn factor of
  // 0.1 give 0.4 * 0.25 = 0.1 for each. A sample of weight 0.5 would learn with 0.2.
  const float learnFactor = float(weights.size()) * sampleParam.learnFactor;
  float previous = FLT_MAX;
  for (;;) {
    float total = 0;
    for (int32_t i = 0; i < weights.size(); ++i) {
      sampleParam.learnFactor = learnFactor * weights[i];
      total += weights[i] * trainSample(i, sampleParam);
    }
    // The changes of this last epoch are kept although it brought no gain. Without samples the
    // total is 0 twice, and the second pass ends the loop.
    if (!(total < previous)) return total;  // NaN stops the training too
    previous = total;
  }
}

// Serves a node and a net alike, through the virtual trainSample, whose result is the output
// before the correction.
static float trainLabels(knn_Net& net, const kbs_Object& inputs, const kbs_FloatArr& labels,
                         const kbs_FloatArr& weights, const kbs_Object& param) {
  krt_require(labels.size() >= weights.size());
  return runEpochs(weights, param, [&](int32_t i, const knn_MlpLearnParam& sampleParam) {
    const float error =
        net.trainSample(knn_sampleVector(inputs, i), labels[i], sampleParam) - labels[i];
    return error * error;
  });
}

float knn_MlpNode::trainWeighted(const kbs_Object& inputs, const kbs_FloatArr& labels,
                                 const kbs_FloatArr& weights, const kbs_Object& param) {
  return trainLabels(*this, inputs, labels, weights, param);
}

float knn_MlpNet::trainWeighted(const kbs_Object& inputs, const kbs_FloatArr& labels,
                                const kbs_FloatArr& weights, const kbs_Object& param) {
  return trainLabels(*this, inputs, labels, weights, param);
}

float knn_MlpNet::trainWeighted(const kbs_Object& inputs, const kbs_FloatArrArr& targets,
                                const kbs_FloatArr& weights, const kbs_Object& param) {
  krt_require(targets.size() >= weights.size());
  return runEpochs(weights, param, [&](int32_t i, const knn_MlpLearnParam& sampleParam) {
    const kbs_FloatArr& target = targets[i];
    const kbs_FloatArr& output = trainSample(knn_sampleVector(inputs, i), target, sampleParam);
    // trainSample has already refused a target shorter than the output, so with this check both
    // have the same length.
    krt_require(output.size() >= target.size());
    float sum = 0;
    for (int32_t k = 0; k < target.size(); ++k)
      sum += (target[k] - output[k]) * (target[k] - output[k]);
    return sum;
  });
}
