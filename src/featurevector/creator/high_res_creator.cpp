/*
 * Describes each patch node by the part of its spectrum between two frequencies, and derives the
 * confidence from all patches together. normalise places the frame and fills the work image, then
 * create takes one spectrum after another. Each frequency is offered to the radial profile, and
 * those inside the band also go into the vector. The averaged profile is compared with the stored
 * one after the last patch.
 */
#include "featurevector/creator/high_res_creator.h"

#include <algorithm>
#include <cmath>

#include "image/face_side.h"
#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"
#include "tensor/vec_utils.h"

KBS_CLASS(qfr_HighResFeatureVectorCreator, qfr_FeatureVectorCreator);

namespace {

// The mean values of a spectrum in rings of equal width. The corners count to the outermost ring.
class RadialProfile {
 public:
  RadialProfile(int32_t rings, int32_t patchWidth)
      : sums_(rings), counts_(rings), halfWidth_(float(patchWidth / 2)) {}

  void add(float radius, float value) {
    const int32_t rings = sums_.size();
    // Without a stored profile there are no rings, and the clamp below would get an upper bound of
    // -1.
    if (rings == 0) return;
    // Half the patch width spans all rings. With 16 rings and a width of 32, a radius of 5.2 falls
    // into ring 5, while the corner at 22.6 is clamped to ring 15.
    const int32_t nearest = krt_roundToInt32(radius * float(rings) / halfWidth_);
    const int32_t ring = std::clamp(nearest, 0, rings - 1);
    sums_[ring] += value;
    ++counts_[ring];
  }

  kts_FloatVec means() const {
    kts_FloatVec means(sums_.size());
    // A ring that got no values has the mean 0, which avoids 0 / 0.
    for (int32_t i = 0; i < means.size(); ++i)
      means[i] = counts_[i] > 0 ? sums_[i] / float(counts_[i]) : 0;
    return means;
  }

 private:
  krt_TmplArr<float> sums_;
  krt_TmplArr<int32_t> counts_;
  float halfWidth_;
};

}  // namespace

// The work image is just large enough for the patches.
void qfr_HighResFeatureVectorCreator::normalise(const kim_ByteImage& picture,
                                                const kgp_SpatialGraph& landmarks) {
  qfr_NormalisedFace& face = work_->face;
  face.frame = refGraph.as<kgp_SpatialGraph>();
  qfr_scaleToEyeDistance(face.frame, eyeDistance);
  const kts_FloatRect box = face.frame.boundingBox(qfr_groupMask(patchBit));
  const int32_t width = kim_faceSide(box.width()) + patchWidth;
  if (warpImage) {
    const int32_t height = kim_faceSide(box.height()) + patchWidth;
    qfr_centerFrame(face.frame, width, height);
    face.warp(picture, landmarks, width, height);
  } else {
    const int32_t side = width + patchWidth / 2;
    // For a patch width of 32 the corner of the box moves to (24, 24), which is 8 pixels more than
    // half a patch.
    const float margin = float(patchWidth / 2 + patchWidth) * 0.5f;
    face.frame.translate2D(kts_Float2DVec(margin, margin) - box.vecMin, kgp_ALL_NODES);
    face.transferLandmarks(picture, landmarks, side, side);
  }
}

float qfr_HighResFeatureVectorCreator::confidence(kts_FloatVec profile) const {
  if (profile.size() == 0) return 1;
  profile.normalize();
  // The sizes agree because create makes as many rings as the stored profile has values.
  const float product = kbs_dotProductFloat(profile.data(), frqProfileVec.data(), profile.size());
  const float storedLength = kts_length(frqProfileVec);
  // The face's profile was normalised above, so only the stored length is left to divide by. With
  // a factor of 1, a cosine of 1 gives a confidence of 1 / (1/e + 1) = 0.73, and a cosine of 0
  // gives 0.5.
  const float cosine = storedLength > 0 ? product / storedLength : 0;
  return float(1 / (std::exp(double(-cosine * confFermiFactor)) + 1));
}

float qfr_HighResFeatureVectorCreator::create(const kim_Image& image, const kgp_SpatialGraph& graph,
                                              kts_FloatVec& out) {
  const auto& picture = kbs_as<kim_ByteImage>(image);
  // The width must be checked first, since normalise derives the size of the work image from it.
  qfr_requirePatchWidth(patchWidth);
  normalise(picture, graph);

  const qfr_FrequencyBand ring(fMin, fMax, patchWidth);
  RadialProfile profile(frqProfileVec.size(), patchWidth);
  const kge_Cluster2D centres = work_->face.frame.cluster2D(qfr_groupMask(patchBit));
  kts_FloatVec& band = work_->band;
  out.setSize(0);
  for (int32_t i = 0; i < centres.size(); ++i) {
    const kim_FloatImage& spectrum = work_->spectrum.at(work_->face.image, centres[i], patchWidth);
    band.setSize(0);
    qfr_forEachFrequency(spectrum, [&](float radius, float magnitude) {
      // Band and profile both take the magnitude times the radius, so a stored profile is
      // comparable only if its values were weighted in the same way.
      if (ring.contains(radius)) band.append(magnitude * radius);
      profile.add(radius, magnitude * radius);
    });
    // Each band is scaled by itself, so that a patch with strong contrast does not outweigh the
    // others.
    band.normalize();
    out.append(band);
  }

  if (normalizeVector) out.normalize();
  qfr_applyVectorMap(vectorMap, out);
  return confidence(profile.means());
}

void qfr_HighResFeatureVectorCreator::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(102);
  io("ref graph =    ", refGraph);
  io("eye distance = ", eyeDistance);
  io("patch width =  ", patchWidth);
  io("patch bit =    ", patchBit);
  if (version >= 102) io("warp image =   ", warpImage);
  io("f min =        ", fMin);
  io("f max =        ", fMax);
  io("normalize vector = ", normalizeVector);
  io("vector map =       ", vectorMap);
  if (version >= 101) {
    io("frq profile vec =   ", frqProfileVec);
    io("conf fermi factor = ", confFermiFactor);
  }
}
