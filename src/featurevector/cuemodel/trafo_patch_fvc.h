// A patch for each site of a cue model, from an image that a transform has normalised. The sites
// lie at fixed pixels of that image; no pose is estimated.
#pragma once

#include "featurevector/cuemodel/cue_model_creator.h"
#include "featurevector/cuemodel/surface_jet.h"

class qfv_ImageTrafoFixedPatchFvc
    : public kbs_ObjectImpl<qfv_ImageTrafoFixedPatchFvc, qfv_CueModelFvc> {
 public:
  kbs_ObjectRef imageTrafo;  // a qde_ImageTrafo
  // The others are optional.
  kbs_ObjectRef localImgVecMap;   // a kim_ImageVecMap for all patches; then no site may have one
  kbs_ObjectRef localVectorMap;   // applied to the vector of each site
  kbs_ObjectRef confMap;          // a kts_ScalarMap that rates the vectors of all sites together
  kbs_ObjectRef globalVectorMap;  // applied last

  // Takes any image that the transform takes. Without a confidence map the confidence is 1.
  float create(const kim_Image& image, const kgp_SpatialGraph& graph, kts_FloatVec& out) override;
  // The patch is turned by the site's orientation. Without an image map its vector holds the pixels
  // less their mean, at unit length. The site's vector map follows.
  void cuePatch(const qfv_CueInfo& site, const kim_ByteImage& image, kts_FloatVec& out);
  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    kim_ByteImage image;
    qfv_TangentPatch patch;
    kts_FloatVec siteVec;
  };

  kbs_Scratch<Work> work_;
};
