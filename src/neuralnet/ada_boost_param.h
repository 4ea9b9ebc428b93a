// What a boosted classifier is made of.
#pragma once

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/object_impl.h"

class knn_AdaBoostParam : public kbs_ObjectImpl<knn_AdaBoostParam, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);

  int32_t maxClassifiers = 0;
  float minWeight = 0;           // a network whose vote would weigh less ends the training
  kbs_ObjectRef seedNetwork;     // the knn_Net that every round trains a copy of
  kbs_ObjectRef seedLearnParam;  // what that network learns with
};
