// How training patterns are cut out around a point. Kept for those who make them: nothing here
// reads the values.
#pragma once

#include "kernel/runtime/object_impl.h"

class knn_ActivityScheme : public kbs_ObjectImpl<knn_ActivityScheme, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);
  bool operator==(const kbs_Object& other) const override;  // the same values

  float posDistance = 0;
  float negDistance = 0;
  int32_t patternType = 0;
  int32_t positions = 0;
  float borderDistance = 0;
};
