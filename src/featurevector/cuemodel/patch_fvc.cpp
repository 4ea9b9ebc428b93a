/*
 * Describes a site by the pixels of a square in its tangent plane, less their mean and at unit
 * length. create checks the model and leaves the rest to the base class; describe passes a site
 * with the posed face to cuePatch, which finds the view, cuts the patch and applies the site's
 * map.
 */
#include "featurevector/cuemodel/patch_fvc.h"

#include "featurevector/maps/image_projector.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfv_PatchFvc, qfv_MirroredSitesFvc);

float qfv_PatchFvc::create(const kim_Image& image, const kgp_SpatialGraph& graph,
                           kts_FloatVec& out) {
  const auto& sites = cueModelRef.as<qfv_CueModel>();
  // Comparing neighbours is enough, as equality carries along the list: 20, 20, 24 fails at i = 2.
  // A model of one site passes.
  for (int32_t i = 1; i < sites.size(); ++i)
    krt_require(sites.sharedCueInfo(i - 1).radius == sites.sharedCueInfo(i).radius);
  return qfv_MirroredSitesFvc::create(image, graph, out);
}

void qfv_PatchFvc::cuePatch(const qfv_CueInfo& site, const kim_ByteImage& image,
                            const kts_Float3DAlt& pose, const kge_RBFMap2D& warp,
                            kts_FloatVec& out) {
  qfv_SiteView view = qfv_siteView(site, pose, warp, maxDepthAngle);
  // The view leads from the plane to the image, but cut needs the way back, hence the inverse.
  qfs_pixelVector(out, patch_->cut(site, image, view.centre, view.toImage.invert()));
  qfr_applyVectorMap(site.map, out);
}

void qfv_PatchFvc::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("ref graph =         ", refGraph);
  io("eye distance =      ", eyeDistance);
  io("border =            ", border);
  io("cue model =         ", cueModelRef);
  io("hist equalization = ", histEqualization);
  io("max depth angle =   ", maxDepthAngle);
  io("weight exp =        ", weightExp);
  io("vector map =        ", vectorMap);
}
