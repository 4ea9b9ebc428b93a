// Tells a living face from a photograph by how it changes over the last frames. The Gabor
// magnitudes at the landmarks are projected in two ways; the more the first projection varies
// compared with the second, the closer the record's confidence comes to 1. It is 0 until there are
// enough frames. The command "reset" begins a new sequence.
#pragma once

#include <array>
#include <vector>

#include "featurevector/creator/face_normalisation.h"
#include "gabor/on_demand_jet_image.h"
#include "kernel/basic/scratch.h"
#include "pipeline/module.h"
#include "tensor/float_vec.h"

class qfr_LiveCheckModule : public kbs_ObjectImpl<qfr_LiveCheckModule, kpi_Module> {
 public:
  kbs_ObjectRef refGraph;  // a kgp_SpatialGraph: where the face lies in the work image
  float scaleFactor = 1;   // enlarges it about its centre
  int32_t workWidth = 128;
  bool histEqualization = true;
  kgc_GaborParam gaborParam;
  kbs_ObjectRef analyzerRef;  // a kbs_ObjectSet with a kts_VectorMap under 0 and 1; may be empty
  int32_t bufSize = 10;       // the frames that are compared, at least 2
  float fermiFactor = 500;    // how steeply the confidence rises

  void reset() override { work_->frameCount = 0; }
  void resolveRefs() override;

  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;
  krt_TmplPtr<kbs_Object> executeWithObjects(const krt_String& command,
                                             kbs_ObjectList& arguments) override;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  void extractFeatures();
  float analyze(const kbs_ObjectSet& analyzer);

  struct Work {
    int64_t frameCount = 0;
    std::array<std::vector<kts_FloatVec>, 2> rings;  // the last projections of either kind
    qfr_NormalisedFace face;
    kgc_APhSpcCueImg jetImage;
    kgc_APhHomCueArr jets;
    kts_FloatVec features;
  };
  kbs_Scratch<Work> work_;
};
