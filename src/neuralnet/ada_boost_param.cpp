/*
 * Streams the settings of a boosting run, with the seed network and its learn parameters as object
 * references.
 */
#include "neuralnet/ada_boost_param.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(knn_AdaBoostParam, kbs_Object);

void knn_AdaBoostParam::fields(kbs_FieldIo& io) {
  io.version(100);
  io("max classifiers =  ", maxClassifiers);
  io("min weight =       ", minWeight);
  io("seed network =     ", seedNetwork);
  io("seed learn param = ", seedLearnParam);
}
