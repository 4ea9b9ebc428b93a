// Makes a template of Gabor jets. The face is aligned with a reference graph in a square work
// image, the graph is bent onto its landmarks, and a jet is taken at each node.
#pragma once

#include "cue/maker/template_maker.h"
#include "featurevector/creator/face_normalisation.h"
#include "gabor/on_demand_jet_image.h"

class kts_FloatVec;

class qfr_Converter : public kbs_ObjectImpl<qfr_Converter, qfr_TemplateMaker> {
 public:
  kbs_ObjectRef lmRef;  // optional: a module that runs first, mostly a landmarker
  kbs_ObjectRef refGraph;
  float scaleFactor = 1;     // of the reference graph, about its centre
  bool centerGraph = false;  // moves that centre to the middle of the work image
  int32_t workWidth = 128;
  bool histEqualization = true;
  kgc_GaborParam gaborParam;

  // The first of these that is set decides. With neither, the template is the kgc_APhHomCueArr.
  bool createAbsFloatCue = false;  // a vector of the magnitudes, then the projectors' features
  bool createCplFloatCue = false;  // a vector of the real and imaginary parts

  kbs_ObjectRef imageProjectorRef;  // optional: a qfs_ImageProjector, or a collection of them
  int32_t ipjSubDim = -1;           // leading projector features that are kept; -1: all

  // Optional, for the magnitudes (cue_mapper.h). Without it the next three settings have no effect
  // on the template.
  kbs_ObjectRef cueMapperRef;
  int32_t subSpaceDim = -1;  // leading elements of the mapped vector that are kept; -1: all
  int32_t cueBits = 32;      // per element: 2 to 16 (kvc_CompactCue) or 32 (kvc_FloatCue)
  int32_t cueFormatIdOverlay = 0;

  int32_t templateId() const override;  // the overlay with the format bits of the mapper

  void forgetFaces() override { kpi_forgetFaces(lmRef.object.get()); }
  void resolveRefs() override;
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  void normaliseFace();
  kts_FloatVec projectorFeatures() const;
  krt_TmplPtr<kvc_Cue> magnitudeCue(const kts_FloatVec& projected) const;
  krt_TmplPtr<kvc_Cue> complexCue() const;

  struct Work {
    qfr_NormalisedFace face;
    kgc_APhSpcCueImg jetImage;
    kgc_APhHomCueArr jets;
  };
  kbs_Scratch<Work> work_;
};
