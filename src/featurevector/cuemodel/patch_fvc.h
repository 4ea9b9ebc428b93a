// For each site of a cue model and for its mirror image, the grey levels of a square on the surface
// of the upright face, as if seen head-on.
#pragma once

#include "featurevector/cuemodel/cue_model_creator.h"
#include "featurevector/cuemodel/surface_jet.h"

class qfv_PatchFvc : public kbs_ObjectImpl<qfv_PatchFvc, qfv_MirroredSitesFvc> {
 public:
  // A surface that is turned away further counts as turned by this angle; no limit from 180 on.
  float maxDepthAngle = 200;

  // Fatal unless all sites have the same radius.
  float create(const kim_Image& image, const kgp_SpatialGraph& graph, kts_FloatVec& out) override;
  // The pixels less their mean, at unit length, and then through the site's map.
  void cuePatch(const qfv_CueInfo& site, const kim_ByteImage& image, const kts_Float3DAlt& pose,
                const kge_RBFMap2D& warp, kts_FloatVec& out);
  void fields(kbs_FieldIo& io);

 private:
  void describe(const qfv_CueInfo& site, const qfv_PosedFace& face, kts_FloatVec& out) override {
    cuePatch(site, face.image, face.pose, face.warp, out);
  }

  kbs_Scratch<qfv_TangentPatch> patch_;
};
