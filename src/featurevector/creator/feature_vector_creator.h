// Turns one face, a grey picture and the landmarks found on it, into a vector of features.
#pragma once

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/object_impl.h"

class kgp_SpatialGraph;
class kim_Image;
class kts_FloatVec;

class qfr_FeatureVectorCreator : public kbs_ObjectImpl<qfr_FeatureVectorCreator, kbs_Object> {
 public:
  qfr_FeatureVectorCreator& assign(const qfr_FeatureVectorCreator& other) {  // as `copy`
    copy(other);
    return *this;
  }

  // The number of coefficients of a jet; -1 unless the vector is made of the jets of one bank.
  virtual int32_t jetSize() const { return -1; }

  // Overwrites `out` and returns its confidence. `image` must be a kim_ByteImage, and `graph` holds
  // the landmarks in its pixels. An override keeps its work buffers, but no result, between calls.
  virtual float create(const kim_Image& image, const kgp_SpatialGraph& graph,
                       kts_FloatVec& out) = 0;
};

// Applies the held kts_VectorMap in place. An empty reference leaves the vector alone.
void qfr_applyVectorMap(const kbs_ObjectRef& vectorMap, kts_FloatVec& vec);

// The product of two counts from a model. Fatal when one is negative or the result exceeds int32.
int32_t qfr_checkedCount(int64_t factor, int64_t otherFactor);
