// Creators that take their features at the sites of a three-dimensional face model.
#pragma once

#include "featurevector/creator/feature_vector_creator.h"
#include "featurevector/cuemodel/cue_models.h"
#include "geometry/rbf_map2d.h"
#include "image/byte_image.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/basic/scratch.h"
#include "tensor/float_vec.h"

class qfv_CueModelFvc : public kbs_ObjectImpl<qfv_CueModelFvc, qfr_FeatureVectorCreator> {
 public:
  kbs_ObjectRef cueModelRef;

  const qfv_CueModel* cueModel() const { return cueModelRef.asOptional<qfv_CueModel>(); }
  void setCueModel(const qfv_CueModel& model) { cueModelRef.setClone(model); }
  // The length of the jets of site i of the held model; its mirror image counts where it is used.
  virtual int32_t valueCount(int32_t i) const;

 protected:
  qfv_SymCueModel symmetricModel() const;  // around the held one, which it shares
};

// The distance of the nodes 0 and 1 in space; -1 when one of them is missing.
float qfv_eyeDistance3D(const kgp_SpatialGraph& graph);

// A work image of a face, and the way from the model into it.
struct qfv_PosedFace {
  kgp_SpatialGraph model;  // the reference landmarks
  kim_ByteImage image;
  kts_Float3DAlt pose;
  kge_RBFMap2D warp;  // carries the posed model's nodes onto the true landmarks

  // The model becomes the reference graph around the origin, at that eye distance.
  void setModel(const kgp_SpatialGraph& reference, float eyeDistance);
  // Finds pose and warp for landmarks in the work image. The model moves into that pose.
  void fitModel(const kgp_SpatialGraph& landmarks);
};

// Takes the features of every site and of its mirror image from an upright face at the scale of the
// model. The one of the two that faces the camera better gets more weight.
class qfv_MirroredSitesFvc : public qfv_CueModelFvc {
 public:
  kbs_ObjectRef refGraph;  // a kgp_SpatialGraph with depth; its nodes 0 and 1 are the eyes
  float eyeDistance = 50;  // in the units of the cue model
  float border = 0;        // what the work image shows beyond the outermost sites
  bool histEqualization = true;
  float weightExp = 1;      // 0 gives both sites of a pair the same weight
  kbs_ObjectRef vectorMap;  // optional; applied last

  int32_t valueCount(int32_t i) const override;
  // The confidence is always 1.
  float create(const kim_Image& image, const kgp_SpatialGraph& graph, kts_FloatVec& out) override;

 protected:
  // Overwrites `out` with the features of one site, not weighted.
  virtual void describe(const qfv_CueInfo& site, const qfv_PosedFace& face, kts_FloatVec& out) = 0;

 private:
  struct Work {
    qfv_PosedFace face;
    kbs_ByteArr workBytes;
    kts_FloatVec siteVec;
  };

  void normalisePose(const kim_ByteImage& picture, const kgp_SpatialGraph& landmarks,
                     const qfv_CueModel& sites);
  void appendPair(const qfv_CueInfo& site, const qfv_CueInfo& mirrored, kts_FloatVec& out);

  kbs_Scratch<Work> work_;
};
