// Judges the gender of the record's face by the weighted mean of several features. A mean of -1
// gives class 1 all the confidence, a mean of 1 class 2.
#pragma once

#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_arr.h"
#include "pipeline/module.h"

class qgc_Classifier : public kbs_ObjectImpl<qgc_Classifier, kpi_Module> {
 public:
  // Rectangle, Gabor and log-loss features. Anything else counts as a feature that answers 0.
  kbs_ObjectArr genderFeatureArr;
  kbs_FloatArr weightArr;  // one for each feature; any other number is replaced by equal weights

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  void completeWeights();
};
