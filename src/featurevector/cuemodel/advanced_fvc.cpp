/*
 * Takes a Gabor jet at one site, seen under the pose and warp of the face, and scales it to unit
 * length.
 */
#include "featurevector/cuemodel/advanced_fvc.h"

#include "featurevector/cuemodel/surface_jet.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfv_AdvancedFvc, qfv_MirroredSitesFvc);

void qfv_AdvancedFvc::cueJet(const qfv_CueInfo& site, const kim_ByteImage& image,
                             const kts_Float3DAlt& pose, const kge_RBFMap2D& warp,
                             qfv_Gabor& tables, kts_FloatVec& jet) const {
  krt_require(site.sigma != 0);
  // The view carries all that pose, warp and depth limit contribute; the jet is then measured in
  // the image through it.
  qfv_surfaceJet(site, qfv_siteView(site, pose, warp, maxGaborDepthAngle), image, tables, jet);
  jet.normalize();
}

void qfv_AdvancedFvc::fields(kbs_FieldIo& io) {
  // No field depends on the version, so each of them is expected, in this order.
  io.bareVersion(100);
  io("ref graph =               ", refGraph);
  io("eye distance =            ", eyeDistance);
  io("border =                  ", border);
  io("cue model =               ", cueModelRef);
  io("hist equalization =       ", histEqualization);
  io("max gabor depth angle =   ", maxGaborDepthAngle);
  io("weight exp =              ", weightExp);
  io("vector map =              ", vectorMap);
}
