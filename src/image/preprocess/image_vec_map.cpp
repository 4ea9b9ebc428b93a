/*
 * Offers map with a returned vector by filling a local one through the virtual two-argument map of
 * the concrete class.
 */
#include "image/preprocess/image_vec_map.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kim_ImageVecMap, kbs_Object);

bool kim_ImageVecMap::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

kts_FloatVec kim_ImageVecMap::map(const kim_Image& image) const {
  kts_FloatVec result;
  map(image, result);
  return result;
}
