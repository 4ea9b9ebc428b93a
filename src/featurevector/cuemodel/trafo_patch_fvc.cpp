/*
 * Brings the image into a standard position with a transform, cuts a patch at each site and joins
 * the site vectors into one. A site vector passes through the image map or the plain pixel vector,
 * then the site's own map, then the local map. The confidence map and the global map see the
 * joined vector. The transformed image, the patch and the site vector are work buffers that are
 * reused from call to call.
 */
#include "featurevector/cuemodel/trafo_patch_fvc.h"

#include "detector/angles.h"
#include "detector/image_trafo.h"
#include "featurevector/maps/image_projector.h"
#include "image/preprocess/image_vec_map.h"
#include "kernel/runtime/object_class.h"
#include "tensor/scalar_map.h"

KBS_CLASS(qfv_ImageTrafoFixedPatchFvc, qfv_CueModelFvc);

float qfv_ImageTrafoFixedPatchFvc::create(const kim_Image& image, const kgp_SpatialGraph& graph,
                                          kts_FloatVec& out) {
  imageTrafo.as<qde_ImageTrafo>().transform(image, graph, work_->image);
  const auto& sites = cueModelRef.as<qfv_CueModel>();
  out.setSize(0);
  for (int32_t i = 0; i < sites.size(); ++i) {
    cuePatch(sites.sharedCueInfo(i), work_->image, work_->siteVec);
    qfr_applyVectorMap(localVectorMap, work_->siteVec);
    out.append(work_->siteVec);
  }
  // The rating needs the joined vector as it is before the global map replaces it.
  const float confidence = confMap ? confMap.as<kts_ScalarMap>().map(out) : 1;
  qfr_applyVectorMap(globalVectorMap, out);
  return confidence;
}

void qfv_ImageTrafoFixedPatchFvc::cuePatch(const qfv_CueInfo& site, const kim_ByteImage& image,
                                           kts_FloatVec& out) {
  qfv_SiteView view = qfv_frontalView(site);
  const kts_Float2DMat turn = kts_Float2DMat().initRotation(-qde_radians(site.ang));
  // The product works from right to left: an image offset is first carried into the tangent plane
  // and then turned there by minus the site's angle.
  const kim_ByteImage& patch =
      work_->patch.cut(site, image, view.centre, turn * view.toImage.invert());

  // Only one image map can produce the vector, so a site map beside the common one is fatal.
  krt_require(!(localImgVecMap && site.ivmap));
  if (const kbs_ObjectRef& imageMap = localImgVecMap ? localImgVecMap : site.ivmap)
    imageMap.as<kim_ImageVecMap>().map(patch, out);
  else
    qfs_pixelVector(out, patch);
  qfr_applyVectorMap(site.map, out);
}

void qfv_ImageTrafoFixedPatchFvc::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("image trafo =       ", imageTrafo);
  io("cue model =         ", cueModelRef);
  io.optional("local img vec map = ", localImgVecMap);
  io("local vector map =  ", localVectorMap);
  io.optional("conf map =          ", confMap);
  io("global vector map = ", globalVectorMap);
}
