#pragma once

#include "image/image_ptr.h"
#include "kernel/basic/tmpl_arr.h"

// The levels of a pyramid. The class has an id in the registry, but is not a kbs_Object.
class kim_ImgPtrArr : public krt_TmplArr<kim_ImagePtr> {
 public:
  using krt_TmplArr::krt_TmplArr;
  const kbs_ClassId& classId() const;
};
