/*
 * Equality and serialization for two plain sets of training values, the second of which holds the
 * first as a member. Each `fields` is a single list that serves both reading and writing, so its
 * order and labels are the file format.
 */
#include "gabor/graph_train_param.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_TrainDataParam, kbs_Object);
KBS_CLASS(kgc_NetGraphTrainParam, kvc_GraphTrainParam);

// An object of another class gives a null `param` and so compares unequal.
bool kgc_TrainDataParam::operator==(const kbs_Object& other) const {
  const auto* param = kbs_maybe<kgc_TrainDataParam>(&other);
  return param && imageWidth == param->imageWidth && imageHeight == param->imageHeight &&
         gtAltType == param->gtAltType && pgAltType == param->pgAltType &&
         pgRbfType == param->pgRbfType && scaleFactor == param->scaleFactor &&
         gaborParam == param->gaborParam;
}

// A new member needs a line here as well as in the comparison above, or it would be lost on
// saving.
void kgc_TrainDataParam::fields(kbs_FieldIo& io) {
  io.version(100);
  io("image width =  ", imageWidth);
  io("image height = ", imageHeight);
  io("gt alt type =  ", gtAltType, kts_altTypeNames);
  io("pg alt type =  ", pgAltType, kts_altTypeNames);
  io("pg rbf type =  ", pgRbfType, kge_rbfTypeNames);
  io("scale factor = ", scaleFactor);
  io("gabor param =  ", gaborParam);
}

// All five members count, `rawNodeNet` included.
bool kgc_NetGraphTrainParam::operator==(const kbs_Object& other) const {
  const auto* param = kbs_maybe<kgc_NetGraphTrainParam>(&other);
  return param && trainDataParam == param->trainDataParam &&
         activityScheme == param->activityScheme && trainParam == param->trainParam &&
         learnParam == param->learnParam && rawNodeNet == param->rawNodeNet;
}

void kgc_NetGraphTrainParam::fields(kbs_FieldIo& io) {
  io.version(100);
  io("train data param = ", trainDataParam);
  io("activity scheme =  ", activityScheme);
  io("train param =      ", trainParam);
  io("learn param =      ", learnParam);
  io("raw node net =     ", rawNodeNet);
}
