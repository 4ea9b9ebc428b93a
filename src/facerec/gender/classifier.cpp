/*
 * Asks each gender feature about the face and turns the weighted mean of the answers into
 * confidences for classes 1 and 2 that add up to 1. The picture and the landmarks come from the
 * record; without a face the record stays untouched. The weights are matched to the features after
 * reading and again before each judgement, so that the loop can use one index for both arrays.
 */
#include "facerec/gender/classifier.h"

#include "facerec/gender/class_info.h"
#include "facerec/gender/gabor_gender_feature.h"
#include "facerec/gender/log_loss_gabor_feature.h"
#include "facerec/gender/rect_gender_feature.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/no_face.h"

KBS_CLASS(qgc_Classifier, kpi_Module);

static float valueOf(kbs_Object* feature, const kim_ByteImage& image,
                     const kgp_SpatialGraph& graph) {
  if (auto* rect = kbs_maybe<qgc_RectGenderFeature>(feature)) return rect->evaluate(image, graph);
  if (auto* gabor = kbs_maybe<qgc_GaborGenderFeature>(feature))
    return gabor->evaluate(image, graph);
  if (auto* logLoss = kbs_maybe<qgc_LogLossGaborFeature>(feature))
    return logLoss->evaluate(image, graph);
  return 0;
}

void qgc_Classifier::completeWeights() {
  const int32_t count = genderFeatureArr.size();
  if (weightArr.size() == count) return;
  weightArr.setSize(count);
  for (float& weight : weightArr) weight = 1 / float(count);
}

void qgc_Classifier::inProcess() {
  if (kpi_hasNoFace(record_)) return;
  const auto& graph = record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  const auto& image = record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  completeWeights();
  float sum = 0, weightSum = 0;
  for (int32_t i = 0; i < weightArr.size(); ++i) {
    sum += weightArr[i] * valueOf(genderFeatureArr.element(i), image, graph);
    weightSum += weightArr[i];
  }
  // The weights needn't add up to 1. Answers of 0.5 and -0.1 with weights 3 and 1 give 1.4 / 4 =
  // 0.35, so class 1 gets 0.325 and class 2 gets 0.675. A weight sum of 0, as with no features,
  // gives 0.5 to both.
  const double score = weightSum == 0 ? 0 : sum / weightSum;
  qgc_writeClassInfo(record_, float(0.5 * (1 - score)), float(0.5 * (1 + score)));
}

void qgc_Classifier::fields(kbs_FieldIo& io) {
  io.version(100);
  io("gender feature arr = ", genderFeatureArr);
  io("weight arr = ", weightArr);
  if (io.reading()) completeWeights();
}
