/*
 * Works out how the tangent plane of a site appears in an image, and samples the image
 * accordingly. A view holds the site's centre and a 2x2 map from the plane to the image, taken
 * from the rotated tangent frame. qfv_surfaceJet sends its waves through that map to get Gabor
 * magnitudes, while the patch cutter gets the opposite map from its caller. The way to the camera
 * is -z throughout.
 */
#include "featurevector/cuemodel/surface_jet.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "detector/angles.h"
#include "image/face_side.h"
#include "image/preprocess/warp.h"

namespace {

// Rounding can push the cosine of unit vectors slightly beyond 1, where acos would give NaN.
float angleOf(float cosine) { return float(std::acos(double(std::clamp(cosine, -1.0f, 1.0f)))); }

// An axis of length 0 gives the identity.
kts_Float3DMat rotationAbout(kts_Float3DVec axis, float angle) {
  const float length = float(axis.norm());
  if (length == 0) return kts_Float3DMat::diagonal(1);
  return kts_Float3DMat().initRotation(axis *= angle / length);
}

// The rotation that turns (0, 0, -1), the way to the camera, onto the normal.
kts_Float3DMat tangentFrame(kts_Float3DVec normal) {
  normal.normalize();
  if (!(normal.z > -1)) return kts_Float3DMat::diagonal(1);
  // The axis is the cross product of (0, 0, -1) and the normal. For the normal (1, 0, 0) it is (0,
  // -1, 0) with an angle of 90 degrees.
  return rotationAbout({normal.y, -normal.x, 0}, angleOf(-normal.z));
}

// Measures how far the frame's third column leans from the z axis and turns the frame back by the
// excess: at 70 degrees with a limit of 50 it is rotated by -20. The column is normalised only for
// the measurement, so a scale in the frame survives.
kts_Float3DMat limitDepthAngle(const kts_Float3DMat& frame, float limit) {
  kts_Float3DVec depthAxis(frame.m02, frame.m12, frame.m22);
  const float angle = angleOf(depthAxis.normalize().z);
  if (!(angle > limit)) return frame;
  return rotationAbout({-depthAxis.y, depthAxis.x, 0}, limit - angle) * frame;
}

// Dropping the depth row gives the foreshortening: a plane turned by 60 degrees about the y axis
// has m00 = 0.5, so 10 units across cover 5 pixels.
kts_Float2DMat projected(const kts_Float3DMat& frame) {
  return {frame.m00, frame.m01, frame.m10, frame.m11};
}

// The inverse transpose, which gives an offset the same phase in the plane and in the image.
kts_Float2DMat waveMap(kts_Float2DMat toImage) {
  // If the image shows the plane at half its width, a wave of 1 along x has to become 2.
  toImage.invert();
  return {toImage.xx, toImage.yx, toImage.xy, toImage.yy};
}

// Pixels cannot show a wave number above pi.
kts_Float2DVec belowNyquist(const kts_Float2DVec& wave) {
  constexpr float limit = 3.141f;
  return {std::clamp(wave.x, -limit, limit), std::clamp(wave.y, -limit, limit)};
}

}  // namespace

qfv_SiteView qfv_frontalView(const qfv_CueInfo& site) {
  return {kts_Float2DVec(site.pos), projected(tangentFrame(site.surface))};
}

qfv_SiteView qfv_siteView(const qfv_CueInfo& site, const kts_Float3DAlt& pose,
                          const kge_RBFMap2D& warp, float maxDepthAngle) {
  kts_Float3DMat frame = pose.mat * tangentFrame(site.surface);
  if (maxDepthAngle < qfv_NO_DEPTH_LIMIT)
    frame = limitDepthAngle(frame, qde_radians(maxDepthAngle));
  // The limit changes only the shape of the view; the centre comes from the full pose.
  return {warp.mapVec(kts_Float2DVec(pose.map(site.pos))), projected(frame)};
}

float qfv_facingCamera(const qfv_CueInfo& site, const kts_Float3DAlt& pose) {
  return -pose.mat.map(site.surface).normalize().z;
}

void qfv_surfaceJet(const qfv_CueInfo& site, const qfv_SiteView& view, const kim_ByteImage& image,
                    qfv_Gabor& tables, kts_FloatVec& jet) {
  const float logPrecision = float(site.logPrecision());
  // Real jets have some dozens of values. A damaged count must not keep the caller busy for hours.
  krt_require(site.valueCount() <= 65536);
  jet.setSize(site.valueCount());
  if (jet.size() == 0) return;

  const kts_Float2DMat toImage = waveMap(view.toImage);
  const int32_t orientations = std::abs(site.spin);
  // With a spin of 8 and an axp of 0 the step is 22.5 degrees; an axp of 1 halves it. A negative
  // spin steps the other way round.
  const float step = float(std::numbers::pi / site.spin * std::pow(0.5, double(site.axp)));
  float angle = qde_radians(site.ang);
  for (int32_t orientation = 0; orientation < orientations; ++orientation, angle += step) {
    const double sine = std::sin(double(angle));
    const double cosine = std::cos(double(angle));
    float waveNumber = site.k;
    for (int32_t level = 0; level < site.levels; ++level, waveNumber *= site.factor) {
      const kts_Float2DVec inPlane(float(waveNumber * sine), float(waveNumber * cosine));
      // The limit comes after the map, because foreshortening raises the wave number.
      const kts_Float2DVec wave = belowNyquist(toImage.map(inPlane));
      // Orientations run in the outer loop so that sine and cosine are computed once for each, yet
      // the jet is ordered by level: with 8 orientations, level 2 and orientation 3 go to index
      // 19.
      jet[level * orientations + orientation] =
          qfv_gaborResponse(tables, image, view.centre, wave, site.sigma, logPrecision).abs();
    }
  }
}

const kim_ByteImage& qfv_TangentPatch::cut(const qfv_CueInfo& site, const kim_ByteImage& image,
                                           const kts_Float2DVec& centre,
                                           const kts_Float2DMat& toPatch) {
  krt_require(site.radius >= 1);
  const int32_t side = kim_faceSide(std::nearbyint(2 * site.radius));
  const float middle = float(side - 1) / 2;
  // The offset makes the centre land on the middle of the patch. With a side of 20 that is 9.5,
  // between the two middle pixels.
  const kts_Float2DAlt map(kts_Float2DVec(middle, middle) - toPatch.map(centre), toPatch);
  kim_warpBilinear(patch_, image, map, side, side, workBytes_, qfv_SAMPLING_DISTANCE);
  if (site.spin < 0) patch_.mirror();
  // The result is the member buffer, so the next cut overwrites it.
  return patch_;
}
