/*
 * Streams the settings of learning and training and compares them by value. The order of the
 * fields is their order in the stream, so a new one goes at the end under a higher version, as in
 * knn_TrainParam.
 */
#include "neuralnet/learn_param.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(knn_LearnParam, kbs_Object);
KBS_CLASS(knn_MlpLearnParam, knn_LearnParam);
KBS_CLASS(knn_TrainParam, kbs_Object);

void knn_LearnParam::fields(kbs_FieldIo& io) { io.version(100); }

void knn_MlpLearnParam::fields(kbs_FieldIo& io) {
  io.version(100);
  io("learn factor =     ", learnFactor);
  io("decay factor =    ", decayFactor);
  io("momentum factor = ", momentumFactor);
}

bool knn_MlpLearnParam::operator==(const kbs_Object& other) const {
  const auto* param = kbs_maybe<knn_MlpLearnParam>(&other);
  return param && learnFactor == param->learnFactor && decayFactor == param->decayFactor &&
         momentumFactor == param->momentumFactor;
}

void knn_TrainParam::fields(kbs_FieldIo& io) {
  const int32_t version = io.version(101);
  io("no improve epochs = ", noImproveEpochs);
  io("max epochs =        ", maxEpochs);
  io("min error =         ", minError);
  // A stream of version 100 ends here, so the test fraction and shuffle keep what the object held:
  // 0.25 and true in a fresh one.
  if (version < 101) return;
  io("test fraction =     ", testFraction);
  io("shuffle =           ", shuffle);
}

bool knn_TrainParam::operator==(const kbs_Object& other) const {
  const auto* param = kbs_maybe<knn_TrainParam>(&other);
  return param && noImproveEpochs == param->noImproveEpochs && maxEpochs == param->maxEpochs &&
         minError == param->minError && testFraction == param->testFraction &&
         shuffle == param->shuffle;
}
