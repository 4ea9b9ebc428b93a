// Features that are drawn on the surface of the face, in the tangent plane of a site, and so change
// little when the head turns.
#pragma once

#include "featurevector/cuemodel/cue_info.h"
#include "featurevector/cuemodel/gabor_response.h"
#include "geometry/rbf_map2d.h"
#include "tensor/float2d_mat.h"
#include "tensor/float3d_alt.h"
#include "tensor/float_vec.h"

inline constexpr float qfv_NO_DEPTH_LIMIT = 180;

// The tangent plane of a site as an image shows it.
struct qfv_SiteView {
  kts_Float2DVec centre;
  kts_Float2DMat toImage;  // carries offsets in the plane to offsets in the image
};

// Without a pose: the coordinates of the model are those of the image.
qfv_SiteView qfv_frontalView(const qfv_CueInfo& site);

// `pose` leads from the model to the image, and `warp` then corrects the position. A surface that
// is turned away further than `maxDepthAngle` degrees counts as turned by that angle.
qfv_SiteView qfv_siteView(const qfv_CueInfo& site, const kts_Float3DAlt& pose,
                          const kge_RBFMap2D& warp, float maxDepthAngle);

// The cosine between the site's normal and the way to the camera.
float qfv_facingCamera(const qfv_CueInfo& site, const kts_Float3DAlt& pose);

// The magnitudes of the site's Gabor responses, level by level; not normalised.
void qfv_surfaceJet(const qfv_CueInfo& site, const qfv_SiteView& view, const kim_ByteImage& image,
                    qfv_Gabor& tables, kts_FloatVec& jet);

// Keep one as work state: its buffers serve the next patch too.
class qfv_TangentPatch {
 public:
  // The square around the site, one pixel to a unit of the model and mirrored for a negative spin.
  // `toPatch` carries offsets in the image to offsets in the patch. A radius below 1 is fatal.
  const kim_ByteImage& cut(const qfv_CueInfo& site, const kim_ByteImage& image,
                           const kts_Float2DVec& centre, const kts_Float2DMat& toPatch);

 private:
  kim_ByteImage patch_;
  kbs_ByteArr workBytes_;
};

// From this distance of the samples on, in pixels, an image is averaged down before it is warped.
inline constexpr float qfv_SAMPLING_DISTANCE = 3;
