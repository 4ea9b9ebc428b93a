/*
 * Turns a picture of a face into one vector by way of a three-dimensional model. The reference
 * landmarks are centred and scaled, their pose is found, and the picture is warped to an upright
 * work image in which the model is fitted again. Then each site and its mirror image are described
 * there, weighted against each other and appended. The steps share the face held in the scratch
 * work, so normalisePose() must run before appendPair().
 */
#include "featurevector/cuemodel/cue_model_creator.h"

#include <cmath>

#include "detector/pose_geometry.h"
#include "detector/ref_distance.h"
#include "detector/rotation.h"
#include "featurevector/creator/face_normalisation.h"
#include "featurevector/cuemodel/surface_jet.h"
#include "image/face_side.h"
#include "image/preprocess/hist_equalization.h"
#include "image/preprocess/warp.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qfv_CueModelFvc, qfr_FeatureVectorCreator);

// The rotation of a pose without its scale and its roll.
static kts_Float3DMat tiltAndPan(kts_Float3DMat matrix) {
  // The rows of a rotation have length 1, so the length of the first row is the scale. A zero
  // matrix is passed on undivided.
  const float scale = float(kts_Float3DVec(matrix.m00, matrix.m01, matrix.m02).norm());
  if (scale > 0) matrix *= 1 / scale;
  const kts_Float3DVec angles = qde_anglesFromRotation(matrix, qde_PAN_FIRST);
  return qde_rotationFromAngles({angles.x, angles.y, 0}, qde_PAN_FIRST);
}

// The first of two exponential weights over their sum.
static float shareOfPair(double exponent, double partnerExponent) {
  // Exponents 0.9 and 0.1 give weights of about 2.46 and 1.11, so the shares are 0.69 and 0.31.
  const float weight = float(std::exp(exponent));
  const float total = weight + float(std::exp(partnerExponent));
  if (total > 0 && std::isfinite(total)) return weight / total;
  // The weights overflow or vanish in float, or the pose is NaN. The vector must stay finite.
  const double lead = exponent - partnerExponent;
  // The same share after dividing both weights by the first, so that only the difference of the
  // exponents counts. For 1000 and 990 it is 1 / (1 + exp(-10)), about 0.99995; two equal
  // infinities have no difference and give one half.
  return std::isnan(lead) ? 0.5f : float(1 / (1 + std::exp(-lead)));
}

int32_t qfv_CueModelFvc::valueCount(int32_t i) const {
  return cueModelRef.as<qfv_CueModel>().valueCount(i);
}

qfv_SymCueModel qfv_CueModelFvc::symmetricModel() const {
  qfv_SymCueModel model;
  // The pointer is set directly, so building this model for each call clones no sites.
  model.baseModel.object = cueModelRef.object;
  return model;
}

float qfv_eyeDistance3D(const kgp_SpatialGraph& graph) { return qde_RefDistance().compute(graph); }

void qfv_PosedFace::setModel(const kgp_SpatialGraph& reference, float eyeDistance) {
  model = reference;
  model.translateAll(model.center(kgp_ALL_NODES) *= -1);
  const float distance = qfv_eyeDistance3D(model);
  // Stops both at eyes that coincide and at the -1 for a missing eye node, before the division
  // below.
  krt_require(distance > 0);
  model.scaleAroundCenter(eyeDistance / distance, {}, model, kgp_ALL_NODES);
}

void qfv_PosedFace::fitModel(const kgp_SpatialGraph& landmarks) {
  // The pose must be found before the model moves into it. Afterwards the nodes lie near the
  // landmarks and the warp covers what the pose leaves over. A second fit needs setModel() first,
  // or the pose would start from the posed model.
  pose = qde_requirePose(model, landmarks);
  model.transform(pose, model, kgp_ALL_NODES);
  kgp_initRbfMap2D(model, landmarks, warp, kts_RIGID_MIRROR, kge_RBF_LINEAR);
}

int32_t qfv_MirroredSitesFvc::valueCount(int32_t i) const {
  return qfr_checkedCount(qfv_CueModelFvc::valueCount(i), 2);
}

float qfv_MirroredSitesFvc::create(const kim_Image& image, const kgp_SpatialGraph& graph,
                                   kts_FloatVec& out) {
  const qfv_SymCueModel sites = symmetricModel();
  normalisePose(kbs_as<kim_ByteImage>(image), graph, sites);
  out.setSize(0);
  for (int32_t i = 0; i < sites.size(); i += 2)
    appendPair(sites.sharedCueInfo(i), sites.sharedCueInfo(i + 1), out);
  qfr_applyVectorMap(vectorMap, out);
  return 1;
}

// Turns the model as the face is turned, and aligns the picture with what is then seen of it.
void qfv_MirroredSitesFvc::normalisePose(const kim_ByteImage& picture,
                                         const kgp_SpatialGraph& landmarks,
                                         const qfv_CueModel& sites) {
  qfv_PosedFace& face = work_->face;
  face.setModel(refGraph.as<kgp_SpatialGraph>(), eyeDistance);
  const kts_Float3DMat rotation = tiltAndPan(qde_requirePose(face.model, landmarks).mat);
  // The turned frame is a copy, because fitModel() below needs the model unturned.
  kgp_SpatialGraph frame = face.model;
  kgp_SpatialGraph siteGraph = qfv_cueGraph(sites);
  frame.transformAroundCenter(rotation, {}, frame, kgp_ALL_NODES);
  siteGraph.transformAroundCenter(rotation, {}, siteGraph, kgp_ALL_NODES);

  const kts_FloatRect box = siteGraph.boundingBox(kgp_ALL_NODES).enlarge(border);
  const int32_t width = kim_faceSide(std::nearbyint(box.width()));
  const int32_t height = kim_faceSide(std::nearbyint(box.height()));
  frame.translate2D({-box.vecMin.x, -box.vecMin.y}, kgp_ALL_NODES);
  const kts_Float2DAlt alignment = kgp_alt2D(landmarks, frame, kts_RIGID_MIRROR);
  kim_warpBilinear(face.image, picture, alignment, width, height, work_->workBytes,
                   qfv_SAMPLING_DISTANCE);

  // The landmarks take the same alignment as the picture, so pose and warp lead to pixels of the
  // work image, not of the picture.
  face.fitModel(kgp_SpatialGraph(landmarks).transform2D(alignment, kgp_ALL_NODES));
  if (histEqualization) kim_HistEqualization().equalize(face.image, face.image);
}

void qfv_MirroredSitesFvc::appendPair(const qfv_CueInfo& site, const qfv_CueInfo& mirrored,
                                      kts_FloatVec& out) {
  const qfv_PosedFace& face = work_->face;
  const auto append = [&](const qfv_CueInfo& one, const qfv_CueInfo& partner) {
    const double exponent = double(qfv_facingCamera(one, face.pose)) * weightExp;
    const double partnerExponent = double(qfv_facingCamera(partner, face.pose)) * weightExp;
    // Both sites use the same siteVec, so each is weighted and appended before the next is
    // described. The two shares add up to 1.
    describe(one, face, work_->siteVec);
    out.append(work_->siteVec *= shareOfPair(exponent, partnerExponent));
  };
  append(site, mirrored);
  append(mirrored, site);
}
