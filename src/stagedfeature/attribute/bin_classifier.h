// Binary attributes, judged by staged features on the luminance of a picture.
#pragma once

#include "classifier/classifier.h"
#include "stagedfeature/attribute/patch_scan.h"

// What both kinds have besides their features.
class qlf_BinAttribute : public qlf_PatchScan {
 public:
  kbs_String tag;              // the name of the attribute
  kbs_ObjectRef confOperator;  // optional: a kts_ScalarOperator from the score to the confidence

 protected:
  float confidenceOf(float score) const;

  // Version 100 gave the figures of a transform and of a logistic curve instead of the objects.
  void readOldTrafo(kbs_FieldIo& io);
  void readOldOperator(kbs_FieldIo& io, float offsetShift);
};

// The score is the mean confidence of one feature.
class qlf_BinClassifier : public kbs_ObjectImpl<qlf_BinClassifier, qcl_BinClassifier>,
                          public qlf_BinAttribute {
 public:
  kbs_ObjectRef featureSwitch;  // optional: a qcl_Switch
  kbs_ObjectRef feature;        // a qlf_Feature; with a switch a collection of them to choose from

  const char* classTag() const override { return tag.c_str(); }
  bool canClassify(const kgp_SpatialGraph& graph) const override { return canCutPatch(graph); }
  float classify(const kim_Image& image, const kgp_SpatialGraph& graph) const override;
  void fields(kbs_FieldIo& io);

 private:
  const qlf_Feature& featureFor(const kim_Image& image, const kgp_SpatialGraph& graph) const;
};

// The score is that of a feature for the attribute, less that of one against it.
class qlf_BinSymClassifier : public kbs_ObjectImpl<qlf_BinSymClassifier, qcl_BinClassifier>,
                             public qlf_BinAttribute {
 public:
  kbs_ObjectRef posFeature;  // two qlf_Features with the same number of active stages
  kbs_ObjectRef negFeature;

  const char* classTag() const override { return tag.c_str(); }
  bool canClassify(const kgp_SpatialGraph& graph) const override { return canCutPatch(graph); }
  float classify(const kim_Image& image, const kgp_SpatialGraph& graph) const override;
  void fields(kbs_FieldIo& io);
};
