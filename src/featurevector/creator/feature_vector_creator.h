// Turns one face, a grey picture and the landmarks found on it, into a vector of features.
#pragma once

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/object_impl.h"

class kgp_SpatialGraph;
class kim_Image;
class kts_FloatVec;

class qfr_FeatureVectorCreator : public kbs_ObjectImpl<qfr_FeatureVectorCreator, kbs_Object> {
 public:
  // The number of coefficients of a jet; -1 unless the vector is made of the jets of one bank.
  virtual int32_t jetSize() const { return -1; }

  // Overwrites `out` and returns its confidence. `image` must be a kim_ByteImage, and `graph` holds
  // the landmarks in its pixels. An override keeps its work buffers, but no result, between calls.
  virtual float create(const kim_Image& image, const kgp_SpatialGraph& graph,
                       kts_FloatVec& out) = 0;
};

// Replaces the vector by its image under the held kts_VectorMap; an empty reference leaves it
// alone.
void qfr_applyVectorMap(const kbs_ObjectRef& vectorMap, kts_FloatVec& vec);

// A number of features or points, computed from figures of a model; fatal when no array holds it.
int32_t qfr_checkedCount(int64_t factor, int64_t otherFactor);
