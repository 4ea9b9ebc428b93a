#pragma once

#include "image/image_ptr.h"
#include "kernel/basic/tmpl_arr.h"

// Registered, but no object of its own: the levels of a pyramid.
class kim_ImgPtrArr : public krt_TmplArr<kim_ImagePtr> {
 public:
  using krt_TmplArr::krt_TmplArr;
  const kbs_ClassId& classId() const;
};
