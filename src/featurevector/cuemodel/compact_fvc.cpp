/*
 * Describes the sites of a cue model by Gabor jets from a section of the picture. cutOutFace finds
 * the pose, cuts out or shrinks the part that the kernels need, and fits the model to the
 * landmarks moved along with it. create then takes one jet for each site, scales it to unit
 * length, weights it by how far the site faces the camera, and appends it. The weights use the
 * pose that is left in the work state, so the cut must come first.
 */
#include "featurevector/cuemodel/compact_fvc.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numbers>
#include <numeric>

#include "detector/pose_geometry.h"
#include "featurevector/cuemodel/surface_jet.h"
#include "image/face_side.h"
#include "image/preprocess/hist_equalization.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfv_CompactFvc, qfv_CueModelFvc);

// The pixels that the kernels of all sites cover. Fatal without sites or for an infinite kernel.
static kts_IntRect kernelRectangle(const qfv_CueModel& sites, const kts_Float3DAlt& pose,
                                   float scale) {
  kts_Float2DVec min(FLT_MAX, FLT_MAX), max(-FLT_MAX, -FLT_MAX);
  for (int32_t i = 0; i < sites.size(); ++i) {
    const qfv_CueInfo site = sites.sharedCueInfo(i);
    const float radius = site.kernelRadius() * scale;
    const kts_Float3DVec centre = pose.map(site.pos);
    min = {std::min(min.x, centre.x - radius), std::min(min.y, centre.y - radius)};
    max = {std::max(max.x, centre.x + radius), std::max(max.y, centre.y + radius)};
  }
  // Without sites the edges still have their start values and fail here. Edges below 1e9 fit into
  // int32, and so does a width of up to 2e9.
  for (float edge : {min.x, min.y, max.x, max.y}) krt_require(std::fabs(edge) < 1e9f);
  return kts_IntRect(
      kts_FloatRect(std::floor(min.x), std::floor(min.y), std::ceil(max.x), std::ceil(max.y)));
}

int32_t qfv_CompactFvc::valueCount(int32_t i) const {
  // With both sides in use, a site yields its values twice.
  return qfr_checkedCount(qfv_CueModelFvc::valueCount(i), symmetric ? 2 : 1);
}

float qfv_CompactFvc::create(const kim_Image& image, const kgp_SpatialGraph& graph,
                             kts_FloatVec& out) {
  // This model must live as long as the function runs, since the reference below may point to it.
  const qfv_SymCueModel bothSides = symmetricModel();
  const qfv_CueModel& sites = symmetric ? bothSides : cueModelRef.as<const qfv_CueModel>();
  cutOutFace(kbs_as<kim_ByteImage>(image), graph, sites);

  const qfv_PosedFace& face = work_->face;
  kts_FloatVec& jet = work_->jet;
  out.setSize(0);
  for (int32_t i = 0; i < sites.size(); ++i) {
    const qfv_CueInfo site = sites.sharedCueInfo(i);
    cueJet(site, face.image, face.pose, face.warp, work_->gabor, jet);
    jet.normalize();
    // The weight comes after the scaling to unit length, which would cancel it.
    out.append(jet *= weightOf(site));
  }
  qfr_applyVectorMap(vectorMap, out);
  return 1;
}

void qfv_CompactFvc::cueJet(const qfv_CueInfo& site, const kim_ByteImage& image,
                            const kts_Float3DAlt& pose, const kge_RBFMap2D& warp, qfv_Gabor& tables,
                            kts_FloatVec& jet) {
  qfv_surfaceJet(site, qfv_siteView(site, pose, warp, qfv_NO_DEPTH_LIMIT), image, tables, jet);
}

void qfv_CompactFvc::cutOutFace(const kim_ByteImage& picture, kgp_SpatialGraph landmarks,
                                const qfv_CueModel& sites) {
  qfv_PosedFace& face = work_->face;
  face.setModel(refGraph.as<kgp_SpatialGraph>(), eyeDistance);
  const kts_Float3DAlt pose = qde_requirePose(face.model, landmarks);
  // The determinant tells how much the pose enlarges areas of the model's x-y plane, and its root
  // how much it enlarges lengths: 9 gives a scale of 3. The lower bound keeps the scale at 0.1 or
  // more, even when a face seen edge-on has an area near 0.
  const float area = pose.mat.m00 * pose.mat.m11 - pose.mat.m01 * pose.mat.m10;
  const float scale = std::sqrt(std::max(area, 0.01f));
  // The model's own size is limited. The section follows the face, and may be larger.
  const kts_IntRect inModel = kernelRectangle(sites, kts_Float3DAlt().initIdentity(), 1);
  krt_require(std::max(inModel.width(), inModel.height()) <= kim_MAX_FACE_SIDE);
  kts_IntRect section = kernelRectangle(sites, pose, scale);
  // With a scale of 3.4 and a margin of 0.5, 2.9 rounds to a factor of 3. Smaller scales end at 1,
  // so the picture is never enlarged.
  const int32_t factor = krt_roundToInt32(std::max(scale - scaleMargin, 1.0f));
  krt_require(factor >= 1);

  if (factor == 1) {
    // The section is not clipped to the picture, so only this bounds the size of the work image.
    const int64_t longest =
        kim_MAX_FACE_SIDE + int64_t(3) * std::max(picture.width(), picture.height());
    for (int32_t side : {section.width(), section.height()})
      krt_require(side >= 0 && side < std::min<int64_t>(longest, 32768));
    face.image.assignSection(picture, section);
  } else {
    // shrink reads the rows of the picture directly, so its section must lie inside the picture.
    section.intersect(section, kts_IntRect(0, 0, picture.width(), picture.height()));
    shrink(picture, section, factor);
  }
  // The landmarks follow the pixels, and the shift comes first because it is in picture pixels.
  // With the corner at (100, 60) and a factor of 2, a landmark at (300, 200) moves to (200, 140)
  // and then to (100, 70).
  landmarks.translate2D({float(-section.vecMin.x), float(-section.vecMin.y)}, kgp_ALL_NODES);
  landmarks.scaleAroundCenter(1 / float(factor), {}, landmarks, kgp_ALL_NODES);
  // The pose found above belongs to the picture and only served to choose the section and factor.
  // The model is now fitted to the landmarks in the work image.
  face.fitModel(landmarks);
  if (histEqualization) kim_HistEqualization().equalize(face.image, face.image);
}

// Every pixel of the work image becomes the mean of a square of the picture.
void qfv_CompactFvc::shrink(const kim_ByteImage& picture, const kts_IntRect& section,
                            int32_t factor) {
  kim_ByteImage& image = work_->face.image;
  // Pixels that do not fill a whole square are dropped: 101 columns and a factor of 2 give 50.
  image.setSize(section.width() / factor, section.height() / factor);
  if (image.size() == 0) return;
  const float inverseArea = float(1 / (double(factor) * factor));
  const int32_t columns = image.width() * factor;
  work_->columnSums.setSize(columns);
  int32_t* sums = work_->columnSums.data();
  for (int32_t y = 0; y < image.height(); ++y) {
    // The rows of a square are added up column by column first, then neighbouring columns are
    // joined. With a factor of 3, nine pixels with the sum 1000 become 111.
    std::fill_n(sums, columns, 0);
    for (int32_t row = y * factor; row < (y + 1) * factor; ++row) {
      const uint8_t* pixels = picture.row(section.vecMin.y + row) + section.vecMin.x;
      for (int32_t x = 0; x < columns; ++x) sums[x] += pixels[x];
    }
    for (int32_t x = 0; x < image.width(); ++x) {
      const int64_t sum = std::accumulate(sums + x * factor, sums + (x + 1) * factor, int64_t(0));
      image(x, y) = uint8_t(krt_roundToInt32(float(sum) * inverseArea));
    }
  }
}

float qfv_CompactFvc::weightOf(const qfv_CueInfo& site) const {
  // With a maximum angle of 60 degrees the limit is 0.5, so a facing value of 0.9 leaves 0.4, and
  // values up to 0.5 leave 0. An influence of 0.5 makes 0.4 * 0.5 + 0.5 = 0.7 of it; with an
  // influence of 0 each site weighs 1.
  const float limit = float(std::cos(maxDepthAngle * std::numbers::pi / 180));
  const float weight = std::max(0.0f, qfv_facingCamera(site, work_->face.pose) - limit);
  return weight * weightInfluence + (1 - weightInfluence);
}

void qfv_CompactFvc::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("ref graph =         ", refGraph);
  io("eye distance =      ", eyeDistance);
  io("scale margin =      ", scaleMargin);
  io("cue model =         ", cueModelRef);
  io("symmetric =         ", symmetric);
  io("hist equalization = ", histEqualization);
  io("max depth angle =   ", maxDepthAngle);
  // Older data has no such field, and the member keeps its value.
  if (version >= 101) io("weight influence =  ", weightInfluence);
  io("vector map =        ", vectorMap);
}
