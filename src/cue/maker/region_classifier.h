// Rates a region of the face with a classifier of rectangle features, for example to keep covered
// faces from a template maker. Its output, -1 to 1 as a rule, becomes a confidence of 0 to 1.
#pragma once

#include "featurevector/creator/face_normalisation.h"
#include "image/int_image.h"
#include "kernel/basic/scratch.h"
#include "pipeline/module.h"

class qfh_RegionClassifier : public kbs_ObjectImpl<qfh_RegionClassifier, kpi_Module> {
 public:
  kbs_ObjectRef refGraph;  // the face is aligned with it
  kts_IntRect refRegion;   // in the coordinates of that graph; no smaller than the feature's patch
  kbs_ObjectRef feature;   // a krf_ScanFeature

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  struct Work {
    qfr_NormalisedFace region;
    kim_IntImage integral;
  };
  kbs_Scratch<Work> work_;
};
