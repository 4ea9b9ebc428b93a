// The fine texture at the landmarks of a face: for each of them one band of a patch's spectrum.
// How the spectra fall off toward the high frequencies tells whether the face is sharp.
#pragma once

#include "featurevector/creator/face_normalisation.h"
#include "featurevector/creator/feature_vector_creator.h"
#include "featurevector/creator/patch_spectrum.h"
#include "kernel/basic/scratch.h"
#include "tensor/float_vec.h"

class qfr_HighResFeatureVectorCreator
    : public kbs_ObjectImpl<qfr_HighResFeatureVectorCreator, qfr_FeatureVectorCreator> {
 public:
  kbs_ObjectRef refGraph;       // a kgp_SpatialGraph; its nodes 0 and 1 are the eyes
  float eyeDistance = 100;      // in the work image
  int32_t patchWidth = 32;      // a power of two from 8 on
  int32_t patchBit = 12;        // the group of the nodes that get a patch; -1 for all
  bool warpImage = true;        // bend the picture onto the nodes, not the nodes onto the picture
  float fMin = 0.5f;            // the band, in radians per pixel; inclusive
  float fMax = 1.5f;            // exclusive
  bool normalizeVector = true;  // to unit length
  kbs_ObjectRef vectorMap;      // optional; applied last
  kts_FloatVec frqProfileVec;   // the mean spectrum of good faces, ring by ring
  float confFermiFactor = 1;

  // The confidence is a Fermi function of the cosine between the face's profile and the stored one;
  // without a stored profile it is 1.
  float create(const kim_Image& image, const kgp_SpatialGraph& graph, kts_FloatVec& out) override;
  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    qfr_NormalisedFace face;
    qfr_PatchSpectrum spectrum;
    kts_FloatVec band;
  };

  void normalise(const kim_ByteImage& picture, const kgp_SpatialGraph& landmarks);
  float confidence(kts_FloatVec profile) const;

  kbs_Scratch<Work> work_;
};
