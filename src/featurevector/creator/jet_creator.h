// What the creators share that take Gabor jets at the landmarks of a normalised face.
#pragma once

#include "featurevector/creator/face_normalisation.h"
#include "featurevector/creator/feature_vector_creator.h"
#include "gabor/gabor_param.h"

class qfr_JetCreator : public qfr_FeatureVectorCreator {
 public:
  kgc_GaborParam gaborParam;
  kbs_ObjectRef refGraph;   // a kgp_SpatialGraph; its nodes 0 and 1 are the eyes
  int32_t filterBit = -1;   // the group of the nodes that get features; -1 for all
  int32_t mirrorBit = -1;   // the group of the nodes whose features are mirrored; -1 for none
  float eyeDistance = 100;  // in the work image
  int32_t workWidth = 128;  // the side of the work image
  bool backgroundSuppression = false;
  bool histEqualization = false;
  kbs_ObjectRef vectorMap;  // optional; applied last

  int32_t jetSize() const override { return gaborParam.kernelCount(); }

 protected:
  // Afterwards the nodes of the face's frame are the places of the jets in its image.
  void normalise(const kim_Image& image, const kgp_SpatialGraph& graph,
                 qfr_NormalisedFace& face) const;

  bool isSelected(const kgp_SpatialNode& node) const { return node.isIn(qfr_groupMask(filterBit)); }
  bool isMirrored(const kgp_SpatialNode& node) const {
    return mirrorBit != -1 && node.groupBitField.bit(mirrorBit);
  }
  void requireParametricBank() const;
};
