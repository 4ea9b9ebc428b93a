// The training parameters of network graphs. They are only stored: the library does not use them.
#pragma once

#include "cue/integrator.h"
#include "gabor/gabor_param.h"
#include "geometry/rbf_type.h"
#include "neuralnet/activity_scheme.h"
#include "neuralnet/learn_param.h"
#include "neuralnet/mlp_net.h"
#include "tensor/alt_type.h"

class kgc_TrainDataParam : public kbs_ObjectImpl<kgc_TrainDataParam, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // the same values
  void fields(kbs_FieldIo& io);

  int32_t imageWidth = 128;
  int32_t imageHeight = 128;
  kts_AltType gtAltType = kts_RIGID_MIRROR;
  kts_AltType pgAltType = kts_RIGID_MIRROR;
  kge_RBFType pgRbfType = kge_RBF_LINEAR;
  float scaleFactor = 1;
  kgc_GaborParam gaborParam;
};

class kgc_NetGraphTrainParam : public kbs_ObjectImpl<kgc_NetGraphTrainParam, kvc_GraphTrainParam> {
 public:
  bool operator==(const kbs_Object& other) const override;  // rawNodeNet is not compared
  void fields(kbs_FieldIo& io);

  kgc_TrainDataParam trainDataParam;
  knn_ActivityScheme activityScheme;
  knn_TrainParam trainParam;
  knn_MlpLearnParam learnParam;
  knn_MlpNet rawNodeNet;
};
