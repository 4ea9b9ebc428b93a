// Functions from pictures to feature vectors.
#pragma once

#include "tensor/float_vec.h"

class kim_Image;

// A concrete map implements the two-argument `map` and says `using kim_ImageVecMap::map;`.
class kim_ImageVecMap : public kbs_ObjectImpl<kim_ImageVecMap, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // true for any such map

  kts_FloatVec map(const kim_Image& image) const;
  virtual void map(const kim_Image& image, kts_FloatVec& out) const = 0;
};
