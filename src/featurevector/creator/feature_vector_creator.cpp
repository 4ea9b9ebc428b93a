/*
 * Holds what the creators share: the vector map that they run last, and a product of counts that
 * stops the program rather than overflow.
 */
#include "featurevector/creator/feature_vector_creator.h"

#include "kernel/runtime/object_class.h"
#include "tensor/float_vec.h"
#include "tensor/vector_map.h"

KBS_ABSTRACT_CLASS(qfr_FeatureVectorCreator, kbs_Object);

void qfr_applyVectorMap(const kbs_ObjectRef& vectorMap, kts_FloatVec& vec) {
  if (const auto* map = vectorMap.asOptional<const kts_VectorMap>()) map->map(vec, vec);
}

int32_t qfr_checkedCount(int64_t factor, int64_t otherFactor) {
  // Bounding both factors first keeps the 64-bit product itself from overflowing.
  krt_require(factor >= 0 && factor <= INT32_MAX && otherFactor >= 0 && otherFactor <= INT32_MAX);
  krt_require(factor * otherFactor <= INT32_MAX);
  return int32_t(factor * otherFactor);
}
