// The Gabor jets at the landmarks of a face, one after another, as a feature vector.
#pragma once

#include "featurevector/creator/jet_creator.h"
#include "gabor/jet_array.h"
#include "gabor/on_demand_jet_image.h"
#include "kernel/basic/scratch.h"

// Which parts of the coefficients the vector holds. Phases are in radians.
enum qfr_CmplVecDataType : int32_t {
  qfr_ABS_ONLY = 0,
  qfr_PHS_ONLY = 1,
  qfr_ABS_PHS_CONCAT = 2,  // all magnitudes, then all phases
  qfr_ABS_PHS_INTERL = 3,  // magnitude and phase in turn
};

ksm_OutStream& qfr_writeCmplVecDataType(ksm_OutStream& out, qfr_CmplVecDataType value);
ksm_InStream& qfr_readCmplVecDataType(ksm_InStream& in, qfr_CmplVecDataType& value);

class qfr_GaborFeatureVectorCreator
    : public kbs_ObjectImpl<qfr_GaborFeatureVectorCreator, qfr_JetCreator> {
 public:
  qfr_CmplVecDataType cmplVecDataType = qfr_ABS_ONLY;
  bool normalizeVector = true;  // to unit length, before the vector map

  // The confidence is always 1. Mirroring needs a parametric bank.
  float create(const kim_Image& image, const kgp_SpatialGraph& graph, kts_FloatVec& out) override;
  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    qfr_NormalisedFace face;
    kgc_APhSpcCueImg jetImage;
    kgc_APhHomCueArr jets;
  };

  void mirrorJets();

  kbs_Scratch<Work> work_;
};
