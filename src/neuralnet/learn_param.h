// How perceptrons learn.
#pragma once

#include "kernel/runtime/object_impl.h"

class knn_LearnParam : public kbs_ObjectImpl<knn_LearnParam, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);
};

class knn_MlpLearnParam : public kbs_ObjectImpl<knn_MlpLearnParam, knn_LearnParam> {
 public:
  void fields(kbs_FieldIo& io);
  bool operator==(const kbs_Object& other) const override;  // the same factors

  float learnFactor = 0.01f;
  float decayFactor = 0;     // the part of each weight that goes with every sample
  float momentumFactor = 0;  // the part of the step before that is made again
};

// The plan of a training run, kept for those who run one: nothing here reads the values.
class knn_TrainParam : public kbs_ObjectImpl<knn_TrainParam, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);
  bool operator==(const kbs_Object& other) const override;  // the same values

  int32_t noImproveEpochs = 50;
  int32_t maxEpochs = 100;
  float minError = 0;
  float testFraction = 0.25f;
  bool shuffle = true;
};
