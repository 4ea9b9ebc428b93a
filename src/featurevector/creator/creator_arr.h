// The vectors of several creators, one after another.
#pragma once

#include "featurevector/creator/feature_vector_creator.h"
#include "kernel/basic/object_arr.h"
#include "kernel/basic/scratch.h"
#include "tensor/float_vec.h"

class qfr_FeatureVectorCreatorArr
    : public kbs_ObjectImpl<qfr_FeatureVectorCreatorArr, qfr_FeatureVectorCreator> {
 public:
  kbs_ObjectArr arr;                // of creators
  bool weightByConfidence = false;  // multiply each member's vector by its confidence
  bool normalizeVector = true;      // the whole vector, to unit length
  kbs_ObjectRef vectorMap;          // optional; applied last

  // The confidence is the mean over all elements of the confidence of their creator; 0 without any.
  float create(const kim_Image& image, const kgp_SpatialGraph& graph, kts_FloatVec& out) override;
  void fields(kbs_FieldIo& io);

 private:
  kbs_Scratch<kts_FloatVec> memberVec_;
  kbs_Scratch<int32_t> sizeHint_;
};
