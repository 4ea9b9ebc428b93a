// A jet of Gabor magnitudes for each site of a cue model, from the face as it lies in the picture.
// Nothing is warped; a large face is only shrunk by a whole factor.
#pragma once

#include "featurevector/cuemodel/cue_model_creator.h"
#include "featurevector/cuemodel/gabor_response.h"
#include "kernel/basic/int_arr.h"

class qfv_CompactFvc : public kbs_ObjectImpl<qfv_CompactFvc, qfv_CueModelFvc> {
 public:
  kbs_ObjectRef refGraph;  // a kgp_SpatialGraph with depth; its nodes 0 and 1 are the eyes
  float eyeDistance = 0;   // in the units of the cue model
  float scaleMargin = 0;   // taken off the scale of the face before it is rounded to the factor
  bool symmetric = false;  // follow every site by its mirror image
  bool histEqualization = false;
  float maxDepthAngle = 0;    // a site that is turned away by so many degrees has the weight 0
  float weightInfluence = 1;  // from 0, all jets keep unit length, to 1, their length is the weight
  kbs_ObjectRef vectorMap;    // optional; applied last

  int32_t valueCount(int32_t i) const override;
  // The confidence is always 1. A cue model without sites is fatal.
  float create(const kim_Image& image, const kgp_SpatialGraph& graph, kts_FloatVec& out) override;
  // Not normalised.
  static void cueJet(const qfv_CueInfo& site, const kim_ByteImage& image,
                     const kts_Float3DAlt& pose, const kge_RBFMap2D& warp, qfv_Gabor& tables,
                     kts_FloatVec& jet);
  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    qfv_PosedFace face;
    qfv_Gabor gabor;
    kbs_IntArr columnSums;
    kts_FloatVec jet;
  };

  void cutOutFace(const kim_ByteImage& picture, kgp_SpatialGraph landmarks,
                  const qfv_CueModel& sites);
  void shrink(const kim_ByteImage& picture, const kts_IntRect& section, int32_t factor);
  float weightOf(const qfv_CueInfo& site) const;

  kbs_Scratch<Work> work_;
};
