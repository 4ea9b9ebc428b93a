// For each site of a cue model and for its mirror image, a jet of Gabor magnitudes on the surface
// of the upright face.
#pragma once

#include "featurevector/cuemodel/cue_model_creator.h"
#include "featurevector/cuemodel/gabor_response.h"

class qfv_AdvancedFvc : public kbs_ObjectImpl<qfv_AdvancedFvc, qfv_MirroredSitesFvc> {
 public:
  // A surface that is turned away further counts as turned by this angle; no limit from 180 on.
  float maxGaborDepthAngle = 200;

  // The jet has unit length, or is 0. A site without a sigma is fatal.
  void cueJet(const qfv_CueInfo& site, const kim_ByteImage& image, const kts_Float3DAlt& pose,
              const kge_RBFMap2D& warp, qfv_Gabor& tables, kts_FloatVec& jet) const;
  void fields(kbs_FieldIo& io);

 private:
  void describe(const qfv_CueInfo& site, const qfv_PosedFace& face, kts_FloatVec& out) override {
    cueJet(site, face.image, face.pose, face.warp, gabor_, out);
  }

  qfv_Gabor gabor_;
};
