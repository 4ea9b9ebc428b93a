// The grey levels of the normalised face, less their mean, as a feature vector.
#pragma once

#include "featurevector/creator/face_normalisation.h"
#include "featurevector/creator/feature_vector_creator.h"
#include "kernel/basic/scratch.h"

class qfr_DirectFeatureVectorCreator
    : public kbs_ObjectImpl<qfr_DirectFeatureVectorCreator, qfr_FeatureVectorCreator> {
 public:
  kbs_ObjectRef refGraph;           // a kgp_SpatialGraph; its nodes 0 and 1 are the eyes
  float eyeDistance = 100;          // in the normalised image
  int32_t imageWidth = 128;         // its side
  bool normalizeLandmarks = false;  // warp every landmark onto its reference position
  // The left half, then the mirrored right half. The width must be even.
  bool separateSymmetricHalves = false;
  bool normalizeVector = true;  // to unit length
  kbs_ObjectRef vectorMap;      // optional; applied last

  // The confidence is always 1.
  float create(const kim_Image& image, const kgp_SpatialGraph& graph, kts_FloatVec& out) override;
  void fields(kbs_FieldIo& io);

 private:
  kbs_Scratch<qfr_NormalisedFace> face_;
};
