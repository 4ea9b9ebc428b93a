// An attribute with several classes, judged by staged features on the luminance of a picture. Each
// feature gives a mean confidence; from that vector come the scores, which lie between -1 and 1.
#pragma once

#include "classifier/classifier.h"
#include "kernel/basic/string_list.h"
#include "stagedfeature/attribute/patch_scan.h"
#include "tensor/float_vec.h"

class qlf_MultiClassifier : public kbs_ObjectImpl<qlf_MultiClassifier, qcl_MultiClassifier>,
                            public qlf_PatchScan {
 public:
  kbs_ObjectRef featureArr;  // a collection of qlf_Features
  kbs_ObjectRef vectorMap;   // a kts_VectorMap; without it each class has a feature of its own
  float confFactor = 0;      // score = tanh((confFactor * entry + confOffset) / 2)
  float confOffset = 0;
  kbs_StringList tagList;     // the names of the classes
  kbs_ObjectRef classValMap;  // optional: a kts_ScalarMap from the scores to the class value
  // Optional: a kts_ScalarMap from the scores to the confidence, for callers who ask for the class
  // value. Otherwise the confidence is the largest score.
  kbs_ObjectRef confMap;

  int32_t numberOfClasses() const override { return tagList.size(); }
  const char* classTag(int32_t index) const override;
  bool canClassify(const kgp_SpatialGraph& graph) const override { return canCutPatch(graph); }
  float classify(const kim_Image& image, const kgp_SpatialGraph& graph, kbs_FloatArr& scores,
                 int32_t* classIndex, float* classValue) const override;
  void fields(kbs_FieldIo& io);

 private:
  kts_FloatVec classScores(const kim_Image& image, const kgp_SpatialGraph& graph) const;
};
