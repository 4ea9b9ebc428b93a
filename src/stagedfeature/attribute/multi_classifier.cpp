/*
 * Scores a picture for each class of an attribute and picks the strongest. The path runs from
 * classify to classScores, which cuts the patch once into the shared scratch, lets each feature
 * judge it, mixes the confidences if there is a vector map, and squashes the result. Class index,
 * class value and confidence are then derived from the squashed scores.
 */
#include "stagedfeature/attribute/multi_classifier.h"

#include "kernel/basic/object_collection.h"
#include "kernel/basic/squash.h"
#include "kernel/runtime/object_class.h"
#include "tensor/scalar_map.h"
#include "tensor/vector_map.h"

KBS_CLASS(qlf_MultiClassifier, qcl_MultiClassifier);

const char* qlf_MultiClassifier::classTag(int32_t index) const {
  krt_require(index >= 0 && index < tagList.size());
  return tagList[index].c_str();
}

kts_FloatVec qlf_MultiClassifier::classScores(const kim_Image& image,
                                              const kgp_SpatialGraph& graph) const {
  kts_FloatVec scores(featureArr.as<kbs_ObjectCollection>().size());
  krt_require(scores.size() > 0);
  cutPatch(image, graph);
  for (int32_t i = 0; i < scores.size(); ++i)
    scores[i] = meanConfidence(qlf_featureAt(featureArr, i));
  // The map writes over its own input and may change the length: before it there is one entry for
  // each feature, after it there must be one for each tag.
  if (vectorMap) vectorMap.as<kts_VectorMap>().map(scores, scores);
  krt_require(scores.size() == numberOfClasses() && scores.size() > 0);
  // With factor 2 and offset -1 an entry of 0.5 gives 0, and an entry of 1 gives tanh(0.5), about
  // 0.46.
  for (float& score : scores) score = float(kbs_squash(score * confFactor + confOffset));
  return scores;
}

float qlf_MultiClassifier::classify(const kim_Image& image, const kgp_SpatialGraph& graph,
                                    kbs_FloatArr& scores, int32_t* classIndex,
                                    float* classValue) const {
  const kts_FloatVec result = classScores(image, graph);
  scores = result;
  if (classIndex) *classIndex = result.maxIndex();
  // Without `classValMap` the caller's variable keeps its old value.
  if (classValue && classValMap) *classValue = classValMap.as<kts_ScalarMap>().map(result);
  return classValue && confMap ? confMap.as<kts_ScalarMap>().map(result) : result.max();
}

void qlf_MultiClassifier::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("patch size =    ", patchSize);
  io("border =        ", border);
  io("patch trafo =   ", patchTrafo);
  io("stage base =    ", stageBase);
  io("feature arr =   ", featureArr);
  io("vector map =    ", vectorMap);
  io("conf factor =   ", confFactor);
  io("conf offset =   ", confOffset);
  io("tag list = ", tagList);
  io("class val map = ", classValMap);
  io("conf map =      ", confMap);
}
